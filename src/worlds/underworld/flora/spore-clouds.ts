import {
  AdditiveBlending,
  BufferAttribute,
  BufferGeometry,
  type Object3D,
  Points,
  PointsMaterial,
  type Vector3,
} from 'three';
import { GOLDEN_ANGLE } from '../../../math/golden-spiral';
import { glowTexture } from '../view/glow-texture';

const CLOUDS = 4;
const SPORES = 32;
const LIFETIME = 3.8; // s
const OPACITY = 0.7;
/** With its halo; the bright core is about 0.16 m. */
const SPORE_SIZE = 0.8;

interface SporeCloud {
  readonly points: Points<BufferGeometry, PointsMaterial>;
  readonly places: BufferAttribute;
  age: number;
  phase: number;
}

/** The puffs of burst fungi: a new one takes the place of the oldest. */
export class SporeClouds {
  bursts = 0;
  private readonly clouds: readonly SporeCloud[];

  constructor(scene: Object3D) {
    this.clouds = Array.from({ length: CLOUDS }, () => {
      const places = new BufferAttribute(new Float32Array(3 * SPORES), 3);
      const material = new PointsMaterial({
        map: glowTexture(),
        size: SPORE_SIZE,
        blending: AdditiveBlending,
        transparent: true,
        depthWrite: false,
      });
      const points = new Points(new BufferGeometry().setAttribute('position', places), material);
      points.frustumCulled = false;
      points.visible = false;
      scene.add(points);
      return { points, places, age: 0, phase: 0 };
    });
  }

  get drifting(): number {
    return this.clouds.filter(({ points }) => points.visible).length;
  }

  puff(centre: Vector3, radius: number, phase: number, colour: number): void {
    const cloud = this.clouds[this.bursts++ % CLOUDS]!;
    const { points, places } = cloud;
    cloud.age = 0;
    cloud.phase = phase;
    points.visible = true;
    points.position.copy(centre);
    // Makes up for the dot's own faintness.
    points.material.color.set(colour).multiplyScalar(4);
    for (let spore = 0; spore < SPORES; spore++) {
      const angle = GOLDEN_ANGLE * spore + phase;
      const reach = Math.sqrt((spore + 0.5) / SPORES) * 0.8 * radius;
      places.setXYZ(spore, reach * Math.cos(angle), 0.25 * Math.sin(1.7 * spore), reach * Math.sin(angle));
    }
    drift(cloud, 0);
  }

  update(dt: number): void {
    for (const cloud of this.clouds) if (cloud.points.visible) drift(cloud, dt);
  }
}

function drift(cloud: SporeCloud, dt: number): void {
  const { points, places, phase } = cloud;
  cloud.age += dt;
  points.visible = cloud.age <= LIFETIME;
  points.material.opacity = OPACITY * (1 - cloud.age / LIFETIME);
  for (let spore = 0; spore < SPORES; spore++) {
    const angle = GOLDEN_ANGLE * spore + phase;
    places.setX(spore, places.getX(spore) + 0.7 * Math.cos(angle) * dt);
    places.setY(spore, places.getY(spore) + (0.3 + 0.14 * (spore % 5)) * dt);
    places.setZ(spore, places.getZ(spore) + 0.7 * Math.sin(angle) * dt);
  }
  places.needsUpdate = true;
}
