import type { Feed } from '../../../contracts/run-state';
import type { PhysicsYard } from './physics-yard';
import type { YardTasks } from './yard-tasks';

const BARREL_TASK = 1;
const CHAIN_TASK = 2;

/** Judges the present task, pays for it and sets the yard up for the next. True in the step that ends the last one. */
export function stepYardCourse(
  dt: number,
  tasks: YardTasks,
  yard: PhysicsYard,
  feed: Pick<Feed, 'message' | 'reward'>,
): boolean {
  const result = tasks.update(dt, yard.state());
  if (!result) return false;
  if ('retry' in result) {
    yard.resetStack();
    tasks.resetAttempt();
    feed.message('ЕЩЁ РАЗ: ТРИ ВЫСТРЕЛА');
    return false;
  }
  feed.reward(100, 'ЗАДАЧА ВЫПОЛНЕНА');
  if (tasks.active === BARREL_TASK) {
    yard.resetBarrel();
    tasks.beginBarrel(yard.localPoint(yard.barrel.pos));
  }
  if (tasks.active === CHAIN_TASK) yard.resetStack();
  return tasks.active > CHAIN_TASK;
}
