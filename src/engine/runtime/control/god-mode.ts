import { repairModules } from '../../combat/damage/tank-combat';
import type { EngineHost } from '../../contracts/engine-host';
import type { PlayerRecord } from '../../contracts/player-record';

interface GodModeParts {
  host: Pick<EngineHost, 'config' | 'storage' | 'page'>;
  player: PlayerRecord;
  tracks: { health: number[]; interrupt(): void };
}

const WHOLE_TRACK = 60;

/** Nothing harms the tank, and whatever was broken is whole again. */
export class GodMode {
  constructor(private readonly parts: GodModeParts) {
    const { box } = this;
    box?.addEventListener('change', () => this.set(box.checked));
  }

  get on(): boolean {
    return this.parts.host.config.godMode === true;
  }

  set(on: boolean): boolean {
    const { host, player, tracks } = this.parts;
    host.config.godMode = on;
    host.storage.setItem('tank_god_mode', on ? '1' : '0');
    const { box } = this;
    if (box) box.checked = on;
    if (on && player.alive) {
      repairModules(player);
      player.hp = player.hpMax;
      tracks.health.fill(WHOLE_TRACK);
      tracks.interrupt();
    }
    return on;
  }
  /** In the settings. */
  private get box(): HTMLInputElement | undefined {
    return this.parts.host.page.element<HTMLInputElement>('god-mode');
  }
}
