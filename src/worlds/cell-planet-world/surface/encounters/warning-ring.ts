import { type BufferAttribute, Mesh, type MeshBasicMaterial, type Object3D, type RingGeometry, Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { fromLevel } from '../../../../math/attitude';
import { ringOfCircles, warningMaterial } from '../../../../models/kit/warning-marks';

type Ground = Pick<SphericalSurface, 'surfacePoint' | 'normalAt' | 'upAt'>;

export interface RingLook {
  readonly colour: number;
  /** m: its outer edge, and its height over the ground. */
  readonly radius: number;
  readonly lift: number;
}

const SEGMENTS = 48;
/**
 * From the middle outwards: share of the radius, and factors on red, green, blue and opacity. The band has dark edges
 * and a faint red inside, for amber alone is lost on sand.
 */
const BANDS = [
  [0, 0.8, 0.1, 0.1, 0.1],
  [0.45, 0.8, 0.1, 0.1, 0.16],
  [0.81, 0.8, 0.1, 0.1, 0.45],
  [0.85, 0.2, 0.04, 0.03, 1],
  [0.86, 1, 1, 1, 1.15],
  [1, 1, 1, 1, 1.15],
  [1.01, 0.2, 0.04, 0.03, 1],
  [1.07, 0.2, 0.04, 0.03, 0],
] as const;
/** After the lakes' water and ripples, so that it shows on their beds too. */
const RENDER_ORDER = 8;

const up = new Vector3();
const point = new Vector3();

/** Marks the ground where an attack will land. */
export class WarningRing {
  readonly mesh: Mesh<RingGeometry, MeshBasicMaterial>;
  /** The vertices on level ground. */
  private readonly flat: BufferAttribute;
  private readonly drapedAt = new Vector3();

  constructor(
    scene: Object3D,
    private readonly ground: Ground,
    private readonly look: RingLook,
  ) {
    const circles = BANDS.map(([share, ...tint]) => ({ radius: share * look.radius, tint }));
    const geometry = ringOfCircles(circles, SEGMENTS);
    this.flat = geometry.getAttribute('position').clone();
    const material = warningMaterial({ color: look.colour, vertexColors: true });
    // The drawn ground is coarser than the exact one, and may lie a little above it.
    material.setValues({ polygonOffset: true, polygonOffsetFactor: -4, polygonOffsetUnits: -4 });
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
      fromLevel(up, flat.getX(index), 0, flat.getZ(index), point).add(mesh.position);
      ground.surfacePoint(ground.upAt(point, point), this.look.lift, point).sub(mesh.position);
      places.setXYZ(index, point.x, point.y, point.z);
    }
    places.needsUpdate = true;
    mesh.geometry.computeBoundingSphere();
  }
}
