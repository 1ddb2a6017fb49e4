import { DoubleSide, Mesh, MeshBasicMaterial, type Object3D, RingGeometry, Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { fromLevel } from '../../../../math/attitude';

type Ground = Pick<SphericalSurface, 'surfacePoint' | 'normalAt' | 'upAt'>;

const SEGMENTS = 48;
const INNER_SHARE = 0.86;
/** m over the ground. */
const LIFT = 0.08;
/** After the lakes' water and ripples, so that it shows on their beds too. */
const RENDER_ORDER = 8;

const up = new Vector3();
const point = new Vector3();

/** Marks the ground where an attack will land. */
export class WarningRing {
  readonly mesh: Mesh<RingGeometry, MeshBasicMaterial>;
  /** x and y of each vertex in the ring's plane. */
  private readonly flat: ArrayLike<number>;
  private readonly drapedAt = new Vector3();

  constructor(
    scene: Object3D,
    private readonly ground: Ground,
    radius: number,
    color: number,
  ) {
    const geometry = new RingGeometry(INNER_SHARE * radius, radius, SEGMENTS);
    this.flat = geometry.getAttribute('position').array.slice();
    const material = new MeshBasicMaterial({ color, side: DoubleSide, transparent: true, depthWrite: false });
    // The drawn ground is coarser than the exact one, and may lie a little above it.
    material.setValues({ polygonOffset: true, polygonOffsetFactor: -4, polygonOffsetUnits: -4 });
    material.setValues({ toneMapped: false, forceSinglePass: true });
    this.mesh = new Mesh(geometry, material);
    this.mesh.renderOrder = RENDER_ORDER;
    this.hide();
    scene.add(this.mesh);
  }

  /** Round a unit direction; `progress` is 0..1 through the warning. */
  show(direction: Vector3, progress: number): void {
    if (!this.drapedAt.equals(direction)) this.drape(direction);
    this.mesh.material.opacity = 0.45 + 0.4 * progress;
    this.mesh.visible = true;
  }

  hide(): void {
    this.mesh.visible = false;
  }

  dispose(): void {
    this.mesh.removeFromParent();
    this.mesh.geometry.dispose();
    this.mesh.material.dispose();
  }

  private drape(direction: Vector3): void {
    const { ground, mesh, flat } = this;
    const places = mesh.geometry.getAttribute('position');
    ground.surfacePoint(this.drapedAt.copy(direction), 0, mesh.position);
    ground.normalAt(direction, up);
    for (let index = 0; index < places.count; index++) {
      fromLevel(up, flat[3 * index]!, 0, -flat[3 * index + 1]!, point).add(mesh.position);
      ground.surfacePoint(ground.upAt(point, point), LIFT, point).sub(mesh.position);
      places.setXYZ(index, point.x, point.y, point.z);
    }
    places.needsUpdate = true;
    mesh.geometry.computeBoundingSphere();
  }
}
