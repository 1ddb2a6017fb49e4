import type { Body } from 'cannon-es';
import { Vector3 } from 'three';
import { GRAVITY } from '../../../math/ballistics';
import { pushBounded } from '../../../math/lists';
import { clamp } from '../../../math/scalars';
import { type CollideEvent, contactPointOn, strikingSpeed } from '../../combat/blasts/contact-sides';
import type { ArcadeContext, ArcadeImpact, ImpactSource } from '../../contracts/structure-context';
import { scaledUp } from './kit/places';

/** A rockslide: its rocks are harmless until somebody lets them go. */
interface HeldRocks {
  readonly rig: { readonly released: boolean; readonly rocks: readonly Body[] };
}

interface AppliedImpact {
  source: ImpactSource;
  target: string;
  damage: number;
  /** Hit points of the target. */
  before: number;
  after: number;
}

const SLOWEST = 3; // m/s
/** Nothing is struck more often, s. */
const PAUSE = 0.8;
/** A tank's body without a mass of its own stands for this much, kg. */
const TANK_MASS = 5500;
const WEAKEST = 3; // hit points
/** J per hit point, and the most that one blow takes: rocks bite, cars and hulls push. */
const ROCK_BLOW = { energy: 1600, most: 180 } as const;
const HULL_BLOW = { energy: 4000, most: 85 } as const;
const KEPT_IMPACTS = 12;

/** A rock crushes what it lies on: so far over it, and so much from above. */
const CRUSH = { height: 0.4, slope: 0.25 } as const;
/** Share of its own weight that a tank carries unharmed, hit points per second for each further weight, and at most. */
const LOAD = { free: 0.65, damage: 20, most: 45 } as const;

const up = new Vector3();

/** Turns the hard hits of rocks, train cars and hulls into damage. The physics step only notes them. */
export class HeavyImpacts {
  /** The last ones that reached something with hit points, oldest first. */
  readonly log: AppliedImpact[] = [];
  private queue: ArcadeImpact[] = [];
  private time = 0;
  private readonly watched = new WeakSet<Body>();
  private readonly struckAt = new WeakMap<Body, number>();
  private readonly loads = new Map<Body, number>();

  constructor(
    private readonly ctx: ArcadeContext,
    /** All rockslides, released or not. */
    private readonly slides: () => readonly HeldRocks[],
  ) {}

  /** From now on the body's collisions count. */
  watch(body: Body, source: ImpactSource): void {
    if (this.watched.has(body)) return;
    this.watched.add(body);
    body.addEventListener('collide', (touch: CollideEvent) => this.note(body, touch, source));
  }

  /** Lets lying rocks press on tanks, then deals out everything that was noted. Answers the number of kills. */
  update(dt: number): number {
    this.time += dt;
    this.crush(dt);
    if (this.queue.length === 0) return 0;
    const blows = this.queue;
    this.queue = [];
    let kills = 0;
    for (const blow of blows) if (this.apply(blow)) kills++;
    return kills;
  }

  private note(body: Body, { body: target, contact }: CollideEvent, source: ImpactSource): void {
    if (!contact.enabled || (source === 'КАМНЕПАД' && !this.isLoose(body))) return;
    const isRock = source === 'БУЛЫЖНИК' || source === 'КАМНЕПАД';
    // A tank that runs into a resting stone has a crash like any other; only a stone that comes is a blow.
    const speed = isRock ? strikingSpeed(body, contact) : Math.abs(contact.getImpactVelocityAlongNormal());
    if (speed < SLOWEST || (target !== this.ctx.physics.tank && !target.gameEntity)) return;
    if (this.time - (this.struckAt.get(target) ?? Number.NEGATIVE_INFINITY) < PAUSE) return;
    this.struckAt.set(target, this.time);
    const weight = weightOf(target);
    const mass = isRock ? (body.mass * weight) / (body.mass + weight) : Math.min(body.mass, weight);
    const { energy, most } = isRock ? ROCK_BLOW : HULL_BLOW;
    const damage = clamp((0.5 * mass * speed ** 2) / energy, WEAKEST, most);
    this.queue.push({ target, position: contactPointOn(target, contact, { x: 0, y: 0, z: 0 }), damage, source });
  }

  private isLoose(rock: Body): boolean {
    return this.slides().some(({ rig }) => rig.released && rig.rocks.includes(rock));
  }

  private apply(blow: ArcadeImpact): boolean {
    const entity = blow.target.gameEntity;
    const before = entity?.hp;
    const isKill = this.ctx.impact(blow);
    if (entity && before !== undefined) {
      const { source, damage } = blow;
      pushBounded(this.log, { source, target: entity.kind, damage, before, after: entity.hp ?? 0 }, KEPT_IMPACTS);
    }
    return isKill;
  }

  private crush(dt: number): void {
    const { physics } = this.ctx;
    if (physics.boulders.size === 0 && !this.slides().some(({ rig }) => rig.released)) return;
    this.loads.clear();
    for (const { bi, bj, ni, enabled, multiplier } of physics.world.contacts) {
      if (!enabled) continue;
      const isFirst = this.isCrusher(bi);
      if (!isFirst && !this.isCrusher(bj)) continue;
      const [rock, tank] = isFirst ? [bi, bj] : [bj, bi];
      if (tank !== physics.tank && tank.gameEntity?.kind !== 'enemy') continue;
      scaledUp(this.ctx, tank.position, 1, up);
      const steepness = Math.abs(up.dot(ni));
      const height = up.dot(rock.position) - up.dot(tank.position);
      if (height < CRUSH.height || steepness < CRUSH.slope) continue;
      this.loads.set(tank, (this.loads.get(tank) ?? 0) + Math.max(0, multiplier) * steepness);
    }
    for (const [target, load] of this.loads) {
      const share = load / (weightOf(target) * GRAVITY) - LOAD.free;
      const damage = clamp(share * LOAD.damage, 0, LOAD.most) * dt;
      const { x, y, z } = target.position;
      if (damage > 0) this.queue.push({ target, position: { x, y, z }, damage, source: 'КАМНЕПАД' });
    }
  }

  private isCrusher(body: Body): boolean {
    return this.ctx.physics.boulders.has(body) || this.isLoose(body);
  }
}

function weightOf({ mass, crushMass }: Body): number {
  return mass || crushMass || TANK_MASS;
}
