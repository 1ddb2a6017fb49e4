import { layRailTrack } from '../rail-track';
import { buildAirfieldSites } from './airfield-pass';
import { buildChainSites } from './chain-sites-pass';
import { buildFrontierSites } from './frontier-pass';
import { buildLandmarkSites } from './landmark-pass';
import { digMudPools } from './mud-pools';
import { moveStartToYard, placeFirstMinutePort, placeRockslide, placeStart, placeYard } from './player-start';
import type { PopulationContext } from './population-context';
import { buildSettlements, sendPatrols } from './settlements';
import { growWoods, scatterProps, scatterStones, standDeadTrees } from './woods-and-stones';

const isTasks = ({ mode }: PopulationContext): boolean => mode === 'tasks';

/**
 * What the map is filled with, in the order of filling: each step keeps clear of what stands already, and all draw from
 * one random stream. A draw more or less, or two steps changed over, and every map code means another map.
 */
export const POPULATION_STEPS: readonly (readonly [name: string, step: (context: PopulationContext) => void])[] = [
  ['start', placeStart],
  ['yard', placeYard],
  ['first minute', (context) => context.firstMinute && placeFirstMinutePort(context)],
  ['start of the tasks', (context) => isTasks(context) && moveStartToYard(context)],
  ['rockslide', (context) => !isTasks(context) && placeRockslide(context)],
  ['mud pools', digMudPools],
  ['rails', layRailTrack],
  ['frontier', buildFrontierSites],
  ['airfield', buildAirfieldSites],
  ['landmarks', (context) => !isTasks(context) && buildLandmarkSites(context)],
  ['chain sites', buildChainSites],
  ['settlements', buildSettlements],
  ['patrols', sendPatrols],
  ['woods', growWoods],
  ['stones', scatterStones],
  ['dead trees', standDeadTrees],
  ['props', scatterProps],
];

/** Fills the flat map, once, and reports after each step. Throws when it has no room for the player. */
export function populateWorld(context: PopulationContext, onStep?: () => void): void {
  for (const [, step] of POPULATION_STEPS) {
    step(context);
    onStep?.();
  }
}
