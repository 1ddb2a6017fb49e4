import type { Scene } from 'three';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { TankHitInput, TankHitResult } from '../../engine/contracts/tank-hit';
import type { CellWorldContext } from '../../engine/contracts/world-context';
import type { TerrainPhysics } from '../../engine/library';
import type { Point3 } from '../../math/vectors';
import type { Fragments, WorldEvent } from '../heightfield-kit';
import type { CellLayout } from './layout';
import type { CellProgress } from './progress';
import type { CellWorldView } from './view/cell-world-view';

/** What stands before the first rule of the world is built; each rule picks the few members that it uses. */
export interface CellSite {
  readonly ctx: CellWorldContext;
  readonly layout: CellLayout;
  readonly height: HeightAt;
  readonly progress: CellProgress;
  readonly scene: Scene;
  readonly physics: TerrainPhysics;
  readonly fragments: Fragments;
  readonly view: CellWorldView;
  event(event: WorldEvent): void;
  /** A short, wet flash. */
  burst(point: Point3, size: number): void;
  /** To the player, while he lives. */
  damage(amount: number, reason: string, hit?: TankHitInput): TankHitResult | undefined;
}

/** What the scenery is built from. */
export type ViewedSite = Pick<CellSite, 'ctx' | 'scene' | 'layout' | 'height'>;
