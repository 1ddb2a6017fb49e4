import type { KorvantGame } from '../../contracts/korvant-game';
import type { AimLock } from './aim-lock';
import type { ControlParts } from './control-parts';

interface KeyboardMouseParts extends ControlParts {
  game: KorvantGame;
  lock: AimLock;
}

const POWER_KEY = 0.05;
const POWER_WHEEL = 0.025;

/** Turns keys, mouse and wheel into what the page's own buttons ask of the game as well. */
export class KeyboardMouse {
  constructor(private readonly parts: KeyboardMouseParts) {
    const { events, canvas } = parts.host;
    this.on(events, 'keydown', this.keyDown);
    this.on(events, 'keyup', this.keyUp);
    this.on(events, 'contextmenu', (event) => event.preventDefault());
    this.on(events, 'pointerdown', this.pointerDown, { capture: true });
    this.on(events, 'mouseup', () => {
      parts.input.atlasDragging = false;
    });
    this.on(events, 'mousemove', this.mouseMove);
    this.on(events, 'wheel', this.wheel, { passive: false });
    if (!canvas) return;
    this.on(canvas, 'mousedown', this.mouseDown);
    canvas.ownerDocument.addEventListener('pointerlockchange', this.lockChanged);
  }

  private on<K extends keyof WindowEventMap>(
    target: EventTarget,
    type: K,
    listener: (event: WindowEventMap[K]) => void,
    options?: AddEventListenerOptions,
  ): void {
    target.addEventListener(type, listener as (event: Event) => void, options);
  }

  private readonly keyDown = (event: KeyboardEvent): void => {
    const { game, run, input, host, replaying } = this.parts;
    const { code } = event;
    if (replaying()) {
      if (code !== 'Escape') return;
      event.preventDefault();
      game.closeReplay();
      return;
    }
    if (host.page.dialogOpen() || isField(event.target)) return;
    if (code === 'Escape' || code === 'KeyP') {
      event.preventDefault();
      if (!run.started || run.ended) return;
      if (run.paused) game.resume();
      else game.pause();
      return;
    }
    // After the run's end the atlas can still be left.
    if (run.ended && code === 'KeyM') this.parts.layers.spherical?.atlasAction('exit');
    if (run.paused) return;
    // A held E would lead through one portal after another.
    if (!(event.repeat && code === 'KeyE')) input.keys[code] = true;
    this.act(event);
  };

  private act(event: KeyboardEvent): void {
    const { game, input, layers, lock, player, slots, sound } = this.parts;
    const { code, repeat } = event;
    const world = layers.spherical;
    switch (code) {
      case 'AltLeft':
      case 'AltRight':
        event.preventDefault();
        input.cursorMode = true;
        lock.release();
        return;
      case 'KeyL':
      case 'Space':
        event.preventDefault();
        return;
      case 'KeyT':
        game.trajectory();
        sound.click();
        return;
      case 'KeyC':
        game.camera();
        sound.click();
        return;
      case 'Equal':
      case 'NumpadAdd':
      case 'Minus':
      case 'NumpadSubtract':
        // With Ctrl these keys zoom the page.
        if (event.ctrlKey || event.metaKey) return;
        event.preventDefault();
        game.power(player.power + (code === 'Equal' || code === 'NumpadAdd' ? POWER_KEY : -POWER_KEY));
        return;
    }
    if (repeat) return;
    switch (code) {
      case 'KeyM':
        world?.toggleAtlas();
        return;
      case 'KeyV':
        world?.followChanged(true);
        return;
      case 'KeyB':
        game.cycleAmmo();
        return;
      case 'KeyG':
        game.cycleSkin();
        return;
      case 'KeyN':
        game.cycleRoundSkin();
        return;
      case 'KeyQ':
        if (!slots.carrier?.active) game.crawl(!game.crawl());
        return;
      case 'KeyR':
        game.recover();
        return;
    }
    slots.keys?.[code]?.();
  }

  private readonly keyUp = ({ code }: KeyboardEvent): void => {
    const { input, view, run, layers, lock } = this.parts;
    const { keys } = input;
    const world = layers.spherical;
    keys[code] = false;
    if (code === 'KeyV' && !view.followEnabled) world?.followChanged(false);
    if (!code.startsWith('Alt') || keys.AltLeft || keys.AltRight) return;
    input.cursorMode = world?.atlas.active === true;
    if (run.started && !run.paused && !input.cursorMode) lock.request();
  };

  private readonly pointerDown = ({ pointerType }: PointerEvent): void => {
    const { input, lock } = this.parts;
    if (pointerType) input.pointerType = pointerType;
    if (input.pointerType !== 'mouse') lock.release();
  };

  private readonly mouseDown = ({ button }: MouseEvent): void => {
    const { game, input, run, layers, lock, replaying } = this.parts;
    if (replaying() || run.paused || !run.started) return;
    if (layers.spherical?.atlas.active) {
      if (button === 0) input.atlasDragging = true;
      return;
    }
    if (input.pointerType !== 'mouse') return;
    if (!lock.held) lock.request();
    else if (button === 0) game.fire(false);
    else if (button === 2) game.fire(true);
  };

  private readonly mouseMove = ({ movementX, movementY }: MouseEvent): void => {
    const { game, input, layers, replaying } = this.parts;
    if (replaying()) return;
    const drags = input.atlasDragging && layers.spherical?.atlas.active;
    if (input.pointerLocked || drags) game.aim(movementX, movementY);
  };

  private readonly wheel = (event: WheelEvent): void => {
    const { host, game, input, view, run, player, layers, sound, shotOrbit, replaying } = this.parts;
    if (replaying()) return;
    const step = Math.sign(event.deltaY);
    const atlas = layers.spherical?.atlas;
    if (atlas?.active) {
      if (run.paused || event.target !== host.canvas) return;
      event.preventDefault();
      atlas.zoom(step);
      return;
    }
    if (!input.pointerLocked) return;
    if (view.following) (layers.current?.shotCamera ?? shotOrbit).zoom(step);
    else game.power(player.power - POWER_WHEEL * step);
    sound.click();
  };

  private readonly lockChanged = (): void => {
    const { game, input, run, player, lock } = this.parts;
    input.pointerLocked = lock.held;
    if (input.pointerLocked || input.cursorMode || input.pointerType !== 'mouse') return;
    // Whoever takes the mouse away from the player takes the game away from him.
    if (run.started && !run.paused && !run.ended && player.alive) game.pause();
  };
}

function isField(target: EventTarget | null): boolean {
  const name = (target as Partial<Element> | null)?.tagName;
  return name === 'INPUT' || name === 'SELECT';
}
