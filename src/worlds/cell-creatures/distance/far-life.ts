import { Vector3 } from 'three';
import { GOLDEN_ANGLE } from '../../../math/golden-spiral';
import type { RandomStream } from '../../../math/random-streams';
import { cellRandom } from '../seeds';

/** How a bead takes the light. */
export const FINISH = { flesh: 0, glass: 1, lamp: 2 } as const;

/** A ball, or a rod with round ends. The eye is at the origin, so only the ratios of the lengths count. */
export interface Bead {
  readonly from: Vector3;
  readonly to: Vector3;
  readonly radius: number;
  readonly colour: number;
  readonly finish: number;
  /** The share of its own colour that comes through the air. */
  readonly presence: number;
}

const BASES = [0xffd98a, 0xff9fb0, 0x9ff0d0, 0xc9b0ff];
/** In each turn of a helix. */
const BEADS_IN_TURN = 26;

/** Strings the giants of a cell world's sky together from beads. */
export class FarLife {
  readonly beads: Bead[] = [];
  readonly random: RandomStream;
  /** Of whatever is added next. */
  presence = 1;

  constructor(seed: number) {
    this.random = cellRandom(seed);
  }

  ball(middle: Vector3, radius: number, colour: number, finish: number = FINISH.flesh): void {
    this.rod(middle, middle, radius, colour, finish);
  }

  rod(from: Vector3, to: Vector3, radius: number, colour: number, finish: number = FINISH.flesh): void {
    this.beads.push({ from, to, radius, colour, finish, presence: this.presence });
  }

  /** A clear globe of small cells, with daughter colonies inside. */
  colony(middle: Vector3, radius: number, colour: number, daughters: number): void {
    this.ball(middle, radius, colour, FINISH.glass);
    for (const point of onSphere(170, middle, 0.95 * radius)) this.ball(point, 0.022 * radius, colour, FINISH.lamp);
    for (const point of onSphere(5, middle, 0.48 * radius)) {
      this.berry(point, (0.16 + 0.14 * this.random()) * radius, daughters, 36);
    }
  }

  /** A ball of tightly packed cells. */
  berry(middle: Vector3, radius: number, colour: number, cells = 90): void {
    for (const point of onSphere(cells, middle, 0.82 * radius)) {
      if (point.lengthSq() > middle.lengthSq() + 0.5 * radius * middle.length()) continue;
      this.ball(point, ((1.9 + 0.4 * this.random()) * radius) / Math.sqrt(cells), colour);
    }
  }

  /** A grain with a crown of shining spines. */
  pollen(middle: Vector3, radius: number, colour: number, tips: number): void {
    this.berry(middle, 0.62 * radius, colour, 60);
    for (const tip of onSphere(34, middle, radius)) {
      this.rod(tip.clone().lerp(middle, 0.38), tip, 0.022 * radius, colour);
      this.ball(tip, 0.06 * radius, tips, FINISH.lamp);
    }
  }

  /** Two strands and their rungs round a path, which gives a point for each share of its length. */
  helix(path: (share: number) => Vector3, radius: number, turns: number, strands: readonly [number, number]): void {
    const count = turns * BEADS_IN_TURN;
    for (let bead = 0; bead < count; bead++) {
      const middle = path(bead / count);
      const along = path((bead + 1) / count)
        .sub(middle)
        .normalize();
      const out = along.clone().cross(middle).setLength(radius);
      out.applyAxisAngle(along, (2 * Math.PI * bead) / BEADS_IN_TURN);
      strands.forEach((colour, strand) => {
        const side = (share: number) => middle.clone().addScaledVector(out, strand ? -share : share);
        this.ball(side(1), (bead % 2 ? 0.22 : 0.27) * radius, colour);
        if (bead % 2 === 0) this.rod(side(0.1), side(0.8), 0.085 * radius, BASES[(bead / 2 + 2 * strand) % 4]!);
      });
    }
  }

  /** A jointed stalk that bends as it grows and forks so many times; each end carries a light. */
  stalk(foot: Vector3, growth: Vector3, radius: number, colour: number, lights: number, forks: number): void {
    const bend = this.anyWay().multiplyScalar(0.3 * growth.length());
    const step = growth.clone();
    let from = foot;
    for (let joint = 0; joint < 4; joint++) {
      const to = from.clone().add(step.add(bend).setLength(growth.length()));
      this.rod(from, to, radius * (1 - 0.08 * joint), colour);
      from = to;
    }
    if (forks === 0) {
      this.ball(from, 2.2 * radius, lights, FINISH.lamp);
      return;
    }
    const aside = step
      .clone()
      .cross(from)
      .setLength(0.45 * step.length());
    for (const side of [-1, 1]) {
      const shoot = step
        .clone()
        .addScaledVector(aside, side)
        .multiplyScalar(0.45 + 0.25 * this.random());
      this.stalk(from, shoot, 0.7 * radius, colour, lights, forks - 1);
    }
  }

  /** Each coordinate within ±0.5. */
  anyWay(): Vector3 {
    return new Vector3(this.random(), this.random(), this.random()).subScalar(0.5);
  }
}

/** Spread evenly. */
export function onSphere(count: number, middle: Readonly<Vector3>, radius: number): Vector3[] {
  return Array.from({ length: count }, (_, index) =>
    new Vector3()
      .setFromSphericalCoords(radius, Math.acos(1 - (2 * index + 1) / count), GOLDEN_ANGLE * index)
      .add(middle),
  );
}
