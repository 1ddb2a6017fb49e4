import { Color, type Object3D, type Texture, Vector3 } from 'three';
import { type EffectSurface, offsetFrom } from './effect-surface';
import { PUFF_ROW, SmokeMesh } from './smoke-mesh';
import { smokeTexture } from './smoke-texture';

const POOL_SIZE = 120;
/** Most puffs that live at one time, on the lowest quality and on the others. */
const MOST_ON_LOW = 48;
const MOST = 100;
const SPIN = 0.09; // rad/s

export class SmokeCloud {
  readonly position = new Vector3();
  /** Velocity, m/s. */
  readonly v = new Vector3();
  /** From end to end of a puff that is drawn out into a streak, m in world axes; zero for a round one. */
  readonly streak = new Vector3();
  readonly colour = new Color();
  additive = false;
  /** m at birth */
  size = 0;
  /** Seconds left, seconds in all, and seconds since birth. */
  life = 0;
  total = 1;
  age = 0;
  seed = 0;
}

const drift = new Vector3();

/** Drifting smoke out of a fixed pool of images that face the camera. */
export class SmokePuffs {
  readonly pool: readonly SmokeCloud[] = Array.from({ length: POOL_SIZE }, () => new SmokeCloud());
  readonly clouds: SmokeCloud[] = [];
  readonly texture: Texture = smokeTexture();
  /** Puffs shown so far. */
  serial = 0;
  private readonly idle = [...this.pool];
  private readonly drawn = new SmokeMesh(MOST, this.texture);

  constructor(
    scene: Object3D,
    private readonly surface: EffectSurface | undefined,
    private readonly light = 1,
  ) {
    scene.add(this.drawn.mesh);
  }

  /** Does nothing while enough of them are about. */
  puff(
    quality: number,
    point: Vector3,
    velocity: Vector3,
    size: number,
    life: number,
    colour: number,
    additive = false,
  ): SmokeCloud | undefined {
    if (this.clouds.length >= (quality === 0 ? MOST_ON_LOW : MOST)) return undefined;
    const cloud = this.idle.pop();
    if (!cloud) return undefined;
    cloud.position.copy(point);
    cloud.colour.set(colour).multiplyScalar(additive ? 1 : this.light);
    cloud.additive = additive;
    cloud.v.copy(velocity);
    cloud.size = size;
    cloud.life = cloud.total = life;
    cloud.age = 0;
    cloud.seed = this.serial++;
    cloud.streak.set(0, 0, 0);
    this.clouds.push(cloud);
    return cloud;
  }

  update(dt: number): void {
    const { clouds, drawn } = this;
    const slowing = Math.exp(-0.22 * dt);
    let kept = 0;
    for (const cloud of clouds) {
      cloud.age += dt;
      cloud.life -= dt;
      if (cloud.life <= 0) {
        this.idle.push(cloud);
        continue;
      }
      const { position, v, age, seed } = cloud;
      const across = Math.sin(1.3 * age + seed) * 0.18 * dt;
      const along = Math.cos(age + seed) * 0.18 * dt;
      v.add(offsetFrom(this.surface, position, across, 0.65 * dt, along, drift));
      position.addScaledVector(v, dt);
      v.multiplyScalar(slowing);
      // Drawn from old to young, not by depth: they are thin, and two that swapped places would flicker.
      write(cloud, drawn.rows, PUFF_ROW * kept);
      clouds[kept++] = cloud;
    }
    clouds.length = kept;
    drawn.show(kept);
  }

  dispose(): void {
    const { mesh } = this.drawn;
    mesh.removeFromParent();
    mesh.geometry.dispose();
    mesh.material.dispose();
    this.texture.dispose();
    this.clouds.length = 0;
    this.idle.length = 0;
  }
}

function write(cloud: SmokeCloud, rows: Float32Array, at: number): void {
  const { position, colour, streak, size, age, life, total, seed, additive } = cloud;
  rows[at] = position.x;
  rows[at + 1] = position.y;
  rows[at + 2] = position.z;
  rows[at + 3] = size * (1 + 1.3 * age);
  rows[at + 4] = colour.r;
  rows[at + 5] = colour.g;
  rows[at + 6] = colour.b;
  rows[at + 7] = Math.min(1, 12 * age) * 0.48 * (life / total) ** 0.8;
  rows[at + 8] = streak.x;
  rows[at + 9] = streak.y;
  rows[at + 10] = streak.z;
  rows[at + 11] = ((seed * 2.399) % 6.283) + SPIN * age;
  rows[at + 12] = additive ? 1 : 0;
}
