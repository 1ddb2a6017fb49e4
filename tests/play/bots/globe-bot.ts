import { Vector3 } from 'three';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import { clamp } from '../../../src/math/scalars';
import type { PointXZ } from '../../../src/math/vectors';
import type { GlobeGame } from '../games/globe-game';
import { distance } from './flat-map/driver';
import { findRoute } from './flat-map/route';

const LOOKS_AHEAD = 9; // m
const FASTEST = 12; // m/s
/** Seconds without two metres of way after which he backs out, and for how long. */
const PATIENCE = 3.5;
const BACKING = 2;

/** Drives to a place of the map with a player's means: he reads the way off the flat map, and steers on the globe. */
export class GlobeBot {
  private route: PointXZ[];
  private readonly lastMoved = new Vector3();
  private stuck = 0;

  constructor(
    private readonly globe: Pick<GlobeGame, 'game' | 'world'>,
    private readonly goal: PointXZ,
  ) {
    this.route = findRoute(globe.game, this.place, goal);
  }

  get place(): PointXZ {
    const { x, z } = this.globe.world.surface.chart.fromWorld(this.globe.game.player.pos);
    return { x: x!, z: z! };
  }

  /** One step; true once he is there. */
  drive(): boolean {
    const { game, world } = this.globe;
    const { publicGame: keys, player } = game;
    const { place, route } = this;
    if (distance(place, this.goal) < 2 * LOOKS_AHEAD) {
      keys.move(0, 0);
      return true;
    }
    while (route.length > 1 && distance(route[0]!, place) < LOOKS_AHEAD) route.shift();
    const { up, forward, right } = world.globe.tank.frame();
    if (new Vector3(0, 1, 0).applyQuaternion(player.t.g.quaternion).dot(up) < 0.4) keys.recover();
    this.stuck += FIXED_STEP;
    if (this.stuck < PATIENCE ? player.pos.distanceTo(this.lastMoved) > 2 : this.stuck > PATIENCE + BACKING) {
      if (this.stuck >= PATIENCE) {
        keys.crawl(true);
        this.route = findRoute(game, place, this.goal);
      }
      this.lastMoved.copy(player.pos);
      this.stuck = 0;
    }
    const way = world.surface.chart.point(route[0]!.x, route[0]!.z).sub(player.pos);
    const off = Math.atan2(way.dot(right), way.dot(forward));
    const throttle = clamp(0.5 * (FASTEST * Math.max(0.15, 1 - Math.abs(off)) - player.sp), -0.5, 1);
    if (this.stuck >= PATIENCE) keys.move(-1, 0.5);
    else keys.move(throttle, clamp(2.5 * off, -1, 1));
    return false;
  }
}
