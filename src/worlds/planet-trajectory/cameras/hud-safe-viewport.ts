/** On the screen, px. */
export interface PanelRect {
  readonly left?: number;
  readonly right?: number;
  readonly top?: number;
  readonly bottom?: number;
}

export interface SafeViewport {
  left: number;
  right: number;
  top: number;
  bottom: number;
  center: [number, number];
}

/** px */
const MARGIN = 12;
const TOP_BAR = 56;
const SMALLEST = 100;

/** The part of the screen that a panel leaves free: beside it, or on an upright screen under or above it. */
export function hudSafeViewport(width: number, height: number, panel?: PanelRect | null): SafeViewport | null {
  const {
    left: panelLeft = NaN,
    right: panelRight = NaN,
    top: panelTop = NaN,
    bottom: panelBottom = NaN,
  } = panel ?? {};
  if (!(width > 0 && height > 0) || !Number.isFinite(panelRight + panelTop)) return null;
  let [left, right, top, bottom] = [MARGIN, width - MARGIN, TOP_BAR, height - MARGIN];
  if (width < height) {
    if (Number.isFinite(panelBottom) && panelTop < height / 2) top = Math.max(top, panelBottom + MARGIN);
    else bottom = Math.min(bottom, panelTop - MARGIN);
  } else if (Number.isFinite(panelLeft) && panelLeft > width / 2) right = Math.min(right, panelLeft - MARGIN);
  else left = Math.max(left, panelRight + MARGIN);
  if (right - left <= SMALLEST || bottom - top <= SMALLEST) return null;
  return { left, right, top, bottom, center: [(left + right) / 2, (top + bottom) / 2] };
}
