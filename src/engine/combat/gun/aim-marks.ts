import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  DynamicDrawUsage,
  Group,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Points,
  PointsMaterial,
  RingGeometry,
  type Vector3,
} from 'three';

/** Points of the drawn path. */
export const ARC_POINTS = 160;
/** Spread that the outer ring shows unscaled, m. */
const RING_SPREAD = 2.4;
const RISE = 0.35; // m above the ground

/** The dotted path of the next round and the ring where it will come down. */
export class AimMarks {
  readonly aimArc: Points<BufferGeometry, PointsMaterial>;
  readonly aimRing = new Group();
  private readonly positions = new BufferAttribute(new Float32Array(3 * ARC_POINTS), 3).setUsage(DynamicDrawUsage);
  private readonly outer = flatRing(2.1, 2.7, 26, 0.85, 0x7ce0a0);

  constructor(scene: Object3D) {
    const geometry = new BufferGeometry().setAttribute('position', this.positions);
    this.aimArc = new Points(
      geometry,
      new PointsMaterial({ color: 0xffb03a, size: 2.6, sizeAttenuation: false, transparent: true, opacity: 0.55 }),
    );
    this.aimArc.frustumCulled = false;
    this.aimRing.add(this.outer, flatRing(0.4, 0.7, 14, 0.9, 0xffd070));
    this.hide();
    scene.add(this.aimArc, this.aimRing);
  }

  hide(): void {
    this.aimArc.visible = false;
    this.aimRing.visible = false;
  }

  setPoint(index: number, { x, y, z }: Vector3): void {
    this.positions.setXYZ(index, x, y, z);
  }

  showArc(points: number): void {
    this.positions.needsUpdate = true;
    this.aimArc.geometry.setDrawRange(0, points);
    this.aimArc.visible = true;
  }

  /** The ring grows with the spread (m) and turns from red to green as the gun settles (0..1). */
  showRing(impact: Vector3, spread: number, settle: number): void {
    this.aimRing.visible = true;
    this.aimRing.position.copy(impact);
    this.aimRing.position.y += RISE;
    this.outer.scale.setScalar(spread / RING_SPREAD);
    this.outer.material.color.set(settle > 0.72 ? 0x7ce0a0 : settle > 0.34 ? 0xffa030 : 0xff5a4a);
  }
}

function flatRing(inner: number, outer: number, segments: number, opacity: number, color: number) {
  const material = new MeshBasicMaterial({
    color,
    opacity,
    transparent: true,
    depthTest: false,
    depthWrite: false,
    side: DoubleSide,
    forceSinglePass: true,
  });
  const ring = new Mesh(new RingGeometry(inner, outer, segments).rotateX(-Math.PI / 2), material);
  ring.renderOrder = 20;
  return ring;
}
