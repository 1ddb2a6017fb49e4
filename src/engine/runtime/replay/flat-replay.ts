import { Vector3 } from 'three';
import type { PageHost } from '../../contracts/page-host';
import { closeReplayPanel, openReplayPanel } from '../../page/replay-page';
import type { ReplayRecorder } from '../../rendering/replay/replay-recorder';
import type { WorldLayers } from '../layers/world-layers';
import type { RunLifecycle } from '../run/run-lifecycle';
import { buildReplayScene, type ReplaySceneContext } from './replay-scene';

interface FlatReplayContext {
  readonly page: PageHost;
  readonly recorder: ReplayRecorder;
  readonly run: Pick<RunLifecycle, 'paused' | 'ended' | 'holdForReplay'>;
  readonly layers: WorldLayers;
  readonly scene: ReplaySceneContext;
  resetInput(): void;
  lockPointer(): void;
  unlockPointer(): void;
}

/** Opens and closes replays. A world with a replay of its own shows that one. */
export class FlatReplay {
  constructor(private readonly ctx: FlatReplayContext) {
    const { page } = ctx;
    const slider = page.element<HTMLInputElement>('replay-seek');
    slider?.addEventListener('input', () => this.seek(Number(slider.value) / 100));
    page.onPress('replay-restart', () => this.seek(0));
    page.onPress('replay-exit', () => this.close());
  }

  /** A replay plays, in whichever world. */
  get active(): boolean {
    return this.ctx.recorder.active || this.ctx.layers.at('globe')?.replay.active === true;
  }

  open(): boolean {
    const { page, recorder, run, layers, scene, resetInput, unlockPointer } = this.ctx;
    const world = layers.at('globe');
    if (world) return world.openReplay();
    if (recorder.active) return false;
    if (!recorder.start(() => buildReplayScene(scene, recorder.clip?.focus ?? new Vector3()))) return false;
    run.holdForReplay(true);
    resetInput();
    openReplayPanel(page, 'ДАЧНАЯ ХРОНИКА', recorder.clip?.death === true);
    unlockPointer();
    return true;
  }

  close(): void {
    const { page, recorder, run, layers, lockPointer } = this.ctx;
    const world = layers.at('globe');
    if (world) {
      world.closeReplay();
      return;
    }
    if (!recorder.active) return;
    recorder.stop();
    run.holdForReplay(false);
    closeReplayPanel(page, run.paused || run.ended);
    if (!run.paused) lockPointer();
  }

  /** 0..1 of the clip. */
  seek(fraction: number): void {
    const world = this.ctx.layers.at('globe');
    if (world) world.seekReplay(fraction);
    else this.ctx.recorder.seek(fraction);
  }
}
