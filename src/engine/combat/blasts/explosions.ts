import { Body } from 'cannon-es';
import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { BattleContext } from '../../contracts/battle-context';
import type { DebrisItem } from '../../contracts/debris';
import type { BlastTarget, ChainInfo, ExposureMap, GameEntity } from '../../contracts/game-entity';
import type { BlastAmmo, Explode } from '../../contracts/structure-context';
import type { TankHitInput } from '../../contracts/tank-hit';
import { isEnemyTank } from '../damage/tank-combat';
import type { DebrisPool } from '../debris/debris-pool';
import type { ChainImpacts } from './chain-impacts';
import { ExplosionQueue, type ExplosionRecord } from './explosion-queue';

/** A world in which things blow up. */
export interface ExplosionContext {
  battle: Pick<BattleContext, 'physics' | 'player'>;
  debris: DebrisPool;
  /** Holds the chain of the explosion that is being applied, for whatever it breaks off. */
  release: { debrisCause: ChainInfo | undefined };
  chains: ChainImpacts;
  /** The ids of its blasts begin with it. */
  name: string;
  /** At least the entities whose reach touches the ball. */
  near(centre: Vector3, R: number, out: GameEntity[]): readonly GameEntity[];
  /** Visual, crater, sound and shake; the cover of every target has been measured by then. */
  show(centre: Vector3, R: number, ammo: BlastAmmo): void;
  hurtPlayer(amount: number, hit: TankHitInput, centre: Vector3): void;
  onError(error: unknown, record: ExplosionRecord): void;
  /** The other targets are still served. */
  onTargetError(error: unknown, entity: GameEntity): void;
}

const DEBRIS_PUSH = 1.3 * 480;
const BODY_PUSH = 2600;
const PUSH_REACH = 1.5;

/** How hard a blast of that radius shakes a camera so many metres away. */
export function blastShake(R: number, away: number): number {
  return clamp(0.06 * R, 0.1, 1.5) * clamp(1 - away / 150, 0, 1) * 2.2;
}

/** The share of a blast's damage that a tank takes so many metres from its centre. */
export function tankBlastDamage(dmg: number, R: number, away: number): number {
  return dmg * (1 - away / R) * 1.15;
}

/** Who is reached by an explosion, what it costs them, and how far it throws what lies loose. */
export class Explosions {
  readonly queue: ExplosionQueue;
  private serial = 0;
  private readonly near: GameEntity[] = [];
  private readonly inReach: GameEntity[] = [];

  constructor(private readonly ctx: ExplosionContext) {
    this.queue = new ExplosionQueue(
      ({ pos, R, dmg, pw, ammo }) => this.runExplosion(new Vector3(pos.x, pos.y, pos.z), R, dmg, pw, ammo),
      { onError: ctx.onError },
    );
  }

  readonly explode: Explode = (centre, R, dmg, pw = 1, spec = {}) => {
    const ammo = { ...spec, blastId: spec.blastId ?? `${this.ctx.name}:${++this.serial}` };
    return this.queue.enqueue({ pos: { x: centre.x, y: centre.y, z: centre.z }, R, dmg, pw, ammo });
  };

  /** Whatever the explosion breaks off belongs to a chain of its own. */
  private runExplosion(centre: Vector3, R: number, dmg: number, pw: number, ammo: BlastAmmo): void {
    const { release, chains } = this.ctx;
    const before = release.debrisCause;
    release.debrisCause = { root: chains.root(), depth: 0, source: 'ОБЛОМОК ВЗРЫВА' };
    try {
      this.applyExplosion(centre, R, dmg, pw, ammo);
    } finally {
      release.debrisCause = before;
    }
  }

