import type { PageHost } from '../../../contracts/page-host';
import type { Feed } from '../../../contracts/run-state';
import type { PhysicsYard } from '../../../structures/set-pieces/yard/physics-yard';
import { stepYardCourse } from '../../../structures/set-pieces/yard/yard-course';
import type { YardTasks } from '../../../structures/set-pieces/yard/yard-tasks';

interface YardTaskPanelParts {
  page: PageHost;
  feed: Feed;
  tasks: YardTasks;
  yard: PhysicsYard;
  finishRun(victory: boolean, reason: string): void;
}

const TASK_COUNT = 3;

/** Leads through the yard's tasks and tells how far the player is. */
export class YardTaskPanel {
  constructor(private readonly parts: YardTaskPanelParts) {}

  update(dt: number): void {
    const { feed, tasks, yard, finishRun } = this.parts;
    if (stepYardCourse(dt, tasks, yard, feed)) finishRun(true, 'ТРИ МАЛЕНЬКИЕ КАТАСТРОФЫ');
    this.show();
  }

  private show(): void {
    const { page, tasks } = this.parts;
    const { active, item } = tasks.state();
    page.text('task-title', item?.title ?? 'КОРВАНТ РАЗОБРАН');
    page.text('task-hint', item?.hint ?? 'Все три задачки выполнены.');
    page.text('task-progress', `${Math.min(TASK_COUNT, active + 1)}/${TASK_COUNT}`);
  }
}
