import { clamp } from '../../../math/scalars';
import { storedNumber } from '../../../store/safe-storage';
import type { EngineHost } from '../../contracts/engine-host';
import type { PageId } from '../../contracts/page-elements';

/** Per cent. */
const SENSITIVITIES = [40, 180] as const;
const VOLUMES = [0, 100] as const;

/** The player's settings of hand and ear; the page's sliders show them and change them. */
export class Settings {
  /** Aim sensitivity in per cent. */
  sens: number;
  /** Loudness in per cent. */
  vol: number;

  constructor(
    private readonly host: Pick<EngineHost, 'storage' | 'page'>,
    /** Told the loudness as a share 0..1 whenever it changes. */
    private readonly volumeChanged: (share: number) => void,
  ) {
    this.sens = clamp(storedNumber(host.storage.getItem('tank_sens'), 100), ...SENSITIVITIES);
    this.vol = clamp(storedNumber(host.storage.getItem('tank_vol'), 55), ...VOLUMES);
    this.bindSlider('sens', this.sens, (value) => this.setSensitivity(value));
    this.bindSlider('vol', this.vol, (value) => this.setVolume(value));
  }

  setSensitivity(value: number): void {
    if (!Number.isFinite(value)) return;
    this.sens = clamp(value, ...SENSITIVITIES);
    this.host.storage.setItem('tank_sens', this.sens);
  }

  setVolume(value: number): void {
    if (!Number.isFinite(value)) return;
    this.vol = clamp(value, ...VOLUMES);
    this.host.storage.setItem('tank_vol', this.vol);
    this.volumeChanged(this.vol / 100);
  }

  private bindSlider(id: PageId, value: number, change: (value: number) => void): void {
    const slider = this.host.page.element<HTMLInputElement>(id);
    if (!slider) return;
    slider.value = String(value);
    slider.addEventListener('input', () => change(Number(slider.value)));
  }
}
