import { tsarMountain } from '../../../catalogues/tsar-mountain';
import { RAIL_X } from '../../flat-world/ground/rail/straight-rail';
import { surveyOf } from '../../flat-world/sites/map-survey';
import { Rockslide } from '../../structures/set-pieces/rockslide/rockslide';
import { mountainRockslideSite } from '../../structures/set-pieces/rockslide/rockslide-site';
import { ArcadeWorld } from '../../structures/set-pieces/set-piece-director';
import { createArcadeContext } from '../state/arcade-context';
import { RewardBanner } from '../state/reward-banner';
import type { FlatGame } from './flat-game';

/** The train, the rocks above the player's start, and whatever else moves without being asked. */
export function composeSetPieces(game: FlatGame): void {
  const { host, session, battle, terrain, places } = game;
  const context = createArcadeContext({
    battle,
    terrain,
    forms: host.forms,
    banner: new RewardBanner(host),
    railX: RAIL_X,
    railRoute: terrain.railRoute,
  });
  game.arcade = new ArcadeWorld(context, { site: places.rockslide, enabled: session.mode !== 'tasks' });
  composeMountainSlide(game);
}

/** The big mountain's own rocks, and a note of all rockslides for whoever builds the map again. */
function composeMountainSlide({ session, terrain, places, registry, recording, arcade }: FlatGame): void {
  const mountain = tsarMountain(session.contentProfile);
  if (mountain && session.mode !== 'tasks') {
    const slide = new Rockslide(arcade, mountainRockslideSite(mountain, surveyOf(terrain, places)));
    arcade.sourceSlides = [...arcade.sourceSlides, slide];
    registry.updatables.push(slide);
  }
  for (const { site, support, rig } of arcade.sourceSlides) {
    const rocks = registry.entities.filter(({ body }) => body && rig.rocks.includes(body));
    recording.recordFactory('Rockslide', { site: { ...site } }, { support, rocks });
  }
}
