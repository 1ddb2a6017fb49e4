import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import { angleDifference, clamp } from '../../../../src/math/scalars';
import type { PointXZ } from '../../../../src/math/vectors';
import { findRoute } from './route';

/** The driver heads for the first point of his route that is farther than this, m. */
const LOOKS_AHEAD = 8;
const IN_SIGHT = 36; // m
/** Water that floods a tank, m. */
const DEEP = 0.9;
const REPLAN = 6; // s
/** Seconds without two metres of way after which he backs out, and for how long. */
const PATIENCE = 3.5;
const BACKING = 2;
const FASTEST = 13; // m/s

export const distance = (a: PointXZ, b: PointXZ): number => Math.hypot(a.x - b.x, a.z - b.z);

/** Works the stick, the low gear, the winch and the repair key. */
export class Driver {
  private route: PointXZ[] = [];
  private routeAge = 0;
  private lastMoved: PointXZ = { x: 0, z: 0 };
  private stuck = 0;

  constructor(private readonly game: FlatGame) {}

  /** Without a goal the tank stands and the crew mends it. */
  update(dt: number, goal: PointXZ | undefined): void {
    const { publicGame: keys, player, combat, soil } = this.game;
    if (player.t.g.up.clone().applyQuaternion(player.t.g.quaternion).y < 0.4) keys.recover();
    const stands = !goal || (combat.trackDamage.health.includes(0) && soil.depth < 0.3);
    keys.key('Space', stands);
    keys.key('KeyF', stands);
    if (soil.depth > DEEP) keys.crawl(true);
    if (stands) keys.move(0, 0);
    else this.follow(dt, this.nextPoint(dt, goal));
  }

  private nextPoint(dt: number, goal: PointXZ): PointXZ {
    const { pos } = this.game.player;
    if (distance(goal, pos) < IN_SIGHT) return goal;
    const end = this.route.at(-1);
    this.routeAge += dt;
    if (!end || this.routeAge > REPLAN || distance(end, goal) > 40) {
      this.route = findRoute(this.game, pos, goal);
      this.routeAge = 0;
    }
    while (this.route.length > 1 && distance(this.route[0]!, pos) < LOOKS_AHEAD) this.route.shift();
    return this.route[0] ?? goal;
  }

  private follow(dt: number, point: PointXZ): void {
    const { publicGame: keys, player } = this.game;
    const { pos, yaw, sp } = player;
    this.stuck += dt;
    if (this.stuck < PATIENCE ? distance(pos, this.lastMoved) > 2 : this.stuck > PATIENCE + BACKING) {
      if (this.stuck >= PATIENCE) this.pullFree();
      this.lastMoved = { x: pos.x, z: pos.z };
      this.stuck = 0;
    }
    const off = angleDifference(Math.atan2(point.x - pos.x, point.z - pos.z), yaw);
    if (this.stuck >= PATIENCE) keys.move(-1, 0.5);
    else keys.move(clamp(0.5 * (FASTEST * Math.max(0.15, 1 - Math.abs(off)) - sp), -0.5, 1), clamp(2.5 * off, -1, 1));
  }

  private pullFree(): void {
    const keys = this.game.publicGame;
    keys.crawl(true);
    keys.winch();
  }
}
