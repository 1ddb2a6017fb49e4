import { Vector3 } from 'three';
import type { SphericalSurface, SurfaceFrame } from '../../../../engine/contracts/spherical-surface';
import { levelled } from '../../../../math/attitude';
import type { Point3 } from '../../../../math/vectors';
import { surfaceFrame, type TangentBasis } from '../../../planet-trajectory';
import { directionAt, levelHeading } from '../../surface/arcs';

const scratch = new Vector3();

/** A place on the ground with level axes, from which things are laid out over the curved ground. */
export class GroundSite implements TangentBasis {
  readonly position = new Vector3();
  /** Radial. */
  readonly normal = new Vector3();
  readonly forward = new Vector3();
  readonly right = new Vector3();

  constructor(private readonly terrain: SphericalSurface) {}

  /** To the ground in a direction from the planet's centre. */
  moveTo(direction: Readonly<Point3>, heading: Readonly<Point3>): this {
    this.terrain.surfacePoint(this.normal.copy(direction).normalize(), 0, this.position);
    return this.face(heading);
  }

  face(heading: Readonly<Point3>): this {
    this.right.crossVectors(this.normal, levelHeading(heading, this.normal, this.forward));
    return this;
  }

  /** The ground x m of arc along `right` and z along `forward`. */
  point(x: number, z: number, lift = 0, out = new Vector3()): Vector3 {
    return this.terrain.surfacePoint(directionAt(this, x, z, this.terrain.radius, scratch), lift, out);
  }

  /** How something stands on the slope at a point. */
  frameAt(point: Readonly<Point3>, heading: Readonly<Point3>, out: SurfaceFrame): SurfaceFrame {
    return surfaceFrame(this.terrain.normalAt(point, scratch), heading, undefined, out);
  }

  /** m from here, leaving the height aside. */
  levelDistance(point: Readonly<Point3>): number {
    return levelled(scratch.subVectors(point, this.position), this.normal).length();
  }
}
