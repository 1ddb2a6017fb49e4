import { Vector3 } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { TerrainPhysics } from '../../../engine/library';
import { flatLength, lerp } from '../../../math/scalars';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import { LOWEST_DRY_GROUND } from '../layout/floor-profile';
import type { CaveExpanse } from '../rock/cave-expanse';
import { CaveObstacles } from './cave-obstacles';
import { Crowd, SAME_LEVEL, type Space } from './crowd';
import { buildWalkGraph, shortestPath, type WalkEdge, type WalkNode } from './walk-graph';
import { type CrowdMember, HIGHEST_STEP, SPIDER_BUILD, STEP_SEARCH, type Walker, type WalkRoute } from './walker';

export interface NavigationHost {
  readonly expanse: CaveExpanse;
  readonly physics: TerrainPhysics;
  /** The floor grid. */
  readonly height: HeightAt;
  /** Read at use, living and dead. */
  readonly creatures: readonly CrowdMember[];
  /** The world's time, s. */
  clock(): number;
}

interface RouteMemory {
  readonly goal: Vector3;
  readonly revision: number;
  readonly direct: boolean;
  readonly path: readonly number[] | undefined;
  /** The next node of the path. */
  index: number;
  readonly nextCheck: number;
}

const SAMPLE_SPACING = 3; // m
const STEEPEST = 0.55;
/** Seconds that a plan and a look along an edge hold. */
const PLAN_TIME = { direct: 0.7, path: 4, stuck: 1 } as const;
const SIGHT_TIME = 0.35;
/** A goal that has moved farther needs a new plan, m. */
const GOAL_DRIFT = 9;
const ATTACH_TRIES = 16;
const WELL_AWAY = 80; // m
/** No walker keeps to its line by less, m. */
const ELBOW_ROOM = 0.6;
/** A node counts as reached this near, level and in height; m. */
const ARRIVAL = { level: 1.8, height: 3 } as const;

const near = new Vector3();
const far = new Vector3();
const goalOnFloor = new Vector3();

/** Tells walkers where to head for, on the floor and up the spiral. */
export class CaveNavigation {
  readonly nodes: readonly WalkNode[];
  readonly obstacles: CaveObstacles;
  /** Whatever was worked out under an older one is stale. */
  revision = 0;
  private readonly crowd: Crowd;
  private readonly routes = new WeakMap<Walker, RouteMemory>();

  constructor(readonly host: NavigationHost) {
    this.nodes = buildWalkGraph(host.expanse);
    this.obstacles = new CaveObstacles(host);
    this.crowd = new Crowd(host);
  }

  /** Rock or floor has changed. */
  invalidate(): void {
    this.revision++;
  }

  floor({ x, y, z }: Readonly<Point3>): number {
    return this.host.expanse.support(x, z, y + 3);
  }

  space(walker: Walker, point: Readonly<Point3>, options?: { landing?: boolean }): Space {
    return this.crowd.space(walker, point, options?.landing ?? false);
  }

  /** The walker claims the point for a moment. */
  reserve(walker: Walker, point: Readonly<Point3>): void {
    this.crowd.reserve(walker, point);
  }

  /** Whether there is dry ground within a step of that height. */
  hasFooting(x: number, z: number, level: number): boolean {
    const ground = this.host.expanse.support(x, z, level + STEP_SEARCH);
    return ground >= LOWEST_DRY_GROUND && Math.abs(ground - level) <= HIGHEST_STEP;
  }

  /** Whether the ground carries a walker of that half width along the straight line. */
  traversable(from: Readonly<Point3>, to: Readonly<Point3>, halfWidth = SPIDER_BUILD.halfWidth): boolean {
    const length = flatLength(to.x - from.x, to.z - from.z);
    const samples = Math.max(1, Math.ceil(length / SAMPLE_SPACING));
    const highestRise = Math.max(0.7, (STEEPEST * length) / samples);
    const sideX = (halfWidth * (to.z - from.z)) / (length || 1);
    const sideZ = (halfWidth * (from.x - to.x)) / (length || 1);
    let before = 0;
    for (let sample = 0; sample <= samples; sample++) {
      const x = lerp(from.x, to.x, sample / samples);
      const y = lerp(from.y, to.y, sample / samples);
      const z = lerp(from.z, to.z, sample / samples);
      const ground = this.host.expanse.support(x, z, y + STEP_SEARCH);
      if (ground < LOWEST_DRY_GROUND || Math.abs(ground - y) > HIGHEST_STEP) return false;
      if (sample > 0 && Math.abs(ground - before) > highestRise) return false;
      if (!this.hasFooting(x + sideX, z + sideZ, ground) || !this.hasFooting(x - sideX, z - sideZ, ground))
        return false;
      before = ground;
    }
    return true;
  }

