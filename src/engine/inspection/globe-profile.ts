import { PhaseProfiler } from '../runtime/frame/phase-profiler';
import type { FlatGame } from '../runtime/start/flat-game';

/** Each measured operation: the way to its owner, its name, and the phase that it is counted as. */
const OPERATIONS: readonly (readonly [owner: string, operation: string, phase: string])[] = [
  ['', 'step', 'simulation'],
  ['physics', 'step', 'physics'],
  ['physics.world', 'step', 'rigid-bodies'],
  ['physics.world.broadphase', 'collisionPairs', 'broadphase'],
  ['physics.world.narrowphase', 'getContacts', 'narrowphase'],
  ['physics.world.solver', 'solve', 'solver'],
  ['physics', 'terrainChanged', 'terrain-edit'],
  ['physics.terrainColliders', 'sample', 'terrain-sample'],
  ['surface', 'updateGeometry', 'terrain-visual'],
  ['physics', 'blastExposures', 'blast-exposure'],
  ['weapons', 'nativeUpdate', 'rounds'],
  ['content', 'postStep', 'actors'],
  ['combatRuntime', 'update', 'destruction-effects'],
  ['', 'updatePrediction', 'prediction'],
  ['', 'render', 'render-total'],
];

/** Measures where the globe's time goes: true begins anew, false stops; anything else only reads. */
export function createGlobeProfile({ layers, stage }: FlatGame) {
  let profiler: PhaseProfiler | undefined;
  return (enable: boolean | null = null) => {
    if (enable === false) profiler?.stop();
    if (enable === true && layers.globe) {
      profiler?.stop();
      profiler = new PhaseProfiler(() => layers.isAt('globe'));
      for (const [owner, operation, phase] of OPERATIONS) {
        const target = ownerAt(layers.globe, owner);
        if (target) profiler.wrap(target, operation, phase);
      }
      profiler.wrap(stage.renderer, 'render', 'renderer-submit');
    }
    return profiler?.state() ?? null;
  };
}

/** The object at a path of names joined by dots; an empty path is the object itself. */
function ownerAt(from: object, path: string): object | undefined {
  let found: unknown = from;
  for (const name of path.split('.').filter(Boolean)) found = (found as Record<string, unknown> | undefined)?.[name];
  return found as object | undefined;
}
