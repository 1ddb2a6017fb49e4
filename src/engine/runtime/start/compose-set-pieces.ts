import { tsarMountain } from '../../../catalogues/tsar-mountain';
import type { DebrisItem } from '../../contracts/debris';
import { RAIL_X } from '../../flat-world/ground/rail/straight-rail';
import { Rockslide } from '../../structures/set-pieces/rockslide/rockslide';
import { mountainRockslideSite } from '../../structures/set-pieces/rockslide/rockslide-site';
import { ArcadeWorld } from '../../structures/set-pieces/set-piece-director';
import { PhysicsYard } from '../../structures/set-pieces/yard/physics-yard';
import type { YardProp } from '../../structures/set-pieces/yard/yard-prop';
import { YardTasks } from '../../structures/set-pieces/yard/yard-tasks';
import { YardTaskPanel } from '../missions/yard-task-panel';
import { createArcadeContext } from '../state/arcade-context';
import { RewardBanner } from '../state/reward-banner';
import type { FlatGame } from './flat-game';

/** A playground of heavy things; in tasks mode it is what the run is about. */
export function composeYard(game: FlatGame): void {
  const { session, host, places, contexts, combat, recording, shadows, feed, run } = game;
  if (!places.yard) return;
  const { debrisPool } = combat;
  const recycle = (item: DebrisItem): void => debrisPool.drop(debrisPool.items.indexOf(item));
  const context = contexts.yard(places.yard, recycle, (prop) => {
    const { m, size, role } = prop as YardProp;
    shadows.add(m, size.x + 1, size.z + 1, role === 'barrel' ? 1.1 : size.y / 2, () => prop.alive);
  });
  game.yard = recording.recordFactory('PhysicsYard', { position: places.yard }, new PhysicsYard(context));
  if (session.mode !== 'tasks') return;
  const { page } = host;
  const tasks = new YardTasks(game.yard.state());
  const finishRun = (victory: boolean, reason: string): void => run.finishRun(victory, reason);
  game.yardTasks = tasks;
  game.yardTaskPanel = new YardTaskPanel({ page, feed, tasks, yard: game.yard, finishRun });
  page.show('task-panel', true);
  page.text('wave-label', 'ЗАДАЧА');
  page.show('foes-row', false);
}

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
}

/** The big mountain's own rocks, and a note of all rockslides for whoever builds the map again. */
export function composeMountainSlide({ session, terrain, registry, recording, arcade }: FlatGame): void {
  const mountain = tsarMountain(session.contentProfile);
  if (mountain && session.mode !== 'tasks') {
    const site = mountainRockslideSite(mountain, {
      ground: (x, z) => terrain.terrainHeight(x, z),
      normal: (x, z) => terrain.terrainNormal(x, z),
    });
    const slide = new Rockslide(arcade, site);
    arcade.sourceSlides = [...arcade.sourceSlides, slide];
    registry.updatables.push(slide);
  }
  for (const { site, support, rig } of arcade.sourceSlides) {
    const rocks = registry.entities.filter(({ body }) => body && rig.rocks.includes(body));
    recording.recordFactory('Rockslide', { site: { ...site } }, { support, rocks });
  }
}
