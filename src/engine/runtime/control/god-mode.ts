import { repairModules } from '../../combat/damage/tank-combat';
import type { FlatGame } from '../start/flat-game';

const WHOLE_TRACK = 60;

/** Nothing harms the tank, and whatever was broken is whole again. */
export class GodMode {
  constructor(private readonly game: Pick<FlatGame, 'combat' | 'host' | 'player'>) {
    const { box } = this;
    box?.addEventListener('change', () => this.set(box.checked));
  }

  get on(): boolean {
    return this.game.host.config.godMode === true;
  }

  set(on: boolean): boolean {
    const { host, player, combat } = this.game;
    host.config.godMode = on;
    host.storage.setItem('tank_god_mode', on ? '1' : '0');
    const { box } = this;
    if (box) box.checked = on;
    if (on && player.alive) {
      repairModules(player);
      player.hp = player.hpMax;
      combat.trackDamage.health.fill(WHOLE_TRACK);
      combat.trackDamage.interrupt();
    }
    return on;
  }

  /** In the settings. */
  private get box(): HTMLInputElement | undefined {
    return this.game.host.page.element<HTMLInputElement>('god-mode');
  }
}
