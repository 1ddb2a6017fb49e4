import type { MapId, PlayMode } from '../../../catalogues/ids';
import type { SpawnProtection } from '../../combat/tank/spawn-protection';
import type { EngineHost } from '../../contracts/engine-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Feed, RunFlags, RunScore } from '../../contracts/run-state';
import type { ArcadeCounters } from '../../contracts/set-pieces';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { FurtherWorld } from '../../contracts/worlds/further-world';
import type { OperationRunner } from '../../operations/operation-runner';
import { showMenu } from '../../page/menu-view';
import { endScreen, type FinishedRun, recordRun } from './run-records';

/** Game time between the tank's death and the end of the run, s. */
const DEATH_SECONDS = 2.6;
/** Nobody attacks in the first seconds of a run. */
const FIRST_PROTECTION = 6;

export interface RunContext {
  readonly mode: PlayMode;
  /** The map as selected in the menu: the globe's, too. */
  readonly map: MapId;
  seed(): number;
  readonly host: Pick<EngineHost, 'page' | 'storage' | 'now' | 'clock' | 'send' | 'reload'>;
  readonly player: PlayerRecord;
  readonly score: RunScore;
  readonly feed: Feed;
  readonly protection: SpawnProtection;
  readonly sound: { resume(volume: number): void; suspend(): void; engineOff(): void };
  /** 0..1 */
  volume(): number;
  resetInput(): void;
  /** Takes the pointer where the mouse aims; the answer to a refusal is the control's. */
  lockPointer(): void;
  unlockPointer(): void;
  /** A replay plays, in whichever world. */
  replayActive(): boolean;
  /** The flat map's recorder. */
  readonly replay: { seal(): boolean };
  /** There is something to replay where the player is now. */
  hasReplay(): boolean;

  readonly surfacePhysics: TankPhysics;
  /** The active further world. */
  currentWorld(): FurtherWorld | undefined;
  /** Still on the flat map of a run that is played on the globe: goes there. */
  enterGlobe(): void;
  isOnSurface(): boolean;
  /** Starts the operation, or tries again to reach the world it is played in. */
  beginOperation(): void;
  operation(): OperationRunner | undefined;

  /** What the flat map sees of the tank's death. */
  blowUpTank(): void;
  wave(): number;
  arcade(): ArcadeCounters | undefined;
  tasksDone(): number;
  tracksDamaged(): boolean;
}

/** One page load is one run: it starts once, may pause, and ends once. Only a reload begins another. */
export class RunLifecycle implements RunFlags {
  started = false;
  paused = true;
  ended = false;
  private pendingDeath?: { remaining: number; reason: string };
  private pausedBeforeReplay = false;

  constructor(private readonly ctx: RunContext) {}

  /** The tank is lost and the run about to end. */
  get dying(): boolean {
    return this.pendingDeath !== undefined;
  }

  private get isOver(): boolean {
    return this.ended || (!this.ctx.player.alive && !this.dying);
  }

  pause(): void {
    const { ctx } = this;
    if (!this.started || this.ended || ctx.replayActive()) return;
    const { page, send } = ctx.host;
    this.paused = true;
    ctx.resetInput();
    page.show('cell-portal', false);
    ctx.unlockPointer();
    ctx.sound.suspend();
    showMenu(page, true);
    page.text('ovmsg', 'ПАУЗА');
    page.text('startBtn', 'ПРОДОЛЖИТЬ');
    send('korvant:pause');
  }

  resume(): void {
    if (this.isOver) return;
    const { ctx } = this;
    const isFirstStart = !this.started;
    ctx.sound.resume(ctx.volume());
    showMenu(ctx.host.page, false);
    this.started = true;
    this.paused = false;
    if (ctx.map === 'arcade-globe' && ctx.isOnSurface()) ctx.enterGlobe();
    else ctx.beginOperation();
    if (isFirstStart) {
      ctx.protection.arm(FIRST_PROTECTION);
      ctx.score.stats.started = ctx.host.now();
    }
    ctx.lockPointer();
    ctx.host.send('korvant:resume');
  }

