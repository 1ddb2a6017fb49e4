import type { Vector3 } from 'three';
import type { SoilState } from '../korvant-game';
import type { PlayerCombatContext } from '../player-combat';
import type { StageTimer } from '../stage-timer';
import type { LaserControl, ShotView, SubWorld } from '../sub-world';
import type { TankHitResult } from '../tank-hit';
import type { TankPhysics } from '../tank-physics';

/** A camera that stands still, in place of the world's own. */
export interface FixedCamera {
  position: Vector3;
  target: Vector3;
}

/** What the engine asks of every further world. */
export interface FurtherWorld extends SubWorld {
  readonly ctx: PlayerCombatContext;
  readonly physics: TankPhysics;
  readonly laser: LaserControl;
  readonly shotCamera: ShotView;
  /** What the tank stands on. */
  readonly soil: Readonly<SoilState>;
  /** The named stages of its step, for whoever looks for a hitch. */
  readonly stages: { timer?: StageTimer };
  readonly combatFx: { state(): unknown };
  inspection: FixedCamera | null;

  fire(heavy: boolean): unknown;
  destroyPlayer(): void;
  recover(): boolean;
  /** Key C. */
  cycleCamera(): void;
  combatHitFeedback(hit: TankHitResult): void;
  /** Draws the whole minimap, `size` pixels wide. */
  drawMini(context: CanvasRenderingContext2D, size: number): void;
  /** Living enemies and loose pieces, for the game's state. */
  counts(): { enemies: number; debris: number };
  /** Plain data for inspection: the whole world, and how the tank stands on its ground. */
  state(): object;
  support(): unknown;
}
