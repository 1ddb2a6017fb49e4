/** The elements of the page that code may ask for, by id. `index.html` holds them all from the start. */
export interface PageElements {
  c: HTMLCanvasElement;
  cinema: HTMLElement;
  dmg: HTMLElement;
  hud: HTMLElement;
  bars: HTMLElement;
  hpbar: HTMLElement;
  rlbar: HTMLElement;
  hebar: HTMLElement;
  tally: HTMLElement;
  score: HTMLElement;
  'wave-label': HTMLElement;
  wave: HTMLElement;
  'foes-row': HTMLElement;
  foes: HTMLElement;
  'hud-corner': HTMLElement;
  pause: HTMLButtonElement;
  'follow-shell': HTMLButtonElement;
  chart: HTMLElement;
  mini: HTMLCanvasElement;
  'climate-label': HTMLElement;
  'contract-toggle': HTMLButtonElement;
  'event-toggle': HTMLButtonElement;
  'event-actions': HTMLElement;
  'contract-panel': HTMLElement;
  'contract-close': HTMLButtonElement;
  'contract-count': HTMLElement;
  'contract-select': HTMLSelectElement;
  'contract-hint': HTMLElement;
  'contract-next': HTMLButtonElement;
  orders: HTMLElement;
  'operation-panel': HTMLElement;
  'operation-title': HTMLElement;
  'operation-clock': HTMLOutputElement;
  'operation-hint': HTMLElement;
  'task-panel': HTMLElement;
  'task-title': HTMLElement;
  'task-progress': HTMLOutputElement;
  'task-hint': HTMLElement;
  'arcade-panel': HTMLElement;
  'event-direction': HTMLElement;
  'event-title': HTMLElement;
  'event-hint': HTMLElement;
  'boss-bars': HTMLElement;
  'boss-hp': HTMLElement;
  'launcher-hp': HTMLElement;
  'arcade-reward': HTMLElement;
  big: HTMLElement;
  warn: HTMLElement;
  cross: HTMLElement;
  dot: HTMLElement;
  bl: HTMLElement;
  'trajectory-label': HTMLElement;
  pw: HTMLElement;
  pwbar: HTMLElement;
  'desktop-power': HTMLElement;
  'power-down': HTMLButtonElement;
  'power-up': HTMLButtonElement;
  ang: HTMLElement;
  rng: HTMLElement;
  fps: HTMLElement;
  'hud-left-tools': HTMLElement;
  'combat-tools': HTMLElement;
  'ammo-cycle': HTMLButtonElement;
  'skin-cycle': HTMLButtonElement;
  'round-skin-cycle': HTMLButtonElement;
  'desktop-switch-hint': HTMLElement;
  winch: HTMLButtonElement;
  'crawl-toggle': HTMLButtonElement;
  'soil-status': HTMLElement;
  'track-tools': HTMLElement;
  'track-status': HTMLElement;
  'track-repair': HTMLButtonElement;
  'replay-open': HTMLButtonElement;
  feed: HTMLElement;
  'touch-controls': HTMLElement;
  joystick: HTMLElement;
  stick: HTMLElement;
  'touch-zoom': HTMLButtonElement;
  'touch-laser': HTMLButtonElement;
  'laser-status': HTMLElement;
  'touch-heavy': HTMLButtonElement;
  'heavy-status': HTMLElement;
  'touch-fire': HTMLButtonElement;
  'fire-status': HTMLElement;
  'touch-camera': HTMLButtonElement;
  'touch-brake': HTMLButtonElement;
  'touch-crawl': HTMLButtonElement;
  'touch-power-down': HTMLButtonElement;
  'touch-power': HTMLInputElement;
  'touch-power-up': HTMLButtonElement;
  'touch-power-value': HTMLOutputElement;
  'aim-tip': HTMLElement;
  'shell-camera-hint': HTMLElement;
  recover: HTMLButtonElement;
  'rotate-hint': HTMLElement;
  ov: HTMLElement;
  install: HTMLButtonElement;
  'build-mark': HTMLElement;
  'first-minute-brief': HTMLElement;
  ovmsg: HTMLElement;
  'operation-choice': HTMLLabelElement;
  'operation-select': HTMLSelectElement;
  'mode-description': HTMLElement;
  'map-seed': HTMLInputElement;
  'new-map': HTMLButtonElement;
  'apply-map': HTMLButtonElement;
  'copy-map': HTMLButtonElement;
  'world-arcade-globe': HTMLButtonElement;
  record: HTMLElement;
  startBtn: HTMLButtonElement;
  'route-entry': HTMLButtonElement;
  'operation-result-actions': HTMLElement;
  'replay-result': HTMLButtonElement;
  'operation-next': HTMLButtonElement;
  'garage-open': HTMLButtonElement;
  'settings-open': HTMLButtonElement;
  'help-open': HTMLButtonElement;
  'runs-open': HTMLButtonElement;
  'loadout-note': HTMLElement;
  status: HTMLElement;
  'offline-update': HTMLButtonElement;
  'privacy-open': HTMLButtonElement;
  fullscreen: HTMLButtonElement;
  'world-loading': HTMLElement;
  'world-loading-title': HTMLElement;
  'world-loading-hint': HTMLElement;
  'replay-panel': HTMLElement;
  'replay-title': HTMLElement;
  'replay-exit': HTMLButtonElement;
  'replay-seek': HTMLInputElement;
  'replay-restart': HTMLButtonElement;
  'garage-dialog': HTMLDialogElement;
  'garage-models': HTMLElement;
  'preview-tank': HTMLButtonElement;
  'preview-round': HTMLButtonElement;
  'garage-preview': HTMLCanvasElement;
  'garage-spec': HTMLElement;
  'garage-skins': HTMLElement;
  'garage-habit': HTMLElement;
  'garage-ammo': HTMLSelectElement;
  'round-skins': HTMLElement;
  'round-preview-ammo': HTMLSelectElement;
  'round-note': HTMLElement;
  'garage-world': HTMLSelectElement;
  'garage-apply': HTMLButtonElement;
  'settings-dialog': HTMLDialogElement;
  quality: HTMLSelectElement;
  'graphics-quality': HTMLElement;
  'god-mode': HTMLInputElement;
  sens: HTMLInputElement;
  vol: HTMLInputElement;
  vibration: HTMLInputElement;
  'pc-link': HTMLAnchorElement;
  'diagnostics-open': HTMLButtonElement;
  'help-dialog': HTMLDialogElement;
  'runs-dialog': HTMLDialogElement;
  'run-list': HTMLElement;
  'privacy-dialog': HTMLDialogElement;
  'diagnostics-dialog': HTMLDialogElement;
  'diagnostics-text': HTMLTextAreaElement;
  'install-dialog': HTMLDialogElement;
  'install-title': HTMLElement;
  'device-notice': HTMLElement;
  'device-dismiss': HTMLButtonElement;
  'device-classic': HTMLButtonElement;
  toast: HTMLElement;
  error: HTMLElement;
  'error-message': HTMLElement;
  reload: HTMLButtonElement;
}

