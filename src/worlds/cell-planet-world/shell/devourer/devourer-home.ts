import { Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import type { Point3 } from '../../../../math/vectors';
import { streamDirection, streamFlow } from '../currents/stream-circle';
import { GroundSite } from './ground-site';

export interface DevourerPlacement {
  /** It holds over `normal`. */
  readonly position?: Readonly<Point3>;
  readonly normal?: Readonly<Point3>;
  readonly forward?: Readonly<Point3>;
}

/** On the far side, so that nobody meets it by chance on arrival. */
export const COMPACT_PLACEMENT: DevourerPlacement = { normal: new Vector3(-0.3, -0.9, 0.2).normalize() };

/** rad downstream of the north pole. */
const USUAL = { home: 0.34, approach: 0.255 };

/** Where the devourer rests; in the stream, unless it is placed. */
export class DevourerHome extends GroundSite {
  /** For inspection: a place from which to drive up to the usual home. */
  readonly approach: Vector3;

  constructor(terrain: SphericalSurface, { position, normal, forward }: DevourerPlacement = {}) {
    super(terrain);
    const usual = streamDirection(USUAL.home);
    this.moveTo(position ? terrain.upAt(position) : (normal ?? usual), forward ?? streamFlow(usual));
    this.approach = terrain.surfacePoint(streamDirection(USUAL.approach));
  }
}
