import type { PointXZ } from '../../../math/vectors';
import type { BodyKit } from '../../contracts/physics-host';

interface BodyStreamingParts {
  physics: Pick<BodyKit, 'regions' | 'tank'>;
  /** Rounds in flight on the flat map. */
  rounds: readonly { readonly p: PointXZ; readonly v: PointXZ }[];
}

const RADIUS = 220; // m
/** Where a round will be so soon, everything must already stand, s. */
const AHEAD = 0.4;

/** Keeps what stands on the map solid round the tank and along the way of every round, and only there. */
export class BodyStreaming {
  private readonly anchors: PointXZ[] = [];

  constructor(private readonly parts: BodyStreamingParts) {}

  update(): void {
    const { physics, rounds } = this.parts;
    let count = 0;
    if (physics.tank) this.put(count++, physics.tank.position.x, physics.tank.position.z);
    for (const { p, v } of rounds) {
      this.put(count++, p.x, p.z);
      this.put(count++, p.x + AHEAD * v.x, p.z + AHEAD * v.z);
    }
    this.anchors.length = count;
    physics.regions.update(this.anchors, { radius: RADIUS });
  }

  private put(index: number, x: number, z: number): void {
    const anchor = this.anchors[index];
    if (anchor) {
      anchor.x = x;
      anchor.z = z;
    } else {
      this.anchors[index] = { x, z };
    }
  }
}
