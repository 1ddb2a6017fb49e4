import { PhysicsYard, stepYardCourse, YardTasks } from '../../../engine/library';
import type { Triple } from '../../../math/vectors';
import { sourceAnchorFrame } from './anchor-frames';
import type { StageContext } from './stage-context';

/** On the globe the yard's three tasks are always on. Its slabs are fitted to the curved ground itself. */
export class GlobeYard extends PhysicsYard {
  readonly tasks = new YardTasks(this.state());

  constructor(
    private readonly stage: StageContext,
    [x, y, z]: Readonly<Triple>,
  ) {
    const frame = sourceAnchorFrame(stage.surface, { x, y, z });
    super({ ...stage, position: frame.position, site: { frame: () => frame } });
  }

  shot(): void {
    this.tasks.shot();
  }

  override update(dt: number): true {
    super.update(dt);
    stepYardCourse(dt, this.tasks, this, this.stage);
    return true;
  }

  override snapshot() {
    return { ...super.snapshot(), tasks: this.tasks.state() };
  }
}