  startButtonAction(): void {
    if (this.isOver) this.ctx.host.reload();
    else this.resume();
  }

  /** Called by the player's damage when no hull is left; the reason is the source of the damage. */
  destroyPlayerTank(reason = ''): void {
    const { ctx } = this;
    this.pendingDeath = { remaining: DEATH_SECONDS, reason };
    ctx.resetInput();
    const world = ctx.currentWorld();
    const physics = world?.physics ?? ctx.surfacePhysics;
    physics.setCrawl(false);
    physics.drive(0, 0, true);
    ctx.operation()?.resolve(false, `ТАНК НЕ ВЫДЕРЖАЛ: ${reason}`);
    ctx.feed.showBigText('ТАНК УНИЧТОЖЕН', 99);
    if (world) world.destroyPlayer();
    else ctx.blowUpTank();
    ctx.unlockPointer();
  }

  /** After every fixed step of any world. */
  stepDeath(dt: number): void {
    if (!this.pendingDeath) return;
    this.pendingDeath.remaining -= dt;
    if (this.pendingDeath.remaining > 0) return;
    const { reason } = this.pendingDeath;
    this.pendingDeath = undefined;
    this.finishRun(false, reason);
  }

  /** A victory that comes while the tank's death is pending comes too late. */
  finishRun(victory: boolean, reason = ''): void {
    if (this.ended || (this.dying && victory)) return;
    const { ctx } = this;
    const { page, storage, send } = ctx.host;
    this.ended = true;
    this.paused = true;
    ctx.resetInput();
    ctx.sound.engineOff();
    const run = this.summary(victory, reason);
    const best = recordRun(storage, run);
    ctx.unlockPointer();
    ctx.replay.seal();
    showMenu(page, true);
    const { lines, button } = endScreen(run, {
      best,
      elapsed: Math.round((ctx.host.now() - ctx.score.stats.started) / 1000),
      tasksDone: ctx.tasksDone(),
      tracksDamaged: ctx.tracksDamaged(),
    });
    page.text('ovmsg', lines.join('\n'));
    page.text('startBtn', button);
    const isOperation = ctx.mode === 'operations';
    page.show('operation-result-actions', isOperation || ctx.hasReplay());
    page.show('operation-next', isOperation);
    // A run that was over at once, or played in a world without a recorder, has left nothing to show.
    page.show('replay-result', ctx.hasReplay());
    page.text('replay-result', ctx.player.alive ? 'ПОВТОР КАТАСТРОФЫ ↺' : 'ПОВТОР ГИБЕЛИ ТАНКА ↺');
    send('korvant:end', { victory, score: Math.round(run.score) });
  }

  /** The player goes to another page: nothing is left to show the end to, but the run counts as it stands. */
  leave(): void {
    if (this.ended) return;
    this.ended = true;
    this.paused = true;
    recordRun(this.ctx.host.storage, this.summary(false, this.pendingDeath?.reason ?? ''));
  }

  /** A replay stops the run and gives it back as it was. */
  holdForReplay(on: boolean): void {
    if (on) {
      this.pausedBeforeReplay = this.paused;
      this.ctx.sound.engineOff();
    }
    this.paused = on || this.pausedBeforeReplay;
  }

  private summary(victory: boolean, reason: string): FinishedRun {
    const { ctx } = this;
    const runner = ctx.operation();
    return {
      date: ctx.host.clock(),
      seed: ctx.seed(),
      mode: ctx.mode,
      map: ctx.map,
      victory,
      reason,
      score: ctx.score.score,
      stats: ctx.score.stats,
      wave: ctx.wave(),
      arcade: ctx.arcade(),
      operation: runner && {
        id: runner.item.id,
        time: runner.time,
        isWorldMission: runner.item.worldMission === true,
      },
    };
  }
}
