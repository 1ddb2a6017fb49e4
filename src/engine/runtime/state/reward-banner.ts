import type { EngineHost } from '../../contracts/engine-host';
import { restartAnimation } from '../../page/restart-animation';

const BANNER = 'arcade-reward';
const SHOWN_MS = 2500;

/** Celebrates what a set piece has earned the player. */
export class RewardBanner {
  private callOff: (() => void) | undefined;

  constructor(private readonly host: Pick<EngineHost, 'page' | 'after'>) {}

  /** A chain of several mischiefs is worth a growing factor. */
  show(name: string, points: number, chain = 1): void {
    const { page, after } = this.host;
    const banner = page.element(BANNER);
    const title = banner?.querySelector('strong');
    const detail = banner?.querySelector('span');
    const factor = chain > 1 ? ` · ШАЛОСТЬ ×${(1 + (chain - 1) * 0.25).toFixed(2)}` : '';
    if (title) title.textContent = name;
    if (detail) detail.textContent = `+${points}${factor}`;
    restartAnimation(page, BANNER, 'show');
    this.callOff?.();
    this.callOff = after(SHOWN_MS, () => page.className(BANNER, 'show', false));
  }
}