export type PageElementId = keyof PageElements;

/** A panel's id, and those of its parts, which begin with it. */
export type PanelIds<Panel extends string, Part extends string> = Panel | `${Panel}-${Part}`;

export type GuideMarkerId = 'route-marker' | 'world-mission-marker';

/** What the engine adds to the page while it runs. Each further world names its own. */
export type AddedElementId =
  | PanelIds<'hit-report', 'title' | 'detail'>
  | 'enemy-comic-banter'
  | `enemy-comic-bubble-${number}`
  | `feed-line-${number}`
  | `contract-${number}`
  | 'cell-portal'
  | `underworld-${'status' | 'title' | 'detail' | 'action'}`
  | `airlift-${'controls' | 'heading' | 'hint'}`
  | PanelIds<'first-dispatch', 'title' | 'line' | 'time' | 'ways'>
  | PanelIds<'first-target', 'symbol' | 'caption'>
  | `first-way-${'fuel' | 'generator' | 'support'}`
  | PanelIds<'route-card', 'step' | 'title' | 'hint' | 'bar'>
  | PanelIds<GuideMarkerId, 'symbol' | 'label' | 'distance'>
  | PanelIds<'world-mission', 'world' | 'step' | 'title' | 'hint' | 'target' | 'meter' | 'vitals' | 'own-dna-loss'>
  | PanelIds<`world-mission-${'own' | 'enemy'}-dna`, 'bar' | 'value'>;

export type PageId = PageElementId | AddedElementId;
