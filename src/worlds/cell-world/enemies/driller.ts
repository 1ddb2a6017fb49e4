import { type Impact, INJECTION_DAMAGE, stepDrillerCycle, TIMINGS } from '../../cell-encounters';
import type { Behaviour } from './behaviour';
import type { CellEnemy } from './cell-enemy';

/** m */
const RING_RADIUS = 4.8;

/** It sits on its pore and injects into the own DNA, wherever the tank is. */
export class DrillerBehaviour implements Behaviour {
  readonly hunts = false;
  readonly restAfterStagger = TIMINGS.drillerRest;

  step(enemy: CellEnemy): void {
    const { world, manager, pos } = enemy;
    const begun = stepDrillerCycle(enemy);
    if (begun === 'warning') enemy.announce(pos.clone());
    else if (begun === 'inject') {
      enemy.attacks++;
      manager.dnaHits++;
      world.damageOwnDna(INJECTION_DAMAGE, enemy.id);
      world.burst(pos, 2.5);
      enemy.report('injected', { damage: INJECTION_DAMAGE });
    } else if (enemy.phase === 'warning') enemy.pressure.circle(pos, RING_RADIUS, enemy.warningProgress);
  }

  isStaggeredBy({ phase }: CellEnemy, { weak }: Impact): boolean {
    return weak && phase === 'warning';
  }

  threatens(): boolean {
    return false;
  }
}
