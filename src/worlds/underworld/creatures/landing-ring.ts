import { DoubleSide, Mesh, MeshBasicMaterial, RingGeometry } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { HIGHEST_STEP } from '../movement/walker';

const LIFT = 0.12; // m
/** Its outer edge stands so much higher, m: lying flat, it would be a hair's breadth from the tank's low camera. */
const RIM = 0.3;

/** Marks where a spider is going to land. */
export class LandingRing extends Mesh<RingGeometry, MeshBasicMaterial> {
  constructor(radius: number) {
    const paint = new MeshBasicMaterial({ color: 0xff8d45, transparent: true, depthWrite: false, toneMapped: false });
    super(new RingGeometry(0.94, 1, 32).rotateX(-Math.PI / 2), paint);
    paint.setValues({ side: DoubleSide, forceSinglePass: true });
    this.scale.set(radius, 1, radius);
    this.name = 'landing-ring';
    this.visible = false;
  }

  /** It follows the ground: a flat one would be half buried on every slope. */
  layAround(centre: Readonly<Point3>, ground: HeightAt): void {
    const corners = this.geometry.getAttribute('position');
    this.position.copy(centre).y += LIFT;
    for (let corner = 0; corner < corners.count; corner++) {
      const height = ground(
        centre.x + this.scale.x * corners.getX(corner),
        centre.z + this.scale.z * corners.getZ(corner),
      );
      const isOuter = corner >= corners.count / 2;
      corners.setY(corner, clamp(height - centre.y, -HIGHEST_STEP, HIGHEST_STEP) + (isOuter ? RIM : 0));
    }
    corners.needsUpdate = true;
    this.geometry.computeBoundingSphere();
    this.visible = true;
    this.pulse(0);
  }

  pulse(seconds: number): void {
    this.material.opacity = 0.45 + 0.25 * Math.sin(18 * seconds);
  }
}