  private applyExplosion(centre: Vector3, R: number, dmg: number, pw: number, ammo: BlastAmmo): void {
    const { physics, player } = this.ctx.battle;
    this.collectEntities(centre, R);
    const targets: BlastTarget[] = [];
    for (const entity of this.inReach) addEntityTargets(entity, centre, R, targets);
    const tank = physics.tank;
    if (tank) targets.push({ key: player, position: tank.position, body: tank, extent: 1.8 });
    const pushed = this.addLooseTargets(centre, R, targets);
    const exposures = physics.blastExposures(centre, targets);

    this.ctx.show(centre, R, ammo);
    for (const entity of this.inReach) if (entity.alive) this.hurt(entity, centre, R, dmg, ammo, exposures);
    for (const item of pushed.debris) {
      if (item.body) physics.blast(item.body, centre, PUSH_REACH * R, R * DEBRIS_PUSH * pw, exposures.get(item) ?? 1);
    }
    for (const body of pushed.bodies) {
      if (body.world !== physics.world) continue;
      physics.blast(body, centre, PUSH_REACH * R, R * BODY_PUSH * pw, exposures.get(body) ?? 1);
    }
    if (tank) physics.blast(tank, centre, PUSH_REACH * R, R * BODY_PUSH * pw, exposures.get(player) ?? 1);
    this.hurtPlayer(centre, R, dmg, ammo, exposures.get(player) ?? 1);
  }

  private collectEntities(centre: Vector3, R: number): void {
    const { inReach, near } = this;
    inReach.length = 0;
    for (const entity of this.ctx.near(centre, R, near)) {
      if (entity.alive && entity.pos.distanceTo(centre) <= R + entity.radius) inReach.push(entity);
    }
  }

  /** Debris and whatever else lies loose near the centre. */
  private addLooseTargets(centre: Vector3, R: number, targets: BlastTarget[]) {
    const { battle, debris } = this.ctx;
    const reach = PUSH_REACH * R;
    const taken = new Set<Body | undefined>();
    for (const { body } of targets) taken.add(body);
    const pushed: { debris: DebrisItem[]; bodies: Body[] } = { debris: [], bodies: [] };
    for (const item of debris.items) {
      if (!item.body || item.m.position.distanceTo(centre) > reach) continue;
      taken.add(item.body);
      pushed.debris.push(item);
      targets.push({ key: item, position: item.m.position, body: item.body, extent: 0.7 });
    }
    for (const body of battle.physics.world.bodies) {
      if (body.type !== Body.DYNAMIC || body.mass <= 0 || taken.has(body)) continue;
      if (battle.physics.pointActors?.has(body) || centre.distanceTo(body.position) > reach) continue;
      pushed.bodies.push(body);
      targets.push({ key: body, position: body.position, body, extent: 2 });
    }
    return pushed;
  }

  private hurt(
    entity: GameEntity,
    centre: Vector3,
    R: number,
    dmg: number,
    ammo: BlastAmmo,
    exposures: ExposureMap,
  ): void {
    if (entity === ammo.combatDirect) return;
    const exposure = exposures.get(entity) ?? 1;
    try {
      if (entity === ammo.direct && entity.air && entity.hitDamage) entity.hitDamage(dmg);
      else if (isEnemyTank(entity)) {
        const away = entity.pos.distanceTo(centre);
        if (away >= R) return;
        const amount = tankBlastDamage(dmg, R, away) * exposure;
        entity.damage?.(amount, { source: 'blast', hitId: ammo.blastId, ammo: { id: ammo.id } });
      } else if (entity.blastTargets) entity.blast?.(centre, R, dmg, exposures);
      else entity.blast?.(centre, R, dmg * exposure);
    } catch (error) {
      this.ctx.onTargetError(error, entity);
    }
  }

  private hurtPlayer(centre: Vector3, R: number, dmg: number, ammo: BlastAmmo, exposure: number): void {
    const { player } = this.ctx.battle;
    const away = player.pos.distanceTo(centre);
    if (!player.alive || player === ammo.combatDirect || ammo.ignorePlayerDamage || away >= 1.1 * R) return;
    const amount = dmg * (1 - away / (1.1 * R)) * 0.55 * exposure;
    this.ctx.hurtPlayer(amount, { source: 'blast', hitId: ammo.blastId, ammo: { id: ammo.id } }, centre);
  }
}

function addEntityTargets(entity: GameEntity, centre: Vector3, R: number, targets: BlastTarget[]): void {
  if (entity.blastTargets) targets.push(...entity.blastTargets(centre, R));
  else {
    const extent = Math.min(2, 0.5 * (entity.hitR || 1));
    targets.push({ key: entity, position: entity.pos, body: entity.body, extent });
  }
}
