import { Vector3 } from 'three';
import type { CellPlanetContext } from '../../../../engine/contracts/world-context';
import { pushBounded } from '../../../../math/lists';
import { clamp } from '../../../../math/scalars';
import { type Point3, type Triple, toTriple } from '../../../../math/vectors';
import type { CellPlanetProps } from '../../surface/colliders/cell-planet-props';
import type { CellPlanetEffects } from '../../surface/fragments/cell-planet-effects';
import type { HitDetails, ShotTarget } from '../../surface/shot-target';
import type { WorldEvent } from '../../surface/world-event';
import { coverBetween, isOwnCover } from './cover';
import { KineticPushes, type PushedBody, type PushedWorld } from './kinetic-pushes';

export interface BlastOptions {
  id?: string;
  source?: string;
  /** m */
  radius?: number;
  /** To targets and to the player, at the centre. */
  damage?: number;
  playerDamage?: number;
  /** This target takes the whole damage, however far or covered its aim point is. */
  directId?: string | null;
  directContact?: HitDetails | null;
  /** Of the push, m/s. */
  strength?: number;
  excludeId?: string | null;
}

export interface CellBlastRecord {
  id: string;
  source: string;
  time: number;
  position: Triple;
  radius: number;
  damage: number;
  affected: { id: string; damage: number; distance: number }[];
  blocked: { id: string; by: string | undefined; distance: number }[];
  impulses: PushedBody[];
  impulsesApplied: boolean;
}

export interface BlastWorld extends PushedWorld {
  readonly ctx: Pick<CellPlanetContext, 'damage'>;
  readonly player: { readonly alive: boolean; readonly pos: Vector3 };
  readonly props: Pick<CellPlanetProps, 'contact'>;
  readonly effects: Pick<CellPlanetEffects, 'impact'>;
  readonly targetSearch: { around(point: Vector3, radius: number): Iterable<ShotTarget> };
  event(event: WorldEvent): void;
}

export const LASER_SOURCE = 'nuclear-laser';
/** What the armour is told of the beam's speed, m/s. */
export const LASER_SPEED = 900;

const KEPT = { ids: 128, records: 24 };
/** m */
const RADIUS = { least: 1, most: 60 };
const OWN_SPACE = 0.3;
const FALLOFF = 1.1;
const DEATH_REASONS: Readonly<Record<string, string>> = {
  [LASER_SOURCE]: 'ЯДЕРНЫЙ ЛАЗЕР · СВОЯ ВОЛНА',
  'ammo-cookoff': 'СНАРЯД ЗАРАЖЁННОГО ТАНКА',
};

/** Large bursts: the laser's, a fallen cell's, and ammunition that goes off. They act at once, and cover counts. */
export class PlanetBlasts {
  readonly blastEvents: CellBlastRecord[] = [];
  readonly pushes: KineticPushes;
  private readonly blastIds: string[] = [];
  private blastSequence = 0;

  constructor(private readonly world: BlastWorld) {
    this.pushes = new KineticPushes(world);
  }

  blast(at: Readonly<Point3>, options: BlastOptions = {}): CellBlastRecord | false {
    const { world } = this;
    const { id = `blast-${++this.blastSequence}`, source = 'impact', damage = 220, strength = 12 } = options;
    if (this.blastIds.includes(id)) return false;
    pushBounded(this.blastIds, id, KEPT.ids);
    const point = new Vector3().copy(at);
    const position = toTriple(point);
    const radius = clamp(options.radius ?? 42, RADIUS.least, RADIUS.most);
    const outcome = { affected: [], blocked: [], impulses: [], impulsesApplied: false };
    const record: CellBlastRecord = { id, source, time: world.clock.time, position, radius, damage, ...outcome };
    pushBounded(this.blastEvents, record, KEPT.records);

    for (const target of world.targetSearch.around(point, radius)) {
      if (!target.alive || target.id === options.excludeId) continue;
      if (target.id === options.directId) this.hurt(target, record, point, point, options.directContact, true);
      else this.reach(target, record, point);
    }
    this.hurtPlayer(record, point, options.playerDamage ?? 30);
    world.effects.impact(point, { radius, color: source === LASER_SOURCE ? 0xff3430 : 0xf3bd85 });
    this.pushes.queueKineticBlast(point, { radius, strength, source, id, record });
    world.event({ type: 'cell-blast', id, source, position, radius, targets: record.affected.length });
    return record;
  }

  private reach(target: ShotTarget, record: CellBlastRecord, point: Vector3): void {
    const { id } = target;
    const aim = target.aimPoint();
    const range = aim.distanceTo(point);
    if (range > record.radius + (target.contactRadius ?? target.radius)) return;
    const beyond = aim
      .clone()
      .sub(point)
      .setLength(range + 1)
      .add(point);
    const contact = target.segmentContact(point, beyond);
    const met = contact?.point ?? aim;
    const distance = met.distanceTo(point);
    if (distance > record.radius) return;
    const cover = coverBetween(this.world.props, point, met, OWN_SPACE);
    if (cover && !isOwnCover(cover, id)) {
      record.blocked.push({ id, by: cover.colliderId, distance });
    } else this.hurt(target, record, point, met, contact, false);
  }

  private hurt(
    target: ShotTarget,
    record: CellBlastRecord,
    point: Vector3,
    met: Vector3,
    contact: HitDetails | null | undefined,
    isDirect: boolean,
  ): void {
    const distance = met.distanceTo(point);
    const damage = record.damage * (1 - distance / record.radius) ** FALLOFF;
    if (!(damage > 0.01)) return;
    const isLaser = record.source === LASER_SOURCE;
    const outward = distance > 0 ? met.clone().sub(point).normalize() : this.world.physics.upAt(point, new Vector3());
    target.hit(damage, met, {
      ...contact,
      source: isDirect && isLaser ? 'direct' : 'blast',
      ammo: { id: record.source, velocity: isLaser ? LASER_SPEED : 0 },
      burstId: record.id,
      direction: contact?.direction ?? outward,
      splash: !isDirect,
    });
    record.affected.push({ id: target.id, damage, distance });
  }

  private hurtPlayer({ id, source, radius }: CellBlastRecord, point: Vector3, atCentre: number): void {
    const { ctx, player, props } = this.world;
    const distance = player.pos.distanceTo(point);
    if (!player.alive || atCentre <= 0 || distance >= radius) return;
    if (coverBetween(props, point, player.pos, 0.025 * distance)) return;
    const direction = player.pos.clone().sub(point).normalize();
    const hit = { source: 'blast', hitId: id, point, direction, ammo: { id: source } };
    ctx.damage(atCentre * (1 - distance / radius) ** 2, DEATH_REASONS[source] ?? 'УДАР ПАДАЮЩЕЙ КЛЕТКИ', hit);
  }
}
