import type { CellEnemy } from './enemies/cell-enemy';
import { drillerIdOf } from './enemies/specs';
import type { Pore } from './layout';
import type { OwnDnaHit } from './own-dna';

/** Hit points. */
export const OWN_DNA = 100;
export const ENEMY_DNA = 160;
export const SEGMENT_HP = 100;

/** One of the two thickenings of the foreign cell's membrane. */
export interface MembraneSegment {
  readonly id: string;
  /** −1 the lower one, +1 the upper one. */
  readonly side: number;
  hp: number;
}

/** How far the mission has come. Every part reads it; each group of fields is written by the one part that is named. */
export class CellProgress {
  /** The step: seconds and steps in this world, and whether a macrophage holds the tank. */
  clock = 0;
  ticks = 0;
  captured = false;

  /** `OwnDna` */
  ownDna = OWN_DNA;
  ownDnaHits = 0;
  ownDnaLastHit: OwnDnaHit | null = null;
  ownDnaDestroyed = false;

  /** `MembraneTarget` */
  readonly membrane: { readonly required: number; readonly segments: readonly MembraneSegment[] } = {
    required: 2,
    segments: [
      { id: 'membrane-left', side: -1, hp: SEGMENT_HP },
      { id: 'membrane-right', side: 1, hp: SEGMENT_HP },
    ],
  };

  /** `EnemyDnaTarget` */
  enemyDna = ENEMY_DNA;

  /** `Fold` */
  completed = false;

  /** `CellEnemyManager`; the dead stay in the list. */
  readonly creatures: CellEnemy[] = [];

  get ownDnaShare(): number {
    return this.ownDna / OWN_DNA;
  }

  get enemyDnaShare(): number {
    return this.enemyDna / ENEMY_DNA;
  }

  membraneRemaining(): number {
    let count = 0;
    for (const { hp } of this.membrane.segments) if (hp > 0) count++;
    return count;
  }

  virusesRemaining(): number {
    let count = 0;
    for (const { alive, kind } of this.creatures) if (alive && kind === 'driller') count++;
    return count;
  }

  enemiesRemaining(): number {
    let count = 0;
    for (const { alive } of this.creatures) if (alive) count++;
    return count;
  }

  objectivesDone(): boolean {
    return this.enemyDna <= 0 && this.membraneRemaining() === 0 && this.virusesRemaining() === 0;
  }

  /** The enemy that holds the tank right now. */
  captor(): CellEnemy | undefined {
    for (const enemy of this.creatures) if (enemy.phase === 'captured') return enemy;
    return undefined;
  }

  warningAt(pore: Pore): number {
    for (const enemy of this.creatures) {
      if (enemy.phase === 'warning' && enemy.id === drillerIdOf(pore)) return enemy.warningProgress;
    }
    return 0;
  }
}
