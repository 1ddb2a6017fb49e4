import { RAIL_X } from '../../flat-world/ground/rail/straight-rail';
import { GameHud } from '../hud/game-hud';
import { Minimap } from '../hud/minimap';
import { recordLine } from '../state/record-line';
import type { FlatGame } from './flat-game';

/** Bars, figures, minimap and the menu's line about the player's best. */
export function composeHud(game: FlatGame): void {
  const { host, session, player, registry, terrain, places, noise } = game;
  const minimap = new Minimap({
    host,
    land: {
      terrain,
      profile: session.contentProfile,
      noise: (x, z) => noise.at(x, z),
      railRoute: terrain.railRoute,
      railX: RAIL_X,
    },
    player,
    entities: registry.entities,
    places,
    arcadeMarkers: () => game.arcade.markers(),
    contract: () => game.contractPanel.chosen?.entity.pos,
    currentWorld: () => game.layers.heightfield ?? game.layers.spherical,
  });
  game.hud = new GameHud(host, player, game.score, minimap);
  const showRecord = (): void =>
    host.page.text('record', recordLine(host.storage, session.selectedWorld.id, game.operations?.runner.item.id));
  showRecord();
  // The end screen shows the line below a result that may just have beaten it.
  host.events.addEventListener('korvant:end', showRecord);
}
