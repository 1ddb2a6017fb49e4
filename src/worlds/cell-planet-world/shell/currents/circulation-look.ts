import {
  DynamicDrawUsage,
  Group,
  InstancedMesh,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Sphere,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { FORWARD } from '../../../../math/axes';
import { sendFirst } from '../../../../models/kit/send-first';
import { listOf, TissueMaterial } from '../../../cell-creatures';
import { arcStep } from '../../surface/arcs';
import { STREAM_AXIS, streamDirection, streamFlow } from './stream-circle';
import { type CytoplasmSpill, spillFreshness } from './stream-field';

const MARKERS = 112;
/** m/s, and m from the middle line. */
const DRIFT = { speed: 8, aside: 20 };
/** m, and the s that the growth takes. */
const RING = { first: 4, growth: 14, grows: 1.2 };
const RING_SEGMENTS = 48;

const direction = new Vector3();
const place = new Vector3();
/** No drop reaches further from its middle, m. */
const markerBounds = new Sphere(place, 4);
const up = new Vector3();
const flow = new Vector3();
const side = new Vector3();
const size = new Vector3();
const matrix = new Matrix4();

/** The drops that show the stream, and the rings of the spills. Nothing meets them, so they are posed for frames only. */
export class CirculationLook {
  readonly root = new Group();
  private readonly markers = new InstancedMesh(
    new SphereGeometry(1, 8, 5),
    new TissueMaterial({
      color: 0x9ac8ad,
      emissive: 0x326b58,
      emissiveIntensity: 0.45,
      roughness: 0.25,
      opacity: 0.55,
      transparent: true,
      depthWrite: false,
    }),
    MARKERS,
  );
  /** Level; each ring has a copy that is bent to its ground. */
  private readonly ringGeometry = new TorusGeometry(1, 0.065, 6, RING_SEGMENTS);
  private readonly rings: readonly Mesh<TorusGeometry, MeshBasicMaterial>[];

  constructor(
    scene: Object3D,
    private readonly terrain: SphericalSurface,
    mostSpills: number,
  ) {
    const { root, markers } = this;
    const look = { color: 0xb7d989, opacity: 0.5, transparent: true, depthWrite: false };
    this.rings = listOf(mostSpills, () => new Mesh(this.ringGeometry.clone(), new MeshBasicMaterial(look)));
    root.name = 'cell-circulation';
    markers.name = 'cytoplasm-stream';
    markers.frustumCulled = false;
    markers.instanceMatrix.setUsage(DynamicDrawUsage);
    scene.add(root.add(markers, ...this.rings));
  }

  pose(time: number, spills: readonly CytoplasmSpill[], isSeen: (bounds: Sphere) => boolean): void {
    const { markers } = this;
    markers.count = 0;
    for (let index = 0; index < MARKERS; index++) {
      this.locateMarker(index, time);
      if (isSeen(markerBounds)) markers.setMatrixAt(markers.count++, this.markerMatrix(index));
    }
    sendFirst(markers.instanceMatrix, markers.count);
    for (let index = 0; index < this.rings.length; index++) {
      const ring = this.rings[index]!;
      const spill = spills[index];
      ring.visible = spill !== undefined;
      if (!spill) continue;
      const age = Math.max(0, time - spill.started);
      const radius = RING.first + RING.growth * Math.min(1, age / RING.grows);
      if (ring.scale.x !== radius || !ring.position.equals(spill.position)) this.drape(ring, spill, radius);
      ring.material.opacity = 0.4 * spillFreshness(age);
    }
  }

  dispose(): void {
    this.root.removeFromParent();
    for (const { geometry, material } of [this.markers, ...this.rings]) {
      geometry.dispose();
      material.dispose();
    }
  }

  private drape(ring: Mesh, { position, normal }: CytoplasmSpill, radius: number): void {
    const level = this.ringGeometry.getAttribute('position');
    const bent = ring.geometry.getAttribute('position');
    ring.position.copy(position);
    ring.quaternion.setFromUnitVectors(FORWARD, normal);
    ring.scale.setScalar(radius);
    for (let segment = 0; segment <= RING_SEGMENTS; segment++) {
      direction.fromBufferAttribute(level, segment).setLength(radius).applyQuaternion(ring.quaternion).add(position);
      const rise = this.terrain.surfacePoint(direction.normalize(), 0, place).sub(position).dot(normal) / radius;
      for (let at = segment; at < level.count; at += RING_SEGMENTS + 1) bent.setZ(at, level.getZ(at) + rise);
    }
    bent.needsUpdate = true;
    ring.geometry.computeBoundingSphere();
  }

  /** Into `direction` and `place`. */
  private locateMarker(index: number, time: number): void {
    const { terrain } = this;
    streamDirection((2 * Math.PI * index) / MARKERS + (DRIFT.speed * time) / terrain.radius, direction);
    arcStep(direction, STREAM_AXIS, DRIFT.aside * Math.sin(4.7 * index), terrain.radius, direction);
    terrain.surfacePoint(direction, 0.7 + 0.28 * (index % 4), place);
  }

  /** Of the marker located last. The ground's slope is the dear part. */
  private markerMatrix(index: number): Matrix4 {
    side.crossVectors(this.terrain.normalAt(direction, up), streamFlow(direction, flow)).normalize();
    size.set(0.36 + 0.13 * (index % 3), 0.3, 2.2 + 0.6 * (index % 4));
    return matrix.makeBasis(side, up, flow.crossVectors(side, up)).scale(size).setPosition(place);
  }
}