  /** Whether the middle lane and both flanks are free at the heights of the walker's body. */
  sight(from: Readonly<Point3>, to: Readonly<Point3>, halfWidth: number, walker: Walker): boolean {
    const flank = halfWidth / (flatLength(to.x - from.x, to.z - from.z) || 1);
    for (let lane = -1; lane <= 1; lane++) {
      for (const height of walker.species.build.probes) {
        near.set(lane * flank * (to.z - from.z), height, lane * flank * (from.x - to.x));
        far.copy(near).add(to);
        if (this.obstacles.blocksWalk(near.add(from), far, walker.body)) return false;
      }
    }
    return true;
  }

  /** Node ids from near one point to near the other; without a walker only the ground counts. */
  find(from: Readonly<Point3>, to: Readonly<Point3>, halfWidth: number, walker?: Walker): number[] | undefined {
    const start = this.attach(from, halfWidth, walker);
    const goal = start === undefined ? undefined : this.attach(to, halfWidth, walker);
    if (start === undefined || goal === undefined) return undefined;
    const { nodes } = this;
    const end = nodes[goal]!.point;
    return shortestPath(
      nodes,
      start,
      (id) => id === goal,
      (edge) => this.allowed(edge, halfWidth, walker),
      (id) => nodes[id]!.point.distanceTo(end),
    );
  }

  /** Whether a walker gets well away from where it is; between a furnace and the walls of its hall it would not. */
  canLeave(walker: Walker): boolean {
    const { pos, species } = walker;
    const { halfWidth } = species.build;
    const start = this.attach(pos, halfWidth, walker);
    const isAway = (id: number) => !areCloserThan(this.nodes[id]!.point, pos, WELL_AWAY);
    const isAllowed = (edge: WalkEdge) => this.allowed(edge, halfWidth, walker);
    return start !== undefined && shortestPath(this.nodes, start, isAway, isAllowed) !== undefined;
  }

  /** The point to head for now, if there is one. Writes the walker's `walkRoute`. */
  guide(walker: Walker, target: Readonly<Point3>): Vector3 | undefined {
    const goal = goalOnFloor.copy(target).setY(this.floor(target));
    const memory = this.planFor(walker, goal);
    if (memory.direct) return headFor(walker, 'direct', goal);
    if (memory.path) return this.followPath(walker, memory, memory.path, goal);

    const { pos } = walker;
    if (!this.isOnFloorGrid(pos)) return headFor(walker, 'blocked');
    if (this.isOnFloorGrid(goal)) return headFor(walker, 'direct', goal);
    const foot = this.nodes[0]!.point;
    // Whatever its height: the floor's own hills on the way to the foot are over 4 m high.
    return areCloserThan(pos, foot, 12) ? headFor(walker, 'blocked') : headFor(walker, 'entrance', foot);
  }

  private planFor(walker: Walker, goal: Vector3): RouteMemory {
    const { revision } = this;
    const now = this.host.clock();
    const known = this.routes.get(walker);
    if (known?.revision === revision && now < known.nextCheck && known.goal.distanceTo(goal) <= GOAL_DRIFT)
      return known;
    const { halfWidth } = walker.species.build;
    const direct = this.isOpen(walker.pos, goal, halfWidth, walker);
    const path = direct ? undefined : this.find(walker.pos, goal, halfWidth, walker);
    const nextCheck = now + PLAN_TIME[direct ? 'direct' : path ? 'path' : 'stuck'];
    // The nearest node lies behind the walker as often as ahead: it would turn round at every new plan.
    const second = path?.[1] === undefined ? undefined : this.nodes[path[1]]!.point;
    const index = second && this.isOpen(walker.pos, second, halfWidth, walker) ? 1 : 0;
    const memory = { goal: goal.clone(), revision, direct, path, index, nextCheck };
    this.routes.set(walker, memory);
    return memory;
  }

