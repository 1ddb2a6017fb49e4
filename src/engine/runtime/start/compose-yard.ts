import type { DebrisItem } from '../../contracts/debris';
import { PhysicsYard } from '../../structures/set-pieces/yard/physics-yard';
import type { YardProp } from '../../structures/set-pieces/yard/yard-prop';
import { YardTasks } from '../../structures/set-pieces/yard/yard-tasks';
import { YardTaskPanel } from '../missions/panels/yard-task-panel';
import type { FlatGame } from './flat-game';

/** A playground of heavy things; in tasks mode it is what the run is about. */
export function composeYard(game: FlatGame): void {
  const { session, host, places, contexts, combat, recording, shadows } = game;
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
  game.yardTasks = tasks;
  game.yardTaskPanel = new YardTaskPanel(page, tasks);
  page.show('task-panel', true);
  page.text('wave-label', 'ЗАДАЧА');
  page.show('foes-row', false);
}
