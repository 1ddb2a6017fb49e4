import { QualityPresets } from '../../../catalogues/quality-levels';
import type { SceneRenderer } from '../../contracts/engine-host';
import type { PageHost } from '../../contracts/page-host';
import type { QualitySetting } from './quality-setting';

interface FrameReadoutParts {
  page: PageHost;
  renderer: Pick<SceneRenderer, 'info'>;
  quality: QualitySetting;
  /** Pieces of debris on the flat map. */
  fragments(): number;
}

const INTERVAL = 0.5; // s

/** The small line about speed in the corner of the screen. */
export class FrameReadout {
  private seconds = 0;
  private frames = 0;

  constructor(private readonly parts: FrameReadoutParts) {}

  count(frameTime: number): void {
    this.seconds += Math.min(frameTime, 1);
    this.frames++;
    if (this.seconds <= INTERVAL) return;
    const { page, renderer, quality, fragments } = this.parts;
    const fps = Math.round(this.frames / this.seconds);
    const { name } = QualityPresets[quality.level];
    page.text('fps', `${fps} FPS · ${renderer.info.render.calls} ВЫЗОВОВ · ${name} · ${fragments()} ОБЛОМКОВ`);
    this.seconds = this.frames = 0;
  }
}
