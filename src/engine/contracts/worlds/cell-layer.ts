import type { Triple } from '../../../math/vectors';
import type { HeightfieldWorld } from './heightfield-world';

export interface CellIntent {
  phase?: string;
  threatensPlayer?: boolean;
  /** s; none for a dash that is under way. */
  timeToImpact?: number | null;
}

export interface CellTarget extends CellIntent {
  id: string;
  kind: string;
  alive?: boolean;
  label?: string;
  /** What the player is told in place of the stage's own hint. */
  hint?: string;
  position: Triple;
  intent?: CellIntent;
}

/** The cell world's account of its mission; missing counts make the objective wait. */
export interface CellMissionState {
  seed?: number;
  profile?: string;
  attemptId?: string;
  /** Hit points, each with its number at the start. */
  ownDna?: number;
  ownDnaMax?: number;
  enemyDna?: number;
  enemyDnaMax?: number;
  viruses?: number;
  virusesRemaining?: number;
  membraneRemaining?: number;
  captured?: boolean;
  /** Everything is destroyed, and the player has come home. */
  completed?: boolean;
  target?: CellTarget | null;
  targets?: readonly CellTarget[];
}

/** The flat cell world, as the engine sees it. */
export interface CellLayer extends HeightfieldWorld {
  missionState(): CellMissionState;
}
