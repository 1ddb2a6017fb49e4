import type { WorldSite } from '../../contracts/flat-terrain';
import { Airship } from '../../structures/aircraft/airship';
import type { FlatGame } from './flat-game';

/** Circles over the coop. */
export function composeAirship(game: FlatGame): void {
  const { session, terrain, places, recording, contexts, combat } = game;
  const { x, y, z } = game.coop.g.position;
  const site: WorldSite = {
    id: 'airship',
    name: 'ДИРИЖАБЛЬ / ДАЧНЫЙ АЭРОФЛОТ',
    hint: 'Оболочка держит подъёмную силу. Пробей её — начнётся снижение.',
    x,
    y,
    z,
    r: 20,
  };
  places.sites.push(site);
  const options = { half: terrain.half, halfZ: terrain.halfZ, seed: session.seed };
  const args = { site: { ...site }, options };
  game.airship = recording.recordFactory('Airship', args, new Airship(contexts.structure(), site, options));
  places.landmarks.push(game.airship);
  combat.chainImpacts.watch(game.airship.body, { depth: 0, source: 'ДИРИЖАБЛЬ' });
}
