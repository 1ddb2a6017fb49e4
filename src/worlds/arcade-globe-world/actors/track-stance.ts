import { Box3, Quaternion, Vector3 } from 'three';
import { attitudeOf, levelled } from '../../../math/attitude';
import { placedVertices } from '../../../models/kit/mesh-vertices';
import type { TankRig, TrackBelt } from '../../../models/tanks/tank-rig';
import { type TrackSole, trackSolePoints } from '../../planet-trajectory';
import type { GlobeSurface } from '../ground/globe-surface';

/** Where a tank's model may touch the ground, in its own frame. */
interface StanceProbes {
  readonly support: TrackSole;
  readonly soleBounds: Box3;
  readonly probes: readonly Vector3[];
}

/** How the ground under the four ends of the soles would have a tank stand. */
export class Stance {
  readonly up = new Vector3();
  readonly radial = new Vector3();
  readonly quaternion = new Quaternion();
}

export class SupportedPose {
  readonly position = new Vector3();
  readonly quaternion = new Quaternion();
  /** Over the ground point, along the radial; m. */
  offset = 0;
}

/** A tank's model rises or sinks by no more in a step, m. */
export const LARGEST_STEP = 0.9;
/** Along each of a belt's two lower edges. With all its vertices the lift would differ by centimetres. */
const PROBES_PER_EDGE = 15;
const CLEARANCE = 0.025; // m
/** How fast a hull follows the ground, 1/s. */
const SETTLING = 9;

const measured = new Map<string, StanceProbes>();
const forward = new Vector3();
const right = new Vector3();
const lengthwise = new Vector3();
const across = new Vector3();
const probe = new Vector3();

export function trackStanceProbes(rig: Pick<TankRig, 'model' | 'source' | 'trackBelts'>): StanceProbes {
  if (!rig.trackBelts[0]?.belt.geometry) throw new Error('Globe enemy stance requires the loaded tank track geometry');
  const key = `${rig.source}/${rig.model}`;
  let found = measured.get(key);
  if (!found) {
    const support = trackSolePoints(rig);
    const soleBounds = new Box3().setFromPoints(support.solePoints.map((point) => new Vector3(...point)));
    found = { support, soleBounds, probes: rig.trackBelts.flatMap(lowerEdges) };
    measured.set(key, found);
  }
  return found;
}

/** The lowest vertex of each stretch of each edge; of equals, the outermost. */
function lowerEdges({ atRest }: TrackBelt): Vector3[] {
  const vertices = placedVertices(atRest);
  const { min, max } = new Box3().setFromPoints(vertices);
  const middle = (min.x + max.x) / 2;
  const rank = ({ x, y }: Vector3): number => y - 0.1 * Math.abs(x - middle);
  const lowest = new Map<number, Vector3>();
  for (const vertex of vertices) {
    const stretch = Math.round(((PROBES_PER_EDGE - 1) * (vertex.z - min.z)) / (max.z - min.z));
    const place = 2 * stretch + (vertex.x < middle ? 0 : 1);
    const rival = lowest.get(place);
    if (!rival || rank(vertex) < rank(rival)) lowest.set(place, vertex);
  }
  return [...lowest.values()];
}

/** Stands one tank's model on the sphere, on its own tracks. */
export class TrackStance {
  constructor(
    private readonly surface: GlobeSurface,
    private readonly soles: StanceProbes,
  ) {}

  stance(point: Vector3, direction: Vector3, out: Stance): Stance {
    const { min, max } = this.soles.soleBounds;
    const [x, z] = [(min.x + max.x) / 2, (min.z + max.z) / 2];
    const { radial, up } = out;
    levelled(forward.copy(direction), this.surface.upAt(point, radial)).normalize();
    right.crossVectors(radial, forward);
    this.groundAt(point, x, max.z, lengthwise).sub(this.groundAt(point, x, min.z, probe));
    this.groundAt(point, max.x, z, across).sub(this.groundAt(point, min.x, z, probe));
    if (up.crossVectors(lengthwise, across).normalize().dot(radial) < 0) up.negate();
    attitudeOf(up, forward, out.quaternion);
    return out;
  }

  /** With time, the hull turns from its present pose by a share of the way; it rises at once, and sinks by degrees. */
  supportedPose(
    point: Vector3,
    stance: Stance,
    present: SupportedPose,
    dt: number,
    blend: number,
    out: SupportedPose,
  ): SupportedPose {
    const kept = Math.exp(-SETTLING * dt);
    if (dt > 0) out.quaternion.slerpQuaternions(present.quaternion, stance.quaternion, (1 - kept) * blend);
    else out.quaternion.copy(stance.quaternion);
    let deepest = 0;
    for (const local of this.soles.probes) {
      probe.copy(local).applyQuaternion(out.quaternion).add(point);
      deepest = Math.max(deepest, CLEARANCE - this.surface.signedDistance(probe));
    }
    // Heights count along the radial, as the lift does: one pass and a small margin free every probe.
    const required = 1.015 * deepest;
    out.offset = dt > 0 ? Math.max(required, present.offset * kept, present.offset - LARGEST_STEP) : required;
    out.position.copy(point).addScaledVector(stance.radial, out.offset);
    return out;
  }

  private groundAt(point: Vector3, x: number, z: number, out: Vector3): Vector3 {
    out.copy(point).addScaledVector(right, x).addScaledVector(forward, z);
    return this.surface.surfacePoint(this.surface.upAt(out, out), 0, out);
  }
}
