import { type Object3D, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { Pose, YardContext } from '../../../contracts/structure-context';

/**
 * The coordinates in which the yard is laid out. On the flat map they are those of the world; on a sphere they begin at
 * the site, with y along its up.
 */
export class YardFrame {
  /** On a sphere only. */
  readonly pose?: Pose;
  /** The yard's middle in its own coordinates. */
  readonly origin: Vector3;

  constructor(private readonly ctx: YardContext) {
    this.pose = ctx.surface && ctx.site?.frame();
    this.origin = this.pose ? new Vector3() : ctx.position.clone();
  }

  toWorld(point: Point3): Vector3 {
    const world = new Vector3().copy(point);
    return this.pose ? world.applyQuaternion(this.pose.quaternion).add(this.pose.position) : world;
  }

  toLocal(point: Point3): Vector3 {
    const local = new Vector3().copy(point);
    return this.pose ? local.sub(this.pose.position).applyQuaternion(this.pose.quaternion.clone().invert()) : local;
  }

  /** Turns a mesh that was built upright in the yard. */
  orient<T extends Object3D>(mesh: T): T {
    if (this.pose) mesh.quaternion.premultiply(this.pose.quaternion);
    return mesh;
  }

  up(point: Point3): Vector3 {
    return this.ctx.surface?.upAt(point) ?? new Vector3(0, 1, 0);
  }

  /** Height of the ground in the yard's coordinates. */
  ground(x: number, z: number): number {
    const { surface, site, ground } = this.ctx;
    if (!surface || !this.pose) return ground(x, z);
    if (site?.localGround) return site.localGround(x, z);
    const upright = new Vector3(0, 1, 0).applyQuaternion(this.pose.quaternion);
    let height = 0;
    // Straight down to the ground, not towards the middle of the sphere: a few steps find the place.
    for (let step = 0; step < 5; step++) {
      const point = this.toWorld({ x, y: height, z });
      height -= surface.signedDistance(point) / Math.max(0.2, surface.upAt(point).dot(upright));
    }
    return height;
  }
}
