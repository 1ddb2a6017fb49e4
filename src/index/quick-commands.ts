import { RoundSkinTable } from '../catalogues/round-skins';
import { SkinTable } from '../catalogues/skins';
import type { CrawlState, GameState, KorvantGame } from '../engine/contracts/korvant-game';
import { pageElement, setText } from './page-element';

/** Names on the buttons that change ammunition, tank paint and round paint during a run. */
export function updateQuickCommands(state: GameState, touchMode: boolean): void {
  const { ammo, loadout } = state;
  const commands = [
    { id: 'ammo-cycle', label: 'СНАРЯД', short: 'СНАРЯД', key: 'B', value: ammo.short },
    { id: 'skin-cycle', label: 'ОКРАС ТАНКА', short: 'ТАНК', key: 'G', value: SkinTable[loadout.skin].name },
    {
      id: 'round-skin-cycle',
      label: 'РИСУНОК СНАРЯДА',
      short: 'МОРДА',
      key: 'N',
      value: RoundSkinTable[loadout.roundSkin].name,
    },
  ] as const;
  for (const { id, label, short, key, value } of commands) {
    const button = pageElement(id);
    const shown = touchMode ? button : button.querySelector<HTMLElement>('.quick-value');
    if (shown) {
      setText(shown, touchMode ? `${short} · ${value} ↻` : `${value} ↻`);
      continue;
    }
    const command = document.createElement('span');
    command.className = 'quick-command';
    const keyboardKey = document.createElement('kbd');
    keyboardKey.textContent = key;
    command.append(`${label} `, keyboardKey);
    const current = document.createElement('span');
    current.className = 'quick-value';
    current.textContent = `${value} ↻`;
    button.replaceChildren(command, current);
  }
  const trajectory = pageElement('trajectory-label');
  setText(trajectory, `ПУНКТИР: ${touchMode ? 'ОГОНЬ' : 'ЛКМ'} · ${ammo.short}`);
  trajectory.title = 'Путь выбранного снаряда до первого попадания';
}

export function bindCrawlButtons(game: KorvantGame): void {
  for (const id of ['crawl-toggle', 'touch-crawl'] as const) {
    pageElement(id).addEventListener('click', () => {
      if (game.state().paused) return;
      game.crawl(!game.crawl());
      updateCrawlButtons(game.state().crawl);
    });
  }
}

type CrawlReading = Pick<CrawlState, 'requested' | 'cooldown' | 'remaining'>;

export function crawlTexts({ requested, cooldown, remaining }: CrawlReading): {
  state: 'active' | 'cooldown' | 'ready';
  /** Absent when ready: then each button says it under its own name. */
  label?: string;
  spoken: string;
} {
  if (requested) {
    const left = remaining.toFixed(1);
    return {
      state: 'active',
      label: `ПОНИЖЕННАЯ · ${left} с`,
      spoken: `Пониженная передача включена. Осталось ${left} секунд.`,
    };
  }
  if (cooldown > 0) {
    const left = Math.ceil(cooldown);
    return {
      state: 'cooldown',
      label: `ВОССТАНОВЛЕНИЕ · ${left} с`,
      spoken: `Пониженная передача восстанавливается. Готова через ${left} секунд.`,
    };
  }
  return {
    state: 'ready',
    spoken: 'Пониженная передача готова: аварийное вытаскивание на 5 секунд.',
  };
}

/** The low gear's button on the HUD and the one among the touch controls. */
export function updateCrawlButtons(crawl: CrawlReading): void {
  const { state, label, spoken } = crawlTexts(crawl);
  const buttons = [
    ['crawl-toggle', 'ПОНИЖЕННАЯ · Q'],
    ['touch-crawl', 'ПОНИЖЕННАЯ'],
  ] as const;
  for (const [id, name] of buttons) {
    const button = pageElement(id);
    setText(button, label ?? `${name} · ГОТОВА`);
    button.disabled = state === 'cooldown';
    button.dataset.state = state;
    button.setAttribute('aria-pressed', String(crawl.requested));
    button.setAttribute('aria-label', spoken);
  }
}

export function updateLaserButton({ laser }: GameState): void {
  if (!laser) return;
  const { phase, chargeProgress, cooldown, held } = laser;
  setText(
    pageElement('laser-status'),
    phase === 'charging' ? `${Math.ceil(chargeProgress * 100)}%` : cooldown > 0 ? `${cooldown.toFixed(1)} с` : 'ЗАЖМИ',
  );
  const button = pageElement('touch-laser');
  button.classList.toggle('cooldown', cooldown > 0);
  button.setAttribute('aria-pressed', String(held));
  button.dataset.phase = phase;
  button.style.setProperty('--laser-charge', `${Math.round(chargeProgress * 100)}%`);
}
