import type { PageHost } from '../../../contracts/page-host';
import type { YardTasks } from '../../../structures/set-pieces/yard/yard-tasks';

const TASK_COUNT = 3;

/** Tells which of the yard's tasks the player is at. */
export class YardTaskPanel {
  constructor(
    private readonly page: PageHost,
    private readonly tasks: YardTasks,
  ) {}

  update(): void {
    const { page, tasks } = this;
    const { active, item } = tasks.state();
    page.text('task-title', item?.title ?? 'КОРВАНТ РАЗОБРАН');
    page.text('task-hint', item?.hint ?? 'Все три задачки выполнены.');
    page.text('task-progress', `${Math.min(TASK_COUNT, active + 1)}/${TASK_COUNT}`);
  }
}
