import type { Vector3 } from 'three';
import type { PointXZ } from '../../../src/math/vectors';
import type { GlobeGame } from '../games/globe-game';
import type { Sighting } from '../screen';
import { headingAcrossFire } from './evasion';
import { SOFT } from './flat-map/route';
import { GlobeHelm } from './globe-helm';

/** Metres to the side and ahead of the tank, as if all lay on level ground. */
export type Way = PointXZ;

const FASTEST = 15; // m/s
/** rad, and m/s: from rest he turns on the spot, under way he keeps his speed and takes the bend. */
const PIVOT = { from: 0.8, below: 3 };
/** Metres along a way at which he looks at the ground, and how far off he picks his next point. */
const LOOKS = [7, 14, 21, 28, 35];
const NEXT = 20;
/** m, and the cosine of the steepest bank that he gets up. */
const WET = 0.3;
const DEEP = 1;
const CLIMBABLE = 0.85;
/** Whoever loses his speed on such a slope slides back down, rad. */
const STEEP = 0.4;
/** Bombs fall under the plane's course and reach this far from it, m. */
const BOMBED = 45;

/** Keeps the tank moving on dry, level and open ground: whoever stands still is hit. */
export class GlobePilot {
  private readonly helm: GlobeHelm;
  private goal?: Vector3;
  /** How often he had to back out: a bank too steep here may be low to the side. */
  private refused = 0;
  private isWading = false;

  constructor(private readonly globe: GlobeGame) {
    this.helm = new GlobeHelm(globe, (off, speed) => {
      // A bend would lead him farther into the water.
      if (this.isWading && Math.abs(off) > Math.PI / 2) return -FASTEST;
      if (Math.abs(off) > PIVOT.from && Math.abs(speed) < PIVOT.below && !this.isWading) return 0;
      return FASTEST * Math.max(0.6, 1 - 0.4 * Math.abs(off));
    });
  }

  /** Before every step. */
  steer(): void {
    if (!this.goal) this.globe.game.publicGame.move(0, 0);
    else if (this.helm.steer(this.goal)) this.refused++;
  }

  /** The crew mends tracks and modules while the tank stands. */
  stand(mends: boolean): void {
    const { publicGame: keys } = this.globe.game;
    keys.key('KeyF', mends);
    keys.key('Space', mends);
    if (mends) this.goal = undefined;
  }

  /** Across the fire of all these, and out of the planes' courses. */
  evade(threats: readonly Way[], planes: readonly Sighting[]): void {
    this.take(headingAcrossFire(threats, 0, this.judgeGround(planes)));
  }

  /** Nearly straight there, round what is in the way. */
  approach({ x, z }: Way): void {
    this.take(headingAcrossFire([], Math.atan2(x, z), this.judgeGround([])));
  }

  /** To the nearest dry ground, ahead rather than behind; false when he stands on it. */
  leaveWater(): boolean {
    const { surface } = this.globe.world;
    const isWet = (place: Vector3): boolean => surface.waterDepthAt(place) > WET;
    this.isWading = isWet(this.globe.game.player.pos);
    if (!this.isWading) return false;
    for (let reach = 6; reach < 120; reach += 6) {
      for (const turn of [0, 0.5, -0.5, 1, -1, 1.6, -1.6, 2.3, -2.3, Math.PI]) {
        const away = reach / (1 + 0.2 * Math.abs(turn));
        const heading = turn + 1.6 * this.refused;
        const place = this.placeOf({ x: away * Math.sin(heading), z: away * Math.cos(heading) });
        if (isWet(place) || surface.normalAt(place).dot(surface.upAt(place)) < CLIMBABLE) continue;
        this.goal = place;
        return true;
      }
    }
    return false;
  }

  /** A player reads the map as if all stood on level ground. */
  placeOf({ x, z }: Way): Vector3 {
    const { game, world } = this.globe;
    const { forward, right } = world.globe.tank.frame();
    return game.player.pos.clone().addScaledVector(forward, z).addScaledVector(right, x);
  }

  wayTo(place: Vector3): Way {
    const { game, world } = this.globe;
    const { forward, right } = world.globe.tank.frame();
    const way = place.clone().sub(game.player.pos);
    return { x: way.dot(right), z: way.dot(forward) };
  }

  private take(heading: number): void {
    this.goal = this.placeOf({ x: NEXT * Math.sin(heading), z: NEXT * Math.cos(heading) });
  }

  /** How bad the way to a heading is. */
  private judgeGround(planes: readonly Sighting[]): (heading: number) => number {
    const { game, world } = this.globe;
    const { surface, content } = world;
    const { pos, sp } = game.player;
    const up = surface.upAt(pos);
    const obstacles = content.entities.filter(({ alive, air, kind, pos: at }) => {
      return alive && !air && !SOFT.has(kind) && kind !== 'supply' && at?.distanceTo(pos) < 60;
    });
    const costOf = (place: Vector3): number => {
      const slope = surface.normalAt(place).angleTo(surface.upAt(place));
      const isBuilt = obstacles.some((one) => one.pos.distanceTo(place) < Math.min(12, one.hitR ?? 4) + 3);
      const depth = surface.waterDepthAt(place);
      let cost =
        (depth > DEEP ? 30 : depth > WET ? 8 : 0) + 8 * slope ** 2 + (slope > STEEP ? 8 : 0) + (isBuilt ? 6 : 0);
      for (const { at, motion } of planes) {
        const course = motion.clone().projectOnPlane(up).normalize();
        const aside = place.clone().sub(at).projectOnPlane(up).projectOnPlane(course).length();
        cost += 0.03 * Math.max(0, BOMBED - aside);
      }
      return cost;
    };
    return (heading) =>
      LOOKS.reduce((sum, away) => sum + (14 * costOf(this.placeOf(wayAfter(heading, away, sp)))) / away, 0);
  }
}

/** Where the tank is after so many metres if it turns to a heading: the faster it goes, the wider its bend. */
function wayAfter(heading: number, away: number, speed: number): Way {
  const turn = Math.atan2(Math.sin(heading), Math.cos(heading));
  const bend = 1 + (Math.abs(speed) * (1 + 0.11 * Math.abs(speed))) / 1.4;
  const turned = Math.min(Math.abs(turn), away / bend);
  const straight = away - turned * bend;
  const x = bend * (1 - Math.cos(turned)) + straight * Math.sin(turned);
  return { x: Math.sign(turn) * x, z: bend * Math.sin(turned) + straight * Math.cos(turned) };
}
