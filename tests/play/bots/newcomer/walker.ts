import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import { MinHeap } from '../../../../src/math/min-heap';
import type { Point3, PointXZ } from '../../../../src/math/vectors';
import type { CellWorld } from '../../../../src/worlds/cell-world';
import { Underworld } from '../../../../src/worlds/underworld';
import { driveTo } from '../cell-bot';
import { distance } from '../flat-map/driver';

const SQUARE = 4; // m
const NEIGHBOURS = [-1, 0, 1].flatMap((i) => [-1, 0, 1].map((j) => [i, j] as const)).filter(([i, j]) => i || j);
/** He plans no farther than he sees, m. */
const SIGHT = 130;
/** Rise for each metre. */
const STEEPEST = 0.75;
/** Lava glows below this, m. */
const LAVA = -1.9;
const REPLAN = 90; // steps
/** Steps without two metres of way after which he backs out, and until he goes on. */
const PATIENCE = 200;
const BACKING = 100;

type Square = Point3 & { cost: number; from?: Square };

/** Finds a way over the ground that he sees round himself, in the caves and in the flat cell world. */
export class Walker {
  private route: Point3[] = [];
  private age = REPLAN;
  private goal?: Readonly<Point3>;
  private readonly blocked: PointXZ[] = [];
  private failures = 0;
  private lastMoved = { x: 0, z: 0, steps: 0 };
  /** m from the end of the last way to where he wanted to go. */
  short = 0;

  constructor(private readonly game: FlatGame) {}

  update(goal: Readonly<Point3> | undefined): void {
    const { game, lastMoved } = this;
    const { player, publicGame: keys } = game;
    const { pos } = player;
    if (!goal) {
      driveTo(game, undefined);
      keys.key('Space', true);
      lastMoved.steps = 0;
      return;
    }
    if (this.age++ >= REPLAN || !this.goal || distance(this.goal, goal) > 3) {
      this.route = this.findWay(pos, goal);
      this.goal = { ...goal };
      this.age = 0;
    }
    while (this.route.length > 1 && distance(this.route[0]!, pos) < 6) this.route.shift();
    const next = this.route[0] ?? pos;
    const share = this.route.length > 1 ? 1 + 5 / (distance(next, pos) || 1) : 1;
    driveTo(game, { x: pos.x + share * (next.x - pos.x), z: pos.z + share * (next.z - pos.z) });
    if (distance(pos, lastMoved) > 2 && lastMoved.steps < PATIENCE) Object.assign(lastMoved, pos, { steps: 0 });
    else if (lastMoved.steps++ > PATIENCE + BACKING) this.pullFree();
    else if (lastMoved.steps === PATIENCE) {
      if (distance(pos, goal) < 6) lastMoved.steps = 0;
      else this.blocked.push({ x: next.x, z: next.z });
      this.age = REPLAN;
    } else if (lastMoved.steps > PATIENCE) keys.move(-1, 0.5);
  }

  /** With the winch; with the third failure he presses R. */
  private pullFree(): void {
    const { publicGame: keys, player } = this.game;
    if (distance(player.pos, this.lastMoved) > 2) this.failures = 0;
    else if (++this.failures % 3 === 0) keys.recover();
    else {
      keys.crawl(true);
      keys.winch();
    }
    Object.assign(this.lastMoved, player.pos, { steps: 0 });
  }

  private findWay(start: Readonly<Point3>, goal: Readonly<Point3>): Point3[] {
    const keyOf = ({ x, y, z }: Point3) => `${Math.round(x / SQUARE)} ${Math.round(z / SQUARE)} ${Math.round(y / 9)}`;
    const away = (place: Point3) => Math.hypot(place.x - goal.x, 1.5 * (place.y - goal.y), place.z - goal.z);
    const first: Square = {
      x: SQUARE * Math.round(start.x / SQUARE),
      y: start.y,
      z: SQUARE * Math.round(start.z / SQUARE),
      cost: 0,
    };
    const costs = new Map([[keyOf(first), 0]]);
    const open = new MinHeap<Square>();
    let best = first;
    for (let here: Square | undefined = first; here; here = open.pop()) {
      if (here.cost > costs.get(keyOf(here))!) continue;
      if (away(here) < away(best)) best = here;
      if (distance(here, goal) < SQUARE && Math.abs(here.y - goal.y) < 6) break;
      for (const [i, j] of NEIGHBOURS) {
        const next: Square = { x: here.x + SQUARE * i, y: 0, z: here.z + SQUARE * j, cost: 0, from: here };
        if (distance(next, start) > SIGHT) continue;
        const toll = this.toll(here, next);
        if (toll === undefined) continue;
        next.cost = here.cost + SQUARE * Math.hypot(i, j) * toll;
        const key = keyOf(next);
        if (next.cost >= (costs.get(key) ?? Infinity)) continue;
        costs.set(key, next.cost);
        open.push(next, next.cost + away(next));
      }
    }
    this.short = away(best);
    const route: Point3[] = [];
    for (let square: Square | undefined = best; square?.from; square = square.from) route.unshift(square);
    const end = { ...goal };
    if (this.short < 2 * SQUARE && this.toll(best, end) !== undefined) route.push(end);
    return route;
  }

  /** How dear a metre of that way is; nothing where no tank can go. Tells `next` its height. */
  private toll(here: Point3, next: Point3): number | undefined {
    const world = this.game.layers.heightfield as Underworld | CellWorld;
    const ground = (x: number, z: number): number =>
      world instanceof Underworld ? world.support(x, z, here.y + 3.5) : world.height(x, z);
    next.y = ground(next.x, next.z);
    const length = distance(here, next);
    const slope = Math.abs(next.y - here.y) / length;
    if (slope > STEEPEST || next.y < LAVA || this.blocked.some((place) => distance(place, next) < 3)) return undefined;
    const isFree = (room: number) => world.physics.cameraPointClear({ x: next.x, y: next.y + 1.8, z: next.z }, room);
    if (!isFree(1.4)) return undefined;
    let toll = 1 + 3 * slope;
    if (!isFree(3.2)) toll += 2;
    for (const [i, j] of NEIGHBOURS) if (Math.abs(ground(next.x + 5 * i, next.z + 5 * j) - next.y) > 4) toll += 1.5;
    return toll;
  }
}
