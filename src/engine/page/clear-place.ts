import { clamp } from '../../math/scalars';

/** In px, from the upper left corner of the screen or from a mark's own place. */
export interface ScreenBox {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Leaving the edge costs so many times the way along it. */
const SIDEWAYS = 3;

interface ScreenPoint {
  x: number;
  y: number;
}

/**
 * The place nearest to the wanted one at which a mark leaves neither the screen nor covers a panel. It slides past
 * panels straight up, down or sideways, so that a mark at the edge stays there, and leaves the edge only where panels
 * fill the whole of it. A crowded screen may have no such place.
 */
export function clearPlace(
  wanted: Readonly<ScreenPoint>,
  mark: Readonly<ScreenBox>,
  panels: readonly Readonly<ScreenBox>[],
  screen: Readonly<ScreenBox>,
): ScreenPoint {
  const x = clamp(wanted.x, screen.left - mark.left, screen.right - mark.right);
  const y = clamp(wanted.y, screen.top - mark.top, screen.bottom - mark.bottom);
  const isFree = (atX: number, atY: number): boolean =>
    !panels.some(
      (panel) =>
        atX + mark.left < panel.right &&
        atX + mark.right > panel.left &&
        atY + mark.top < panel.bottom &&
        atY + mark.bottom > panel.top,
    );
  const nearest = { x, y };
  if (isFree(x, y)) return nearest;
  let shortest = Number.POSITIVE_INFINITY;
  const consider = (atX: number, atY: number): void => {
    const distance = SIDEWAYS * Math.abs(atX - x) + Math.abs(atY - y);
    const isOnScreen =
      atX + mark.left >= screen.left &&
      atX + mark.right <= screen.right &&
      atY + mark.top >= screen.top &&
      atY + mark.bottom <= screen.bottom;
    if (distance >= shortest || !isOnScreen || !isFree(atX, atY)) return;
    shortest = distance;
    nearest.x = atX;
    nearest.y = atY;
  };
  const considerColumn = (atX: number): void => {
    for (const panel of panels) {
      consider(atX, panel.top - mark.bottom);
      consider(atX, panel.bottom - mark.top);
    }
  };
  considerColumn(x);
  for (const panel of panels) {
    consider(panel.left - mark.right, y);
    consider(panel.right - mark.left, y);
  }
  if (shortest < Number.POSITIVE_INFINITY) return nearest;
  for (const panel of panels) {
    considerColumn(panel.left - mark.right);
    considerColumn(panel.right - mark.left);
  }
  return nearest;
}
