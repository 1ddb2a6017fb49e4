import { AdditiveBlending, type Camera, NormalBlending, type Object3D, Sprite, type Texture, Vector3 } from 'three';
import { type EffectSurface, offsetFrom } from './effect-surface';
import { smokeMaterial } from './smoke-material';
import { smokeTexture } from './smoke-texture';

const POOL_SIZE = 120;
/** Most puffs that live at one time, on the lowest quality and on the others. */
const MOST_ON_LOW = 48;
const MOST = 100;

export interface SmokeCloud {
  readonly sprite: Sprite;
  /** Velocity, m/s. */
  readonly v: Vector3;
  /** m at birth */
  size: number;
  /** Seconds left, seconds in all, and seconds since birth. */
  life: number;
  total: number;
  age: number;
  seed: number;
  /** From end to end of a puff that is drawn out into a streak, m in world axes; zero for a round one. */
  readonly streak: Vector3;
}

const drift = new Vector3();
const seen = new Vector3();

/** Drifting smoke out of a fixed pool of images that face the camera. */
export class SmokePuffs {
  readonly pool: readonly Sprite[];
  readonly clouds: SmokeCloud[] = [];
  readonly texture: Texture = smokeTexture();
  /** Puffs shown so far. */
  serial = 0;
  private readonly idle: SmokeCloud[];

  constructor(
    scene: Object3D,
    private readonly surface: EffectSurface | undefined,
    private readonly light = 1,
  ) {
    this.pool = Array.from({ length: POOL_SIZE }, () => {
      const sprite = new Sprite(smokeMaterial(this.texture));
      sprite.visible = false;
      sprite.renderOrder = 1;
      scene.add(sprite);
      return sprite;
    });
    this.idle = this.pool
      .map((sprite) => {
        const streak = new Vector3();
        const cloud = { sprite, v: new Vector3(), size: 0, life: 0, total: 1, age: 0, seed: 0, streak };
        sprite.onBeforeRender = (_renderer, _scene, camera) => drawOut(cloud, camera);
        return cloud;
      })
      .reverse();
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
    const { sprite } = cloud;
    sprite.position.copy(point);
    sprite.scale.set(size, size, 1);
    sprite.material.color.set(colour).multiplyScalar(additive ? 1 : this.light);
    sprite.material.blending = additive ? AdditiveBlending : NormalBlending;
    sprite.material.rotation = (this.serial * 2.399) % 6.283;
    sprite.material.opacity = 0;
    sprite.visible = true;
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
    const { clouds } = this;
    const slowing = Math.exp(-0.22 * dt);
    let kept = 0;
    for (const cloud of clouds) {
      cloud.age += dt;
      cloud.life -= dt;
      if (cloud.life <= 0) {
        cloud.sprite.visible = false;
        this.idle.push(cloud);
        continue;
      }
      clouds[kept++] = cloud;
      const { sprite, v, age, seed } = cloud;
      const across = Math.sin(1.3 * age + seed) * 0.18 * dt;
      const along = Math.cos(age + seed) * 0.18 * dt;
      v.add(offsetFrom(this.surface, sprite.position, across, 0.65 * dt, along, drift));
      sprite.position.addScaledVector(v, dt);
      v.multiplyScalar(slowing);
      const size = cloud.size * (1 + 1.3 * age);
      sprite.scale.set(size, size, 1);
      sprite.material.opacity = Math.min(1, 12 * age) * 0.48 * (cloud.life / cloud.total) ** 0.8;
      sprite.material.rotation += 0.09 * dt;
    }
    clouds.length = kept;
  }

  dispose(): void {
    for (const sprite of this.pool) {
      sprite.removeFromParent();
      sprite.material.dispose();
    }
    this.texture.dispose();
    this.clouds.length = 0;
    this.idle.length = 0;
  }
}

/** Lays a streak along its way as the camera sees it: puffs of a fast round then join into one trail. */
function drawOut({ sprite, streak }: SmokeCloud, camera: Camera): void {
  const length = streak.length();
  if (length === 0) return;
  seen.copy(streak).transformDirection(camera.matrixWorldInverse);
  sprite.material.rotation = Math.atan2(seen.y, seen.x);
  sprite.matrixWorld.elements[0] = sprite.scale.x + length * Math.hypot(seen.x, seen.y);
}
