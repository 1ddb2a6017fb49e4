import { type Object3D, PointLight } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { emptyList } from '../../../math/lists';
import { areCloserThan, type Point3 } from '../../../math/vectors';

/** Lengths in m. */
interface LightRules {
  colour: number;
  /** How far a light shines. */
  range: number;
  /** How near to the player a source must be, in all and in height. */
  reach: number;
  height: number;
  /** Between two lit sources. */
  apart: number;
}

/** For one kind of glowing thing. */
export const NEAREST_LIGHTS = 2;

/** Two lights that serve any number of glowing things. They are only ever dimmed: hiding one recompiles every shader. */
export class NearestLights<Source extends { readonly pos: Readonly<Point3> }> {
  readonly lights: readonly PointLight[];
  private readonly chosen: Source[] = [];

  constructor(
    scene: Object3D,
    private readonly rules: LightRules,
  ) {
    this.lights = Array.from({ length: NEAREST_LIGHTS }, () => new PointLight(rules.colour, 0, rules.range, 2));
    scene.add(...this.lights);
  }

  /** Puts all lights out and answers whom each is to serve, nearest first; the list is reused. */
  choose(sources: readonly Source[], player: Readonly<Point3>, quality: QualityLevel): readonly Source[] {
    for (const light of this.lights) light.intensity = 0;
    emptyList(this.chosen);
    while (this.chosen.length < (quality === 0 ? 1 : NEAREST_LIGHTS)) {
      const next = this.nearestFree(sources, player);
      if (!next) break;
      this.chosen.push(next);
    }
    return this.chosen;
  }

  private nearestFree(sources: readonly Source[], { x, y, z }: Readonly<Point3>): Source | undefined {
    const { reach, height, apart } = this.rules;
    let nearest: Source | undefined;
    let least = reach * reach;
    for (const source of sources) {
      const { pos } = source;
      const squared = (pos.x - x) ** 2 + (pos.y - y) ** 2 + (pos.z - z) ** 2;
      if (squared >= least || Math.abs(pos.y - y) >= height) continue;
      if (this.chosen.some((lit) => areCloserThan(lit.pos, pos, apart))) continue;
      nearest = source;
      least = squared;
    }
    return nearest;
  }
}
