import { Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { GRAVITY } from '../../math/ballistics';
import type { Point3 } from '../../math/vectors';
import type { GroundFrame, LocalWater } from '../contracts/ground-frame';
import type { PhysicsHost } from '../contracts/physics-host';
import type { SphericalSurface } from '../contracts/spherical-surface';

type Surface = Pick<
  SphericalSurface,
  'radius' | 'center' | 'upAt' | 'surfacePoint' | 'normalAt' | 'signedDistance' | 'waterAt' | 'waterDepthAt'
>;

const STILL = new Vector3();

const from = new Vector3();
const to = new Vector3();
const place = new Vector3();
const pull = new Vec3();

/** The ground frame of a planet: up points away from its centre. */
export class SphericalGround implements GroundFrame {
  private readonly reading = { signedDistance: 0.5, depth: 0.5, normal: new Vector3(), velocity: new Vector3() };

  /** Without the physics' own field, gravity is as strong as on the flat map. */
  constructor(
    private readonly surface: Surface,
    private readonly physics?: Pick<PhysicsHost, 'gravityAt'>,
  ) {}

  up(point: Point3, out: Vector3): Vector3 {
    return this.surface.upAt(place.copy(point), out);
  }

  gravity(point: Point3, out: Vector3): Vector3 {
    const { physics } = this;
    return physics?.gravityAt ? out.copy(physics.gravityAt(point, pull)) : this.up(point, out).multiplyScalar(-GRAVITY);
  }

  altitude(point: Point3): number {
    return this.surface.signedDistance(place.copy(point));
  }

  groundPoint(point: Point3, height: number, out: Vector3): Vector3 {
    return this.surface.surfacePoint(this.up(point, from), height, out);
  }

  normal(point: Point3, out: Vector3): Vector3 {
    return this.surface.normalAt(place.copy(point), out);
  }

  water(point: Point3): LocalWater | undefined {
    if (this.surface.waterDepthAt?.(place.copy(point)) === 0) return undefined;
    const water = this.surface.waterAt?.(place.copy(point));
    if (!water?.liquid) return undefined;
    const { reading } = this;
    reading.signedDistance = water.signedDistance;
    reading.depth = water.depth;
    if (water.normal) reading.normal.copy(water.normal);
    else this.up(point, reading.normal);
    reading.velocity.copy(water.velocity ?? STILL);
    return reading;
  }

  /** Along the great circle, at the planet's base radius. */
  distance(a: Point3, b: Point3): number {
    // By the chord: the arc cosine would lose short distances.
    const chord = this.up(a, from).distanceTo(this.up(b, to));
    return 2 * Math.asin(Math.min(1, chord / 2)) * this.surface.radius;
  }

  advance(point: Vector3, heading: Vector3, metres: number): void {
    const { center, radius } = this.surface;
    const away = from.subVectors(point, center).length();
    from.divideScalar(away);
    const cosine = Math.cos(metres / radius);
    const sine = Math.sin(metres / radius);
    to.copy(from).multiplyScalar(cosine).addScaledVector(heading, sine).normalize();
    point.copy(center).addScaledVector(to, away);
    heading.multiplyScalar(cosine).addScaledVector(from, -sine);
  }
}
