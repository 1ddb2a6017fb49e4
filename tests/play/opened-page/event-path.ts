type Listener = ((event: Event) => void) | { handleEvent(event: Event): void };

interface Heard {
  type: string;
  listener: Listener;
  capture: boolean;
  once: boolean;
}

/** Hears events as a browser's elements do: first from the window down, and those that bubble on the way back up. */
export class EventPath {
  private heard: Heard[] = [];

  /** Whatever hears of the same events above. */
  get above(): EventPath | undefined {
    return undefined;
  }

  addEventListener(type: string, listener: Listener | null, options: boolean | AddEventListenerOptions = false): void {
    const { capture = false, once = false } = typeof options === 'boolean' ? { capture: options } : options;
    if (listener) this.heard.push({ type, listener, capture, once });
  }

  removeEventListener(type: string, listener: Listener | null): void {
    this.heard = this.heard.filter((one) => one.type !== type || one.listener !== listener);
  }

  dispatchEvent(event: Event): boolean {
    const path: EventPath[] = [];
    for (let node: EventPath | undefined = this; node; node = node.above) path.push(node);
    let isStopped = false;
    const stop = { value: () => (isStopped = true), configurable: true };
    Object.defineProperties(event, {
      target: { value: this, configurable: true },
      stopPropagation: stop,
      stopImmediatePropagation: stop,
    });
    const tell = (node: EventPath, capture: boolean): void => {
      for (const one of [...node.heard]) {
        if (isStopped || one.type !== event.type || one.capture !== capture) continue;
        if (one.once) node.removeEventListener(one.type, one.listener);
        if (typeof one.listener === 'function') one.listener.call(node, event);
        else one.listener.handleEvent(event);
      }
    };
    for (const node of path.toReversed()) tell(node, true);
    for (const node of event.bubbles ? path : [this]) tell(node, false);
    return !event.defaultPrevented;
  }
}

/** What a browser tells of a player's hand; a script can't make one that counts as his. */
export function playerEvent(type: string, details: object = {}): Event {
  const event = {
    ...{ type, bubbles: true, isTrusted: true, defaultPrevented: false, repeat: false },
    preventDefault() {
      event.defaultPrevented = true;
    },
    ...details,
  };
  return event as unknown as Event;
}
