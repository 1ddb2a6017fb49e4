import type { PointLight, Vector3 } from 'three';
import type { GameRandom } from '../../../math/random-streams';
import type { Hazard } from '../../contracts/battle-context';
import type { WorldEffects } from '../../contracts/effects';

interface SurfaceFiresParts {
  hazards: Hazard[];
  effects: WorldEffects;
  random: GameRandom;
  /** The one lamp that all fires share. */
  light: PointLight;
  camera: { readonly position: Vector3 };
  /** Page clock in ms. */
  now(): number;
  /** Harm of a burning spot for one step. */
  fireDamage(point: Vector3, dt: number, age: number, scale?: number): void;
}

const TICK = 0.15; // s
const LIGHT_RANGE = 120; // m
const USUAL_DURATION = 20; // s

/** What burns and smokes on the flat map. */
export class SurfaceFires {
  constructor(private readonly parts: SurfaceFiresParts) {}

  update(dt: number): void {
    const { hazards } = this.parts;
    for (let index = hazards.length - 1; index >= 0; index--) {
      const fire = hazards[index]!;
      fire.t -= dt;
      if (fire.t <= 0) hazards.splice(index, 1);
      else this.burn(fire, dt);
    }
    this.shine();
  }

  private burn(fire: Hazard, dt: number): void {
    const { effects, random, fireDamage } = this.parts;
    if (fire.hazard) fireDamage(fire.p, dt, (fire.duration ?? USUAL_DURATION) - fire.t, fire.damageScale);
    fire.sincePuff = (fire.sincePuff ?? 0) + dt;
    if (fire.sincePuff <= TICK) return;
    fire.sincePuff = 0;
    effects.smokePuff(fire.p, fire.s);
    if (random.next() < 0.55) effects.firePuff(fire.p, 0.6 * fire.s);
  }

  private shine(): void {
    const { hazards, light, camera, random, now } = this.parts;
    let nearest: Hazard | undefined;
    let distance = LIGHT_RANGE;
    for (const fire of hazards) {
      const away = fire.p.distanceTo(camera.position);
      if (away >= distance) continue;
      nearest = fire;
      distance = away;
    }
    if (!nearest) {
      light.intensity *= 0.88;
      return;
    }
    light.position.copy(nearest.p).y += 1.6;
    const flicker = 7 + 2.6 * Math.sin(0.014 * now()) + 2.4 * random.next();
    light.intensity += (flicker - light.intensity) * 0.35;
  }
}
