import type { InputState } from '../../contracts/control-state';
import type { RunFlags } from '../../contracts/run-state';
import type { WorldLayers } from '../layers/world-layers';

interface AimLockParts {
  canvas: HTMLElement | undefined;
  input: InputState;
  run: RunFlags;
  layers: WorldLayers;
  replaying(): boolean;
}

/** Takes the mouse for aiming and gives it back. */
export class AimLock {
  constructor(private readonly parts: AimLockParts) {}

  /** The canvas holds the pointer. */
  get held(): boolean {
    const { canvas } = this.parts;
    return canvas !== undefined && canvas.ownerDocument.pointerLockElement === canvas;
  }

  /** Browsers give the pointer only while they still remember a press of the player. */
  get mayAsk(): boolean {
    return this.parts.canvas?.ownerDocument.defaultView?.navigator.userActivation?.isActive === true;
  }

  request(): void {
    const { canvas, input, run, layers, replaying } = this.parts;
    if (input.pointerType !== 'mouse' || run.paused || !run.started || replaying() || input.cursorMode) return;
    if (layers.spherical?.atlas.active || this.held || !canvas?.requestPointerLock) return;
    // A refusal is the browser's right: the next click asks again.
    try {
      Promise.resolve(canvas.requestPointerLock()).catch(() => {});
    } catch {}
  }

  release(): void {
    if (this.held) this.parts.canvas?.ownerDocument.exitPointerLock();
  }
}
