import { AdditiveBlending, type Object3D, type Vector3 } from 'three';
import { Specks } from '../../../engine/library';
import { GOLDEN_ANGLE } from '../../../math/golden-spiral';
import { glowTexture } from '../view/glow-texture';

const CLOUDS = 4;
const SPORES = 32;
const LIFETIME = 3.8; // s
const OPACITY = 0.7;
/** With its halo; the bright core is about 0.16 m. */
const SPORE_SIZE = 0.8;

interface SporeCloud {
  readonly specks: Specks;
  age: number;
  phase: number;
}

/** The puffs of burst fungi: a new one takes the place of the oldest. */
export class SporeClouds {
  bursts = 0;
  private readonly clouds: readonly SporeCloud[];

  constructor(scene: Object3D) {
    this.clouds = Array.from({ length: CLOUDS }, () => {
      const look = { map: glowTexture(), size: SPORE_SIZE, blending: AdditiveBlending };
      const specks = new Specks(new Float32Array(3 * SPORES), look);
      specks.frustumCulled = false;
      specks.visible = false;
      scene.add(specks);
      return { specks, age: 0, phase: 0 };
    });
  }

  get drifting(): number {
    return this.clouds.filter(({ specks }) => specks.visible).length;
  }

  puff(centre: Vector3, radius: number, phase: number, colour: number): void {
    const cloud = this.clouds[this.bursts++ % CLOUDS]!;
    const { specks } = cloud;
    cloud.age = 0;
    cloud.phase = phase;
    specks.visible = true;
    specks.position.copy(centre);
    // Makes up for the dot's own faintness.
    specks.material.color.set(colour).multiplyScalar(4);
    for (let spore = 0; spore < SPORES; spore++) {
      const angle = GOLDEN_ANGLE * spore + phase;
      const reach = Math.sqrt((spore + 0.5) / SPORES) * 0.8 * radius;
      specks.places.setXYZ(spore, reach * Math.cos(angle), 0.25 * Math.sin(1.7 * spore), reach * Math.sin(angle));
    }
    drift(cloud, 0);
  }

  update(dt: number): void {
    for (const cloud of this.clouds) if (cloud.specks.visible) drift(cloud, dt);
  }
}

function drift(cloud: SporeCloud, dt: number): void {
  const { specks, phase } = cloud;
  const { places } = specks;
  cloud.age += dt;
  specks.visible = cloud.age <= LIFETIME;
  specks.material.opacity = OPACITY * (1 - cloud.age / LIFETIME);
  for (let spore = 0; spore < SPORES; spore++) {
    const angle = GOLDEN_ANGLE * spore + phase;
    places.setX(spore, places.getX(spore) + 0.7 * Math.cos(angle) * dt);
    places.setY(spore, places.getY(spore) + (0.3 + 0.14 * (spore % 5)) * dt);
    places.setZ(spore, places.getZ(spore) + 0.7 * Math.sin(angle) * dt);
  }
  places.needsUpdate = true;
}
