import type { Scene } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { WorldSupplies } from '../../../engine/contracts/world-supplies';
import type { Point3, PointXZ, Triple } from '../../../math/vectors';
import type { HeightGrid } from '../../underworld-terrain';

export interface Disc extends PointXZ {
  readonly radius: number;
}

export interface Pore extends PointXZ {
  readonly id: string;
}

export interface ViewedLayout {
  readonly seed: number;
  readonly own: Disc;
  readonly fold: Disc;
  readonly pores: readonly Pore[];
  readonly firing: PointXZ;
  readonly enemy: Point3;
}

/** What the scenery is built from. */
export interface ViewedSite {
  readonly scene: Scene;
  readonly grid: HeightGrid;
  readonly height: HeightAt;
  readonly layout: ViewedLayout;
  readonly quality: QualityLevel;
  readonly makeCanvas: WorldSupplies['makeCanvas'];
}

export type OwnDnaHit = {
  readonly type: 'own-dna-hit';
  readonly id: string;
  readonly source: string;
  readonly poreId: string | null;
  readonly position: Triple;
  readonly damage: number;
  /** What is left. */
  readonly hp: number;
  readonly time: number;
};

/** What the scenery shows, read at every update. */
export interface ViewedProgress {
  /** s */
  readonly clock: number;
  /** Shares of the whole, 0..1. */
  readonly ownDnaShare: number;
  readonly enemyDnaShare: number;
  readonly ownDnaLastHit: OwnDnaHit | null;
  readonly ownDnaDestroyed: boolean;
  readonly membrane: { readonly segments: readonly { readonly hp: number }[] };
  objectivesDone(): boolean;
  /** 0..1 through the warning of the driller on that pore; 0 while there is none. */
  warningAt(pore: Pore): number;
}
