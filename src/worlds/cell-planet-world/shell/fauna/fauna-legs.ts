import { Vector3 } from 'three';
import type { RandomStream } from '../../../../math/random-streams';
import { arcBetween } from '../../surface/arcs';
import { SphereWalker } from '../../surface/encounters/sphere-walker';
import type { BioRegion } from '../../surface/land/bio-regions';
import type { LivingPlanet } from '../living-planet';
import type { FaunaDefinition } from './fauna-kinds';

/** m: it keeps off its region's corridor, and near its home. */
const RANGE = { corridor: 18, home: 34 };
/** Cosine of the steepest slope, about 50°. */
const STEEPEST = 0.65;
/** rad/s, and the error in rad within which it walks. */
const TURN = { rate: 2.5, aligned: 0.14 };
/** Tried in this order, rad. */
const FLIGHT_TURNS = [0, 0.52, -0.52, 1.05, -1.05, 1.5, -1.5];
const DETOUR = { turns: [0.55, -0.55, 1, -1], length: 3, after: 0.35 };
const FORAGE_TRIES = 8;
/** m from a goal at which it sets off no more, and at which a walk ends. */
const THERE = { already: 0.4, arrived: 0.5 };
/** rad of gait for each m. */
const GAIT = 2.9;

const here = new Vector3();
const there = new Vector3();

/** Where a creature may go, and how it gets there. Places are unit directions. */
export class FaunaLegs {
  readonly homeNormal: Vector3;
  readonly walker: SphereWalker;
  readonly goal: Vector3;
  readonly lastMotion = new Vector3();
  detour: Vector3 | null = null;
  moving = false;
  stride = 0;
  /** s of refused steps. */
  private blocked = 0;
  private readonly probe: { readonly id: string; readonly probeIgnores: ReadonlySet<string> };

  constructor(
    private readonly world: LivingPlanet,
    private readonly region: BioRegion,
    private readonly homeUv: Pick<FaunaDefinition, 'u' | 'v'>,
    private readonly random: RandomStream,
    id: string,
  ) {
    const { terrain } = world;
    this.probe = { id, probeIgnores: new Set([id]) };
    this.homeNormal = terrain.upAt(region.point(homeUv.u, homeUv.v));
    this.goal = this.homeNormal.clone();
    this.walker = new SphereWalker(terrain, terrain.radius, this.homeNormal, region.forward, (_, to) =>
      this.canReach(to),
    );
  }

  get isAtGoal(): boolean {
    return this.walker.arcTo(this.goal) < THERE.arrived;
  }

  headFor(goal: Vector3): void {
    this.goal.copy(goal);
    this.detour = null;
  }

  /** `away` is any vector that points from the threat. It stays where it finds no way. */
  fleeAlong(away: Vector3): void {
    const { walker } = this;
    this.headFor(walker.firstFree(away, FLIGHT_TURNS, () => 12 + 6 * this.random()) ?? walker.n);
  }

  forage(): void {
    const { world, region, homeUv, random } = this;
    for (let attempt = 0; attempt < FORAGE_TRIES; attempt++) {
      const place = world.terrain.upAt(region.point(homeUv.u + 8 * (random() - 0.5), homeUv.v + 7 * (random() - 0.5)));
      if (!this.canReach(place)) continue;
      this.headFor(place);
      return;
    }
    this.headFor(this.walker.n);
  }

  /** Returns the angle that was left before the turn. */
  turnTo(place: Vector3, dt: number): number {
    return this.walker.turnTo(place, dt, TURN.rate);
  }

  /** To the detour if there is one, else to the goal. True on arrival at either. */
  walk(speed: number, dt: number): boolean {
    const arrived = this.stepTo(this.detour ?? this.goal, speed, dt);
    if (arrived) this.detour = null;
    return arrived;
  }

  private stepTo(place: Vector3, speed: number, dt: number): boolean {
    const { walker } = this;
    if (walker.arcTo(place) < THERE.already) return true;
    if (this.turnTo(place, dt) > TURN.aligned) return false;
    if (!walker.walk(speed, dt, place)) {
      this.seekDetour(place, dt);
      return false;
    }
    // Both are still those of the step's own test.
    this.lastMotion.subVectors(there, here);
    this.moving = true;
    this.stride += GAIT * speed * dt;
    this.blocked = 0;
    return walker.arcTo(place) < THERE.arrived;
  }

  private seekDetour(place: Vector3, dt: number): void {
    this.blocked += dt;
    if (this.blocked > DETOUR.after) {
      this.blocked = 0;
      this.detour = this.walker.firstFree(place, DETOUR.turns, () => DETOUR.length) ?? this.detour;
    }
    if (this.detour) this.turnTo(this.detour, dt);
  }

  private canReach(place: Vector3): boolean {
    const { terrain, biogeography, props } = this.world;
    return (
      Math.abs(biogeography.coordinates(this.region, place).v) > RANGE.corridor &&
      arcBetween(place, this.homeNormal, terrain.radius) < RANGE.home &&
      terrain.normalAt(place, there).dot(place) > STEEPEST &&
      props.canMove(terrain.surfacePoint(this.walker.n, 0, here), terrain.surfacePoint(place, 0, there), this.probe)
    );
  }
}
