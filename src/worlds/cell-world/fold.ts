import type { TankDriver } from '../../engine/library';
import { flatLength } from '../../math/scalars';
import { toTriple } from '../../math/vectors';
import type { CellSite } from './site';

/** The tank starts facing the foreign cell. */
export const START_YAW = Math.PI;
/** m beyond the fold's ring, from where on the tank has been away. */
const AWAY = 5;
/** m/s: slower than this, the tank stands. */
const STANDING = 1.8;
/** s */
const HOLD_TIME = 1.2;
const SHORTEST_VISIT = 2;
/** m: farther out or lower, the tank has left the membrane. */
const BOUNDS = { half: 118, lowest: -20 };

interface FoldParts extends Pick<CellSite, 'ctx' | 'layout' | 'progress' | 'event'> {
  driver: TankDriver;
  tankCamera: { ready: boolean };
}

/** Where the tank starts, is put back, completes the mission and leaves. */
export class Fold {
  /** Seconds that the tank has stood in it with everything done. */
  foldHold = 0;
  leftFold = false;
  private entryClock = 0;
  /** E has been let go since the entry: it may still be held from the portal. */
  private exitArmed = false;

  constructor(private readonly parts: FoldParts) {}

  /** After a win, and after a loss that the player has survived. */
  get offersExit(): boolean {
    return this.parts.progress.completed || this.isLost;
  }

  noteEntry(): void {
    this.entryClock = this.parts.progress.clock;
    this.exitArmed = false;
  }

  update(dt: number): void {
    const { ctx, layout, progress, event } = this.parts;
    if (this.distance > layout.fold.radius + AWAY) this.leftFold = true;
    const isHome = this.leftFold && this.isParked && ctx.player.alive && progress.ownDna > 0;
    this.foldHold = isHome && progress.objectivesDone() ? this.foldHold + dt : 0;
    if (progress.completed || this.foldHold < HOLD_TIME) return;
    progress.completed = true;
    event({ type: 'completed', position: toTriple(ctx.player.pos) });
    ctx.message('СВОЯ ДНК СОХРАНЕНА. ЧУЖАЯ РАЗРУШЕНА. СКЛАДКА ОТКРЫТА.');
  }

  /** True when the key has led out of the world. */
  readExitKey(): boolean {
    if (this.parts.ctx.keys().KeyE) return this.exitArmed && this.extract();
    this.exitArmed = true;
    return false;
  }

  /** A tank whose DNA is lost can't drive any more, so it leaves from wherever it stands. */
  extract(): boolean {
    const { ctx, progress } = this.parts;
    const mayLeave = this.isLost || (progress.completed && this.isParked);
    if (!mayLeave || progress.clock - this.entryClock < SHORTEST_VISIT) return false;
    ctx.resetControls();
    return ctx.exit();
  }

  keepOnMembrane(): void {
    const { x, y, z } = this.parts.ctx.player.pos;
    const hasLeft = Math.abs(x) > BOUNDS.half || Math.abs(z) > BOUNDS.half || y < BOUNDS.lowest;
    // Nothing is to be seen of that edge.
    if (hasLeft && this.recover()) this.parts.ctx.message('ЗА КРАЙ МЕМБРАНЫ ПУТИ НЕТ');
  }

  /** It is no way home: the tank has to leave the fold again before it can complete. */
  recover(): boolean {
    const { ctx, layout, progress, driver, tankCamera, event } = this.parts;
    if (!ctx.player.alive || progress.ownDna <= 0) return false;
    driver.setDown(layout.fold, START_YAW);
    this.leftFold = false;
    this.foldHold = 0;
    tankCamera.ready = false;
    event({ type: 'recover', position: toTriple(ctx.player.pos) });
    return true;
  }

  private get distance(): number {
    const { ctx, layout } = this.parts;
    return flatLength(ctx.player.pos.x - layout.fold.x, ctx.player.pos.z - layout.fold.z);
  }

  private get isParked(): boolean {
    const { ctx, layout, progress } = this.parts;
    return !progress.captured && this.distance < layout.fold.radius && Math.abs(ctx.player.sp) < STANDING;
  }

  private get isLost(): boolean {
    return this.parts.progress.ownDna <= 0 && this.parts.ctx.player.alive;
  }
}
