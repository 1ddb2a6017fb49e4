import { PhysicsYard, stepYardCourse, YardTasks } from '../../../engine/library';
import { areCloserThan, type Triple } from '../../../math/vectors';
import { sourceAnchorFrame } from './anchor-frames';
import type { StageContext } from './stage-context';

/** Whoever fires from farther away is busy elsewhere, m. */
const IN_RANGE = 150;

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
    if (areCloserThan(this.stage.player(), this.ctx.position, IN_RANGE)) this.tasks.shot();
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
