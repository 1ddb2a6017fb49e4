import { Matrix4, Quaternion, Vector3 } from 'three';
import { clamp, flatLength } from '../../../math/scalars';
import type { Point3, PointXZ } from '../../../math/vectors';
import type { SurfaceFrame } from '../../contracts/spherical-surface';

interface ChartInput {
  /** Of the sphere, m. */
  radius?: number;
  center?: Point3;
  /** The flat map's size along x and z, m. */
  width?: number;
  depth?: number;
  /** How far round the map the sphere's ground blends into its surroundings, m. */
  buffer?: number;
  /** Where the map's middle lies, and where its +z points from there. */
  normal?: Point3;
  forward?: Point3;
}

/** A direction from the sphere's centre, read on the flat map. */
export interface ChartCoordinates {
  /** null at the antipode, which lies everywhere at once. */
  x: number | null;
  z: number | null;
  /** Metres along the ground from the map's middle, and the same as an angle. */
  rho: number;
  angle: number;
  inside: boolean;
  /** Metres to the map's rectangle; 0 inside. */
  outside: number;
  singular: boolean;
}

export interface ChartFrame extends SurfaceFrame {
  position: Vector3;
}

const EDGE = 1e-8;
const unit = new Vector3();
const place = { x: 0, z: 0 };

/**
 * Lays the flat map onto a sphere. Distances and directions from the map's middle stay as they are; everything else
 * is drawn together along the circles round it, to about 0.63 at the corners.
 */
export class OriginalWorldChart {
  readonly radius: number;
  readonly center: Vector3;
  readonly width: number;
  readonly depth: number;
  readonly buffer: number;
  readonly up: Vector3;
  readonly forward: Vector3;
  readonly right: Vector3;
  /** From the middle to the map's corners, m and rad; and to the corners of the buffer, m. */
  readonly maxSourceRho: number;
  readonly maxSourceAngle: number;
  readonly maxBufferedRho: number;

  constructor({
    radius = 520,
    center = { x: 0, y: 0, z: 0 },
    width = 1000,
    depth = 1300,
    buffer = 120,
    normal = { x: 0, y: 1, z: 0 },
    forward = { x: 0, y: 0, z: 1 },
  }: ChartInput = {}) {
    if (!(radius > 0 && width > 0 && depth > 0 && buffer >= 0)) {
      throw new Error('Invalid original-world chart dimensions');
    }
    this.radius = radius;
    this.center = new Vector3().copy(center);
    this.width = width;
    this.depth = depth;
    this.buffer = buffer;
    this.up = new Vector3().copy(normal).normalize();
    this.forward = new Vector3().copy(forward);
    this.forward.addScaledVector(this.up, -this.forward.dot(this.up)).normalize();
    if (!(this.forward.lengthSq() >= 0.99)) throw new Error('Chart forward must be tangent to its origin');
    this.right = new Vector3().crossVectors(this.up, this.forward).normalize();
    this.maxSourceRho = Math.hypot(width / 2, depth / 2);
    this.maxSourceAngle = this.maxSourceRho / radius;
    this.maxBufferedRho = Math.hypot(width / 2 + buffer, depth / 2 + buffer);
    if (this.maxBufferedRho >= Math.PI * radius) {
      throw new Error('Original map and seam buffer must not reach the chart antipode');
    }
  }

  /** The unit direction from the sphere's centre to a flat place. */
  direction(x: number, z: number, out = new Vector3()): Vector3 {
    const rho = flatLength(x, z);
    const angle = rho / this.radius;
    if (angle >= Math.PI) throw new Error('Source coordinate reaches the chart antipode');
    const scale = rho > 1e-12 ? Math.sin(angle) / rho : 1 / this.radius;
    return out
      .copy(this.up)
      .multiplyScalar(Math.cos(angle))
      .addScaledVector(this.right, x * scale)
      .addScaledVector(this.forward, z * scale)
      .normalize();
  }

  /** The flat place of a unit direction, without making an object. False at the antipode, which has none. */
  locate({ x, y, z }: Point3, out: PointXZ): boolean {
    const { up, right, forward } = this;
    const cosine = x * up.x + y * up.y + z * up.z;
    const east = x * right.x + y * right.y + z * right.z;
    const south = x * forward.x + y * forward.y + z * forward.z;
    const sine = flatLength(east, south);
    if (sine < 1e-10 && cosine < 0) return false;
    // Near the map's middle the cosine hardly changes, and tells the angle badly.
    const angle = cosine > 0.9 ? Math.asin(sine) : Math.acos(Math.max(-1, cosine));
    const scale = sine > 1e-12 ? (angle * this.radius) / sine : 0;
    out.x = east * scale;
    out.z = south * scale;
    return true;
  }

  /** Metres from a flat place to the map's rectangle; 0 inside. */
  outside(x: number, z: number): number {
    return flatLength(Math.max(0, Math.abs(x) - this.width / 2), Math.max(0, Math.abs(z) - this.depth / 2));
  }

  coordinates(direction: Point3): ChartCoordinates {
    unit.copy(direction).normalize();
    const angle = Math.acos(clamp(unit.dot(this.up), -1, 1));
    const rho = angle * this.radius;
    if (!this.locate(unit, place)) {
      return { x: null, z: null, rho, angle, inside: false, outside: Number.POSITIVE_INFINITY, singular: true };
    }
    const { x, z } = place;
    const beyondX = Math.abs(x) - this.width / 2;
    const beyondZ = Math.abs(z) - this.depth / 2;
    return {
      x,
      z,
      rho,
      angle,
      inside: beyondX <= EDGE && beyondZ <= EDGE,
      outside: this.outside(x, z),
      singular: false,
    };
  }

  fromWorld(point: Point3): ChartCoordinates {
    return this.coordinates(new Vector3().copy(point).sub(this.center));
  }

  point(x: number, z: number, altitude = 0, out = new Vector3()): Vector3 {
    return this.direction(x, z, out)
      .multiplyScalar(this.radius + altitude)
      .add(this.center);
  }

  upAt(point: Point3, out = new Vector3()): Vector3 {
    return out.copy(point).sub(this.center).normalize();
  }

  /** The unit tangent that a flat heading becomes: measured over 5 cm, which holds anywhere on the map. */
  heading(x: number, z: number, yaw = 0, out = new Vector3()): Vector3 {
    const ahead = 0.025 * Math.sin(yaw);
    const aside = 0.025 * Math.cos(yaw);
    const behind = this.direction(x - ahead, z - aside);
    return this.direction(x + ahead, z + aside, out)
      .sub(behind)
      .normalize();
  }

  frame(x: number, z: number, altitude = 0, yaw = 0): ChartFrame {
    const up = this.direction(x, z);
    const right = new Vector3().crossVectors(up, this.heading(x, z, yaw)).normalize();
    const forward = new Vector3().crossVectors(right, up).normalize();
    return {
      position: up
        .clone()
        .multiplyScalar(this.radius + altitude)
        .add(this.center),
      up,
      right,
      forward,
      quaternion: new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(right, up, forward)),
    };
  }

  state() {
    return {
      kind: 'source-exp-chart',
      radius: this.radius,
      width: this.width,
      depth: this.depth,
      buffer: this.buffer,
      maxSourceRho: this.maxSourceRho,
      maxSourceAngle: this.maxSourceAngle,
      /** How narrow the map's corners become. */
      cornerTangentialScale: Math.sin(this.maxSourceAngle) / this.maxSourceAngle,
      maxBufferedAngle: this.maxBufferedRho / this.radius,
      seamOutsideSource: true,
      globalIsometry: false,
    };
  }
}
