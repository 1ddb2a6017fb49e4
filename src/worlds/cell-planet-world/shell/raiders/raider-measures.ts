import { type Box3, type Mesh, Vector3 } from 'three';
import { meshesUnder } from '../../../../models/kit/meshes-under';
import type { TankRig } from '../../../../models/tanks/tank-rig';
import { trackSolePoints } from '../../../planet-trajectory';
import { meshBoundsInFrame } from '../model-vertices';

/** Of one model of tank, in its own frame. */
export interface RaiderMeasures {
  readonly soleLocalY: number;
  readonly solePoints: readonly Vector3[];
  /** m round its origin within which it can be hit. */
  readonly radius: number;
  /** The middle of its hull. */
  readonly targetLocal: Vector3;
  /** Hull and belts. */
  readonly solids: readonly Box3[];
}

const LEAST_RADIUS = 8;

const measured = new Map<string, RaiderMeasures>();

/** Once for each model; the growths must be on it. */
export function measureRaider(rig: TankRig): RaiderMeasures {
  const key = `${rig.source}/${rig.model}`;
  const measures = measured.get(key) ?? measure(rig);
  measured.set(key, measures);
  return measures;
}

function measure(rig: TankRig): RaiderMeasures {
  const { soleLocalY, solePoints } = trackSolePoints(rig);
  if (!Number.isFinite(soleLocalY) || solePoints.length === 0) throw new Error('Raider has no measured track sole');
  const boundsOf = (...meshes: Mesh[]) => meshBoundsInFrame(rig.g, meshes);
  const meshes = meshesUnder(rig.g).filter(({ userData }) => !userData.visualOnly && !userData.projectilePassThrough);
  const hull = meshes.find(({ name }) => name === 'TankRoot_Hull') ?? meshes.find(({ name }) => /hull/i.test(name));
  const whole = boundsOf(...meshes);
  const solids = [hull ?? meshes[0]!, ...rig.trackBelts.map(({ belt }) => belt)].map((mesh) => boundsOf(mesh));
  return {
    soleLocalY,
    solePoints: solePoints.map((point) => new Vector3(...point)),
    radius: Math.max(LEAST_RADIUS, 0.55 * whole.min.distanceTo(whole.max)),
    targetLocal: (hull ? solids[0]! : whole).getCenter(new Vector3()),
    solids,
  };
}