  private followPath(walker: Walker, memory: RouteMemory, path: readonly number[], goal: Vector3): Vector3 | undefined {
    const { pos } = walker;
    for (; memory.index < path.length; memory.index++) {
      const { point } = this.nodes[path[memory.index]!]!;
      if (flatLength(point.x - pos.x, point.z - pos.z) < ARRIVAL.level && Math.abs(point.y - pos.y) < ARRIVAL.height)
        continue;
      if (this.traversable(pos, point, walker.species.build.halfWidth)) {
        return headFor(walker, 'route', near.copy(point).setY(this.floor(point)), path.length - memory.index);
      }
      this.routes.delete(walker);
      return headFor(walker, 'blocked');
    }
    return headFor(walker, 'direct', goal);
  }

  private isOnFloorGrid({ x, y, z }: Readonly<Point3>): boolean {
    return Math.abs(y - this.host.height(x, z)) < 1;
  }

  private isOpen(from: Readonly<Point3>, to: Readonly<Point3>, halfWidth: number, walker?: Walker): boolean {
    return this.traversable(from, to, halfWidth) && (!walker || this.sight(from, to, halfWidth, walker));
  }

  /** The nearest node on the point's level that can be walked to. */
  private attach(point: Readonly<Point3>, halfWidth: number, walker?: Walker): number | undefined {
    const { nodes } = this;
    const level: { id: number; distance: number }[] = [];
    for (let id = 0; id < nodes.length; id++) {
      const place = nodes[id]!.point;
      if (Math.abs(place.y - point.y) < SAME_LEVEL) level.push({ id, distance: place.distanceToSquared(point) });
    }
    return level
      .sort((a, b) => a.distance - b.distance)
      .slice(0, ATTACH_TRIES)
      .find(({ id }) => this.isOpen(point, nodes[id]!.point, halfWidth, walker))?.id;
  }

  /** Between the lanes of `sight` there is room for a column, or for a wall along the way. */
  private hasRoomAlong(from: Readonly<Point3>, to: Readonly<Point3>, halfWidth: number, walker?: Walker): boolean {
    const [low, high] = (walker?.species.build ?? SPIDER_BUILD).probes;
    return [0, 0.5, 1].every((share) => {
      near.copy(from).lerp(far.copy(to), share);
      return this.obstacles.hasRoom(near, halfWidth + ELBOW_ROOM, low, high);
    });
  }

  private allowed(edge: WalkEdge, halfWidth: number, walker?: Walker): boolean {
    const { revision } = this;
    const from = this.nodes[edge.a]!.point;
    const to = this.nodes[edge.b]!.point;
    let ground = edge.checks.get(halfWidth);
    if (ground?.revision !== revision) {
      const hasRoom = !edge.isInFoundry || this.hasRoomAlong(from, to, halfWidth, walker);
      ground = { revision, allowed: hasRoom && this.traversable(from, to, halfWidth) };
      edge.checks.set(halfWidth, ground);
    }
    if (!ground.allowed || !walker) return ground.allowed;
    const now = this.host.clock();
    let sight = edge.sightChecks.get(halfWidth);
    if (sight?.revision !== revision || now >= sight.until) {
      sight = { revision, until: now + SIGHT_TIME, allowed: this.sight(from, to, halfWidth, walker) };
      edge.sightChecks.set(halfWidth, sight);
    }
    return sight.allowed;
  }
}

function headFor(
  walker: Walker,
  mode: WalkRoute['mode'],
  point?: Readonly<Vector3>,
  remaining = 0,
): Vector3 | undefined {
  walker.walkRoute = point && mode !== 'direct' ? { mode, remaining, waypoint: point.toArray() } : { mode, remaining };
  return point?.clone();
}
