import { bareBattle } from './bare-battle';
import type { GlobeBattle, GlobeHost } from './collaborators';

/** Explosions first, then rounds, then all that stands on the globe, and last the way out of the start. */
export function buildBattle(host: GlobeHost): GlobeBattle {
  return bareBattle(host);
}
