/** How the engine and the page talk to each other: every event of the window with what it carries. */
interface WindowEventDetails {
  'korvant:ready': undefined;
  'korvant:pause': undefined;
  'korvant:resume': undefined;
  'korvant:end': RunEnd;
  /** The text of the error screen. */
  'korvant:error': string;
  'korvant:device-slow': SlowDevice;
  /** The new charge, 0.25 to 1. */
  'korvant:power': number;
  'korvant:loadout': undefined;
  'korvant:crawl': undefined;
  'korvant:reset-input': undefined;
}

export type WindowEventName = keyof WindowEventDetails;

interface RunEnd {
  victory: boolean;
  /** Rounded. */
  score: number;
}

interface SlowDevice {
  fps: number;
  slowWindows: number;
  recommended: boolean;
}

/** Nothing for an event without a detail. */
export type EventDetail<Name extends WindowEventName> = WindowEventDetails[Name] extends undefined
  ? []
  : [detail: WindowEventDetails[Name]];

export function sendWindowEvent<Name extends WindowEventName>(
  target: EventTarget,
  name: Name,
  ...[detail]: EventDetail<Name>
): void {
  target.dispatchEvent(detail === undefined ? new Event(name) : new CustomEvent(name, { detail }));
}

export function onWindowEvent<Name extends WindowEventName>(
  target: EventTarget,
  name: Name,
  listener: (detail: WindowEventDetails[Name]) => void,
): void {
  target.addEventListener(name, (event) => listener((event as CustomEvent<WindowEventDetails[Name]>).detail));
}
