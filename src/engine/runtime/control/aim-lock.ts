import type { FlatGame } from '../start/flat-game';

/** Takes the mouse for aiming and gives it back. */
export class AimLock {
  constructor(private readonly game: Pick<FlatGame, 'host' | 'input' | 'layers' | 'replays' | 'run'>) {}

  /** The canvas holds the pointer. */
  get held(): boolean {
    const { canvas } = this.game.host;
    return canvas !== undefined && canvas.ownerDocument.pointerLockElement === canvas;
  }

  /** Browsers give the pointer only while they still remember a press of the player. */
  get mayAsk(): boolean {
    return this.game.host.canvas?.ownerDocument.defaultView?.navigator.userActivation?.isActive === true;
  }

  request(): void {
    const { host, input, run, layers, replays } = this.game;
    const { canvas } = host;
    if (input.pointerType !== 'mouse' || run.paused || !run.started || replays.active || input.cursorMode) return;
    if (layers.spherical?.atlas.active || this.held || !canvas?.requestPointerLock) return;
    // A refusal is the browser's right: the next click asks again.
    try {
      Promise.resolve(canvas.requestPointerLock()).catch(() => {});
    } catch {}
  }

  release(): void {
    if (this.held) this.game.host.canvas?.ownerDocument.exitPointerLock();
  }
}
