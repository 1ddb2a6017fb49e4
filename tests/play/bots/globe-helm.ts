import { Vector3 } from 'three';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import { clamp } from '../../../src/math/scalars';
import type { GlobeGame } from '../games/globe-game';

/** Seconds without two metres of way after which he backs out, and for how long. */
const PATIENCE = 2.5;
const BACKING = 1.5;
/** Deeper water is left in low gear, m. */
const WADING = 0.4;
/** So steep a way, rad, is climbed in low gear once it has cost him his speed, m/s: whoever stalls slides back down. */
const CLIMB = { from: 0.2, below: 7 };

/** Works the stick, the low gear and the recovery key on the globe. */
export class GlobeHelm {
  private readonly lastMoved = new Vector3();
  private stuck = 0;

  /** `speedFor`: how fast he wants to go with the hull so many rad off his way, m/s; backwards when negative. */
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
    const way = point.clone().sub(player.pos);
    const off = Math.atan2(way.dot(right), way.dot(forward));
    const speed = this.speedFor(off, player.sp);
    const nose = new Vector3(0, 0, 1).applyQuaternion(player.t.g.quaternion);
    const isClimbing = Math.asin(nose.dot(up)) > CLIMB.from && player.sp < CLIMB.below;
    const isHard = isClimbing || world.surface.waterDepthAt(player.pos) > WADING;
    const isBacking = this.stuck >= PATIENCE;
    // Whoever turns on the spot gets nowhere on purpose.
    if (isBacking || speed !== 0) this.stuck += FIXED_STEP;
    const isOver = isBacking ? this.stuck > PATIENCE + BACKING : player.pos.distanceTo(this.lastMoved) > 2;
    // It runs for some seconds, and must rest after each run: whoever lets go of it early lacks it at the next bank.
    if ((isHard || (isBacking && isOver)) && !keys.crawl()) keys.crawl(true);
    if (isOver) {
      this.lastMoved.copy(player.pos);
      this.stuck = 0;
    }
    const turn = speed < 0 ? off - Math.PI * Math.sign(off) : off;
    if (this.stuck >= PATIENCE) keys.move(-1, 0.5);
    else keys.move(clamp(0.5 * (speed - player.sp), speed < 0 ? -1 : -0.5, 1), clamp(2.5 * turn, -1, 1));
    return isBacking && isOver;
  }
}
