/** A wheel as the track sees it from the side. */
export interface Roller {
  z: number;
  y: number;
  radius: number;
}

/** A place on the loop; `tilt` turns a shoe that lies flat under the tank about x. */
interface TrackPlace {
  z: number;
  y: number;
  tilt: number;
}

interface Stretch {
  length: number;
  at(distance: number): TrackPlace;
}

/** A point on a roller's rim; the angle runs from straight up over the front. */
const rim = ({ z, y, radius }: Roller, angle: number): TrackPlace => ({
  z: z + Math.sin(angle) * radius,
  y: y + Math.cos(angle) * radius,
  tilt: angle - Math.PI,
});

/** Where on both rims the straight stretch between two rollers begins and ends. */
const tangent = (from: Roller, to: Roller): number => {
  const dz = to.z - from.z;
  const dy = to.y - from.y;
  return Math.atan2(-dy, dz) + Math.asin((from.radius - to.radius) / Math.hypot(dz, dy));
};

const arc = (roller: Roller, from: number, to: number): Stretch => ({
  length: (to - from) * roller.radius,
  at: (distance) => rim(roller, from + distance / roller.radius),
});

const line = (from: TrackPlace, to: TrackPlace): Stretch => {
  const length = Math.hypot(to.z - from.z, to.y - from.y);
  return {
    length,
    at: (distance) => ({
      z: from.z + ((to.z - from.z) * distance) / length,
      y: from.y + ((to.y - from.y) * distance) / length,
      tilt: from.tilt,
    }),
  };
};

/**
 * The closed line that a track takes round its rollers, the foremost and highest of them first, in the order in which
 * a shoe passes them while the tank drives forward: down at the front, backwards along the ground, up at the rear.
 */
export class TrackPath {
  readonly stretches: readonly Stretch[];
  readonly length: number;

  constructor(rollers: readonly Roller[]) {
    const last = rollers.at(-1) as Roller;
    let angle = tangent(last, rollers[0]!);
    this.stretches = rollers.flatMap((roller, index) => {
      const next = rollers[(index + 1) % rollers.length]!;
      const arrival = angle;
      angle = tangent(roller, next);
      while (angle < arrival - 1e-6) angle += Math.PI * 2;
      return [arc(roller, arrival, angle), line(rim(roller, angle), rim(next, angle))];
    });
    this.length = this.stretches.reduce((sum, stretch) => sum + stretch.length, 0);
  }

  /** Metres from where the upper run meets the front roller; a negative distance lies on the upper run. */
  at(distance: number): TrackPlace {
    const rounds = Math.floor(distance / this.length);
    let left = distance - rounds * this.length;
    const stretch = this.stretches.find((one) => {
      if (left <= one.length) return true;
      left -= one.length;
      return false;
    });
    const { z, y, tilt } = (stretch ?? this.stretches[0]!).at(left);
    return { z, y, tilt: tilt + rounds * Math.PI * 2 };
  }
}
