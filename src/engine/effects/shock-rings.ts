/*
 * Runs a fixed pool of ring meshes that widen, fade and bend over the terrain. A spawn takes the
 * next ring in turn, sets it level with the ground and poses it at once; each update ages the
 * visible rings and poses them again. Posing scales a ring before draping it, because the draping
 * reads that scale.
 */
import {
  AdditiveBlending,
  BufferAttribute,
  type BufferGeometry,
  DoubleSide,
  DynamicDrawUsage,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  RingGeometry,
  Vector3,
} from 'three';
import { UP } from '../../math/axes';
import type { Point3 } from '../../math/vectors';
import type { GroundFrame } from '../contracts/ground-frame';

const SHOCK_RING_COUNT = 14;
const SAND = 0xffd9a0;
const SEGMENTS = 72;
const CLEARANCE = 0.6; // m

interface ShockRing {
  mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  /** Seconds left, and seconds in all. */
  t: number;
  d: number;
  /** m */
  r: number;
}

/**
 * Scratch vectors shared by all rings: their values hold only within one call.
 */
const up = new Vector3();
const place = new Vector3();

/** Rings of light that run out from a shot or a blast, up and over the ground where it rises. */
export class ShockRings {
  private readonly rings: ShockRing[] = [];
  private next = 0;

  constructor(
    scene: Object3D,
    private readonly ground: GroundFrame,
  ) {
    for (let index = 0; index < SHOCK_RING_COUNT; index++) {
      const material = new MeshBasicMaterial({
        color: SAND,
        vertexColors: true,
        transparent: true,
        opacity: 0,
        blending: AdditiveBlending,
        side: DoubleSide,
        forceSinglePass: true,
        depthWrite: false,
      });
      const mesh = new Mesh(ringGeometry(), material);
      mesh.visible = false;
      // Draping moves the points without renewing the bounding sphere, so culling could drop a
      // ring that is still in sight.
      mesh.frustumCulled = false;
      mesh.renderOrder = 1;
      scene.add(mesh);
      this.rings.push({ mesh, t: 0, d: 1, r: 0 });
    }
  }

  /** With all rings on their way, the oldest one is taken over. */
  spawn(position: Point3, radius: number, seconds: number, colour = SAND): void {
    const ring = this.rings[this.next]!;
    this.next = (this.next + 1) % SHOCK_RING_COUNT;
    ring.t = ring.d = seconds;
    ring.r = radius;
    const { mesh } = ring;
    mesh.position.copy(position).addScaledVector(this.ground.up(position, up), CLEARANCE);
    // Needs `up` as the line above has filled it in, so the two can't be swapped.
    mesh.quaternion.setFromUnitVectors(UP, up);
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
    // Runs from 0 to 1, so `d` must not be 0. With r = 8 and half the time gone, the scale is 0.5
    // + 0.5 × 8 = 4.5 and the opacity 0.375.
    const share = 1 - t / d;
    mesh.scale.setScalar(0.5 + share * r);
    mesh.material.opacity = (1 - share) * 0.75;
    this.drape(mesh);
  }

  private drape({ geometry, position, quaternion, scale }: Mesh): void {
    const points = geometry.getAttribute('position') as BufferAttribute;
    for (let index = 0; index < points.count; index++) {
      // Starts from height 0, or the last lift would count again. An altitude of −1.4 gives a lift
      // of 2 m, which at scale 4 is a local y of 0.5. Where the ground falls away, the ring stays
      // flat.
      place.set(points.getX(index), 0, points.getZ(index)).applyQuaternion(quaternion);
      const lift = CLEARANCE - this.ground.altitude(place.multiplyScalar(scale.x).add(position));
      points.setY(index, Math.max(0, lift / scale.x));
    }
    points.needsUpdate = true;
  }
}

/** Bright along the crest, black and so unseen along both rims. */
function ringGeometry(): BufferGeometry {
  const geometry = new RingGeometry(0.82, 1, SEGMENTS, 3).rotateX(-Math.PI / 2);
  const points = geometry.getAttribute('position') as BufferAttribute;
  points.setUsage(DynamicDrawUsage);
  const light = [0, 0.45, 1, 0];
  // Four rows of 73 points, from the inner rim outwards: number 438 belongs to point 146, the
  // first of row 2, the crest.
  const colours = Float32Array.from({ length: 3 * points.count }, (_, at) => {
    return light[Math.floor(at / 3 / (SEGMENTS + 1))]!;
  });
  return geometry.setAttribute('color', new BufferAttribute(colours, 3));
}
