import {
  type BufferGeometry,
  type ColorRepresentation,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import { FORWARD } from '../../../../math/axes';
import { clamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';

/** A round's record will do. The radius is in m. */
export interface BurstLook {
  readonly color?: ColorRepresentation;
  readonly radius?: number;
}

interface Burst {
  readonly ring: Mesh<BufferGeometry, MeshBasicMaterial>;
  readonly core: Mesh<BufferGeometry, MeshBasicMaterial>;
  time: number;
  size: number;
}

const MOST = 8;
/** s */
const LIFE = 0.75;
const CORE_LIFE = 0.5;
/** Over water and its ripples, which write no depth. */
const RENDER_ORDER = 12;
const RING = new TorusGeometry(1, 0.055, 6, 40);
const CORE = new SphereGeometry(1, 12, 8);

const up = new Vector3();

function glowing(geometry: BufferGeometry): Burst['ring'] {
  const mesh = new Mesh(geometry, new MeshBasicMaterial({ color: 0xffd5a1, transparent: true, depthWrite: false }));
  mesh.renderOrder = RENDER_ORDER;
  return mesh;
}

export function createBurst(): Burst {
  return { ring: glowing(RING), core: glowing(CORE), time: 0, size: 0 };
}

/** Where something struck: a ring that runs out along the ground, and a core that swells and shrinks. */
export class Bursts {
  /** Oldest first. */
  readonly shown: Burst[] = [];
  private readonly spare: Burst[] = [];

  constructor(private readonly scene: Object3D) {}

  add(position: Readonly<Point3>, { color = 0xf0bb83, radius = 5 }: BurstLook): void {
    if (this.shown.length >= MOST) this.removeOldest();
    const burst = this.spare.pop() ?? createBurst();
    const { ring, core } = burst;
    burst.time = 0;
    burst.size = clamp(0.4 * radius, 2, 16);
    ring.material.color.set(color);
    ring.quaternion.setFromUnitVectors(FORWARD, up.copy(position).normalize());
    ring.position.copy(position).addScaledVector(up, 0.16);
    core.position.copy(position);
    pose(burst);
    this.scene.add(ring, core);
    this.shown.push(burst);
  }

  update(dt: number): void {
    for (const burst of this.shown) {
      burst.time += dt;
      pose(burst);
    }
    while (this.shown[0] && this.shown[0].time > LIFE) this.removeOldest();
  }

  private removeOldest(): void {
    const burst = this.shown.shift()!;
    this.scene.remove(burst.ring, burst.core);
    this.spare.push(burst);
  }
}

function pose({ ring, core, time, size }: Burst): void {
  ring.scale.setScalar(0.3 + time * size * 3);
  ring.material.opacity = Math.max(0, 0.8 - 1.1 * time);
  core.scale.setScalar(Math.max(0.1, Math.sin(Math.min(1, time / CORE_LIFE) * Math.PI) * size * 0.25));
  core.material.opacity = Math.max(0, 0.8 - 2 * time);
}
