import { DynamicDrawUsage, InstancedMesh, Matrix4, type Object3D, SphereGeometry, Vector3 } from 'three';
import { lcgRandom } from '../../math/random-streams';
import type { Point3 } from '../../math/vectors';
import { cellShellMaterial, listOf } from '../cell-creatures';

interface Droplet {
  readonly position: Vector3;
  readonly velocity: Vector3;
  radius: number;
  /** s; it is gone at 0. */
  life: number;
}

const MOST = 160;
const PER_SIZE = 3;
/** Per second; and m/s² upwards. */
const DRAG = 2.4;
const BUOYANCY = 2.6;
/** s, over which it shrinks away. */
const FADE_TIME = 0.6;

const matrix = new Matrix4();
const place = new Vector3();

/** Bubbles that a hit throws into the water: they shoot out, slow down and drift up. One draw call for all. */
export class Droplets {
  private readonly mesh: InstancedMesh;
  private readonly all = listOf<Droplet>(MOST, () => ({
    position: new Vector3(),
    velocity: new Vector3(),
    radius: 0,
    life: 0,
  }));
  private readonly random = lcgRandom(977);
  private next = 0;

  constructor(scene: Object3D) {
    const glass = cellShellMaterial(0xc9f5ec, { centre: 0.06, rim: 0.95 });
    this.mesh = new InstancedMesh(new SphereGeometry(1, 12, 8), glass, MOST);
    this.mesh.instanceMatrix.setUsage(DynamicDrawUsage);
    this.mesh.frustumCulled = false;
    this.mesh.renderOrder = 4;
    scene.add(this.mesh);
  }

  /** The oldest make room. */
  splash(point: Point3, size: number): void {
    const { random } = this;
    for (let count = Math.ceil(PER_SIZE * size); count > 0; count--) {
      const droplet = this.all[this.next++ % MOST]!;
      droplet.position.copy(point);
      droplet.velocity
        .set(random() - 0.5, 0.8 * random() - 0.1, random() - 0.5)
        .setLength(size * (0.6 + 2.2 * random()));
      droplet.radius = (0.14 + 0.6 * random() ** 3) * Math.sqrt(size / 4);
      droplet.life = 1.3 + 1.7 * random();
    }
  }

  update(dt: number): void {
    const slowing = Math.exp(-DRAG * dt);
    for (const droplet of this.all) {
      if (droplet.life <= 0) continue;
      droplet.life -= dt;
      droplet.velocity.multiplyScalar(slowing).y += BUOYANCY * dt;
      droplet.position.addScaledVector(droplet.velocity, dt);
    }
  }

  /** For a frame `lag` seconds before the last step. */
  pose(lag: number): void {
    const { mesh } = this;
    mesh.count = 0;
    for (const { position, velocity, radius, life } of this.all) {
      if (life <= 0) continue;
      const size = radius * Math.min(1, life / FADE_TIME);
      place.copy(position).addScaledVector(velocity, -lag);
      mesh.setMatrixAt(mesh.count++, matrix.makeScale(size, size, size).setPosition(place));
    }
    mesh.visible = mesh.count > 0;
    mesh.instanceMatrix.needsUpdate = true;
  }
}
