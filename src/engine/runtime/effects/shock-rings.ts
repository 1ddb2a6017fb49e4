import { AdditiveBlending, Mesh, MeshBasicMaterial, type Object3D, RingGeometry } from 'three';
import type { Point3 } from '../../../math/vectors';

const SHOCK_RING_COUNT = 14;
const SAND = 0xffd9a0;

interface ShockRing {
  mesh: Mesh<RingGeometry, MeshBasicMaterial>;
  /** Seconds left, and seconds in all. */
  t: number;
  d: number;
  /** m */
  r: number;
}

/** Rings of light that run over the ground from a shot or a blast. */
export class ShockRings {
  private readonly rings: ShockRing[] = [];
  private next = 0;

  constructor(scene: Object3D) {
    const geometry = new RingGeometry(0.82, 1, 30).rotateX(-Math.PI / 2);
    for (let index = 0; index < SHOCK_RING_COUNT; index++) {
      const material = new MeshBasicMaterial({
        color: SAND,
        transparent: true,
        opacity: 0,
        blending: AdditiveBlending,
        depthWrite: false,
      });
      const mesh = new Mesh(geometry, material);
      mesh.visible = false;
      scene.add(mesh);
      this.rings.push({ mesh, t: 0, d: 1, r: 0 });
    }
  }

  /** With all rings on their way, the oldest one is taken over. */
  spawn(position: Point3, radius: number, seconds: number, colour = SAND): void {
    const ring = this.rings[this.next] as ShockRing;
    this.next = (this.next + 1) % SHOCK_RING_COUNT;
    ring.t = ring.d = seconds;
    ring.r = radius;
    const { mesh } = ring;
    mesh.position.set(position.x, position.y + 0.6, position.z);
    mesh.material.color.set(colour);
    mesh.visible = true;
    this.pose(ring);
  }

  update(dt: number): void {
    for (const ring of this.rings) {
      if (!ring.mesh.visible) continue;
      ring.t -= dt;
      if (ring.t <= 0) ring.mesh.visible = false;
      else this.pose(ring);
    }
  }

  private pose({ mesh, t, d, r }: ShockRing): void {
    const share = 1 - t / d;
    mesh.scale.setScalar(0.5 + share * r);
    mesh.material.opacity = (1 - share) * 0.75;
  }
}
