import { Vector3 } from 'three';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import { clamp } from '../../../src/math/scalars';
import type { GlobeGame } from '../games/globe-game';

/** Seconds without two metres of way after which he backs out, and for how long. */
const PATIENCE = 3.5;
const BACKING = 2;
/** Deeper water is left in low gear, m. */
const WADING = 0.4;

/** Works the stick, the low gear and the recovery key on the globe. */
export class GlobeHelm {
  private readonly lastMoved = new Vector3();
  private stuck = 0;

  /** `speedFor`: how fast he wants to go with the hull so many rad off his way, m/s. */
  constructor(
    private readonly globe: Pick<GlobeGame, 'game' | 'world'>,
    private readonly speedFor: (off: number, speed: number) => number,
  ) {}

  /** One step towards a point; true when he has just backed out of what held him, and should think of another way. */
  steer(point: Vector3): boolean {
    const { game, world } = this.globe;
    const { publicGame: keys, player } = game;
    const { up, forward, right } = world.globe.tank.frame();
    if (new Vector3(0, 1, 0).applyQuaternion(player.t.g.quaternion).dot(up) < 0.4) keys.recover();
    this.stuck += FIXED_STEP;
    const isBacking = this.stuck >= PATIENCE;
    const isOver = isBacking ? this.stuck > PATIENCE + BACKING : player.pos.distanceTo(this.lastMoved) > 2;
    if (isOver) {
      // Low gear pulls him free, but nobody escapes a shell in it.
      keys.crawl(isBacking || world.surface.waterDepthAt(player.pos) > WADING);
      this.lastMoved.copy(player.pos);
      this.stuck = 0;
    }
    const way = point.clone().sub(player.pos);
    const off = Math.atan2(way.dot(right), way.dot(forward));
    const throttle = clamp(0.5 * (this.speedFor(off, player.sp) - player.sp), -0.5, 1);
    if (this.stuck >= PATIENCE) keys.move(-1, 0.5);
    else keys.move(throttle, clamp(2.5 * off, -1, 1));
    return isBacking && isOver;
  }
}
