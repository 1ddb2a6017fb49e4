import type { EngineHost } from '../../contracts/engine-host';

interface PageHandlerParts {
  host: Pick<EngineHost, 'events' | 'canvas' | 'page' | 'send' | 'visible'>;
  run: { pause(): void; startButtonAction(): void };
}

/** Whoever turns away from the page, or loses its frame, finds the game paused. */
export function bindPageHandlers({ host, run }: PageHandlerParts): void {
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
