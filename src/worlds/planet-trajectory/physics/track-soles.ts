import { Box3, type Vector3 } from 'three';
import { leastOf } from '../../../math/lists';
import { lerp } from '../../../math/scalars';
import { type Triple, toTriple } from '../../../math/vectors';
import { placedVertices } from '../../../models/kit/mesh-vertices';
import type { TankRig, TrackBelt } from '../../../models/tanks/tank-rig';

/** Where a tank's model stands on the ground, in its own frame. Without tracks: infinitely high, on no points. */
export interface TrackSole {
  readonly soleLocalY: number;
  readonly solePoints: readonly Readonly<Triple>[];
}

/** Vertices this near to the lowest one belong to the sole, m. */
const SOLE_THICKNESS = 0.002;
const POINTS_PER_EDGE = 5;

const measured = new Map<string, TrackSole>();

/** Of the model at rest: it makes no difference how this rig's tracks have run, torn or been hidden. */
export function trackSolePoints(rig: Pick<TankRig, 'model' | 'source' | 'trackBelts'>): TrackSole {
  const key = `${rig.source}/${rig.model}/${rig.trackBelts.length}`;
  const sole = measured.get(key) ?? measure(rig.trackBelts);
  measured.set(key, sole);
  return sole;
}

function measure(tracks: readonly TrackBelt[]): TrackSole {
  const belts = tracks.map(({ atRest }) => placedVertices(atRest));
  const soleLocalY = belts.flat().reduce((lowest, { y }) => Math.min(lowest, y), Number.POSITIVE_INFINITY);
  const solePoints = belts.flatMap((belt) => alongEdges(belt.filter(({ y }) => y < soleLocalY + SOLE_THICKNESS)));
  return { soleLocalY, solePoints };
}

/** The vertices nearest to evenly spaced places along both long edges of a sole. */
function alongEdges(sole: Vector3[]): Triple[] {
  if (sole.length === 0) return [];
  const { min, max } = new Box3().setFromPoints(sole);
  const chosen = new Set<Vector3>();
  for (const x of [min.x, max.x]) {
    for (let place = 0; place < POINTS_PER_EDGE; place++) {
      const z = lerp(min.z, max.z, place / (POINTS_PER_EDGE - 1));
      chosen.add(leastOf(sole, (vertex) => (vertex.x - x) ** 2 + (vertex.z - z) ** 2)!);
    }
  }
  return [...chosen].map(toTriple);
}
