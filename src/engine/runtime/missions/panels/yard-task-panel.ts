import type { PageHost } from '../../../contracts/page-host';
import type { Feed } from '../../../contracts/run-state';
import type { PhysicsYard } from '../../../structures/set-pieces/yard/physics-yard';
import type { YardTasks } from '../../../structures/set-pieces/yard/yard-tasks';

export interface YardTaskPanelParts {
  page: PageHost;
  feed: Feed;
  tasks: YardTasks;
  yard: PhysicsYard;
  finishRun(victory: boolean, reason: string): void;
}

const TASK_COUNT = 3;
const BARREL_TASK = 1;
const CHAIN_TASK = 2;

/** Leads through the yard's tasks and tells how far the player is. */
export class YardTaskPanel {
  constructor(private readonly parts: YardTaskPanelParts) {}

  update(dt: number): void {
    const { feed, tasks, yard } = this.parts;
    const result = tasks.update(dt, yard.state());
    if (result && 'retry' in result) {
      yard.resetStack();
      tasks.resetAttempt();
      feed.message('ЕЩЁ РАЗ: ТРИ ВЫСТРЕЛА');
    } else if (result) {
      this.prepareNext();
    }
    this.show();
  }

  private prepareNext(): void {
    const { feed, tasks, yard, finishRun } = this.parts;
    feed.reward(100, 'ЗАДАЧА ВЫПОЛНЕНА');
    if (tasks.active === BARREL_TASK) {
      yard.resetBarrel();
      tasks.beginBarrel(yard.barrel.pos);
    } else if (tasks.active === CHAIN_TASK) {
      yard.resetStack();
    } else if (tasks.active >= TASK_COUNT) {
      finishRun(true, 'ТРИ МАЛЕНЬКИЕ КАТАСТРОФЫ');
    }
  }

  private show(): void {
    const { page, tasks } = this.parts;
    const { active, item } = tasks.state();
    page.text('task-title', item?.title ?? 'КОРВАНТ РАЗОБРАН');
    page.text('task-hint', item?.hint ?? 'Все три задачки выполнены.');
    page.text('task-progress', `${Math.min(TASK_COUNT, active + 1)}/${TASK_COUNT}`);
  }
}
