import type { FlatGame } from './flat-game';

/** Whoever turns away from the page, or loses its frame, finds the game paused. */
export function bindPageHandlers({ host, run }: FlatGame): void {
  host.page.onPress('startBtn', () => run.startButtonAction());
  host.events.addEventListener('blur', () => run.pause());
  host.events.addEventListener('visibilitychange', () => {
    if (!host.visible()) run.pause();
  });
  host.canvas?.addEventListener('webglcontextlost', (event) => {
    event.preventDefault();
    run.pause();
    host.send('korvant:error', 'Графический контекст потерян. Перезапусти корвант.');
  });
}
