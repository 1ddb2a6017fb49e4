import type { ContactEquation, Shape } from 'cannon-es';
import { toTriple } from '../../../math/vectors';
import type { GameEntity, HittablePart } from '../../contracts/game-entity';
import type { BodyKit } from '../../contracts/physics-host';
import { contactNormalInto, contactPointOn } from './contact-sides';
import { crushablePart } from './crushable-part';
import { HullRam, type TankBlow } from './hull-ram';

const SCAN_INTERVAL = 0.16; // s
const PARTS_PER_SCAN = 4;

const point = { x: 0, y: 0, z: 0 };
const normal = { x: 0, y: 0, z: 0 };

/** Lets the player drive through fences, props and whatever else gives way. */
export class TrackCrusher {
  time = 0;
  /** When the next scan is due. */
  next = 0;
  /** Parts that the tracks have broken. */
  broken = 0;
  /** Gives a fresh chain. */
  readonly root: () => number = () => 0;
  readonly onError: (error: unknown, struck: { kind: string; part?: string }) => void = () => {};
  /** Shapes already struck in this scan. */
  private readonly struck = new Set<Shape>();
  private readonly ram: HullRam;

  constructor(
    readonly physics: Pick<BodyKit, 'world' | 'tank'>,
    options: Partial<Pick<TrackCrusher, 'root' | 'onError'>> = {},
  ) {
    Object.assign(this, options);
    this.ram = new HullRam(physics);
  }

  /** After the physics step, with the throttle as the player gives it. */
  update(dt: number, throttle: number): void {
    for (const { entity, part, blow } of this.ram.takeBlows()) this.strike(entity, part, blow);
    this.time += dt;
    const force = Math.abs(throttle);
    if (force < 0.15 || this.time < this.next || !this.physics.tank) return;
    this.next = this.time + SCAN_INTERVAL;
    this.struck.clear();
    for (const contact of this.physics.world.contacts) {
      this.touch(contact, force);
      if (this.struck.size >= PARTS_PER_SCAN) return;
    }
  }

  state(): { broken: number } {
    return { broken: this.broken };
  }

  private touch(contact: ContactEquation, force: number): void {
    const { tank } = this.physics;
    const { bi, bj, si, sj } = contact;
    if (!tank || (bi !== tank && bj !== tank)) return;
    const other = bi === tank ? bj : bi;
    const shape = bi === tank ? sj : si;
    const entity = other.gameEntity;
    entity?.wakeStone?.();
    const part = crushablePart(entity, shape);
    if (!entity || !part || this.struck.has(shape)) return;

    this.struck.add(shape);
    this.strike(entity, part, {
      shape,
      damage: 8 * force,
      energy: 18000 * force,
      speed: Math.max(0.5, tank.velocity.length()),
      mass: tank.mass,
      position: toTriple(contactPointOn(other, contact, point)),
      direction: toTriple(contactNormalInto(other, contact, normal)),
    });
  }

  private strike(entity: GameEntity, { tag }: HittablePart, blow: TankBlow): void {
    const before = entity.parts?.size ?? 0;
    try {
      entity.impact?.({ ...blow, root: this.root(), depth: 0, source: 'ГУСЕНИЦЫ' });
    } catch (error) {
      this.onError(error, { kind: entity.kind, part: tag });
    }
    this.broken += Math.max(0, before - (entity.parts?.size ?? 0));
  }
}
