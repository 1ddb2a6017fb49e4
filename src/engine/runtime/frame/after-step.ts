import type { Slots } from '../../contracts/slots';
import type { WorldLayers } from '../layers/world-layers';

/** Something that goes on in every world, one fixed step at a time. */
interface Stepped {
  update(dt: number): void;
}

interface AfterStepParts {
  layers: WorldLayers;
  slots: Slots;
  /** Big text, hit report, red flash and winch. */
  timers: readonly Stepped[];
  /** The tank's pending death. */
  run: { stepDeath(dt: number): void };
  /** The operation's story, or the world mission. */
  observeMission(dt: number): void;
  portal: { update(): void };
}

/** What runs after every fixed step, whatever world it was in. */
export function createAfterStep({
  layers,
  slots,
  timers,
  run,
  observeMission,
  portal,
}: AfterStepParts): (dt: number) => void {
  return (dt) => {
    for (const timer of timers) timer.update(dt);
    run.stepDeath(dt);
    observeMission(dt);
    slots.story?.observeStory(dt, layers.active, layers.lower);
    portal.update();
  };
}
