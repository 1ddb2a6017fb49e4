import type { MapId, PlayMode } from '../../../../src/catalogues/ids';
import { POPULATION_STEPS } from '../../../../src/engine/flat-world/sites/population/populate-world';
import { emptyMap } from './empty-map';

/** Of a part, as shares of its size. */
export const CORNERS = [
  [-0.48, -0.48],
  [-0.48, 0.48],
  [0.48, -0.48],
  [0.48, 0.48],
] as const;

/** A map that was filled, with the number of draws after each step that took some. */
export function fill(world: MapId, seed: number, mode: PlayMode = 'sandbox', firstMinute = false) {
  const map = emptyMap(world, seed, mode, firstMinute);
  const draws: Record<string, number> = {};
  for (const [name, step] of POPULATION_STEPS) {
    const before = map.random.draws;
    step(map);
    if (map.random.draws > before) draws[name] = map.random.draws;
  }
  const ofKind = (kind: string) => map.registry.entities.filter((entity) => entity.kind === kind);
  return { ...map, draws, ofKind };
}
