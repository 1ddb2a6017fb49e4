/*
 * Draws a skin as a square picture on a canvas that the caller's `MakeCanvas` supplies.
 * `patternCanvas` looks the skin up, fills the square with the base colour and then hands the pen
 * either to `drawPaint`, for a cosmetic entry, or to the function in `patterns` under that id. The
 * drawing functions work in units of a 128 square, whatever the canvas measures, and some rely on
 * the fill and stroke colours set before they are called.
 */
import type { PatternId } from '../../catalogues/ids';
import { type SkinEntry, SkinTable } from '../../catalogues/skins';

/** A new canvas of that many pixels; undefined where nothing is drawn. */
export type MakeCanvas = (width: number, height: number) => HTMLCanvasElement | undefined;

/** Patterns are laid out in a square of this side and scaled to their canvas. */
export const PATTERN_SIDE = 128;

type Pen = CanvasRenderingContext2D;
type Colours = SkinEntry['colors'];

/** An unknown skin looks like the plain army paint. */
export function skinEntry(id: string): SkinEntry {
  // Only the table's own keys count, so an id such as 'toString', which every object inherits,
  // also falls back to 'army'.
  return SkinTable[Object.hasOwn(SkinTable, id) ? (id as keyof typeof SkinTable) : 'army'];
}

export function patternCanvas(makeCanvas: MakeCanvas, id: string, size = PATTERN_SIDE): HTMLCanvasElement | undefined {
  const canvas = makeCanvas(size, size);
  const pen = canvas?.getContext('2d');
  // Without a canvas the result is undefined; without a 2D context the canvas goes back unpainted.
  if (!canvas || !pen) return canvas;
  const entry = skinEntry(id);
  const [base, marks] = entry.colors;
  // At size 256 the factor is 2, so a bar of 7 units becomes 14 pixels high and no pattern needs
  // to know the size.
  pen.scale(size / PATTERN_SIDE, size / PATTERN_SIDE);
  pen.fillStyle = base;
  pen.fillRect(0, 0, PATTERN_SIDE, PATTERN_SIDE);
  // `stripes` and others set no colour of their own and would paint base on base without these two
  // lines.
  pen.fillStyle = marks;
  pen.strokeStyle = marks;
  if (entry.cosmetic) drawPaint(pen, entry.colors, entry.mark);
  else patterns[id as PatternId](pen, entry.colors);
  return canvas;
}

function drawPaint(pen: Pen, [, accent, dark]: Colours, mark: string): void {
  pen.fillStyle = dark;
  pen.fillRect(0, 99, PATTERN_SIDE, 29);
  pen.fillStyle = accent;
  pen.fillRect(0, 68, PATTERN_SIDE, 7);
  pen.font = 'bold 32px monospace';
  pen.fillText(mark, 70, 48);
}

/**
 * Only lays the path: giraffe patches are filled afterwards, turtle plates stroked. The first
 * `lineTo` on an empty path acts as a `moveTo`.
 */
function polygon(pen: Pen, ...corners: (readonly [number, number])[]): void {
  pen.beginPath();
  for (const [x, y] of corners) pen.lineTo(x, y);
  pen.closePath();
}

function spot(pen: Pen, x: number, y: number, across: number, down: number, turn = 0): void {
  pen.beginPath();
  pen.ellipse(x, y, across, down, turn, 0, Math.PI * 2);
  pen.fill();
}

function stripes(pen: Pen): void {
  for (let s = -1; s <= 7; s++) {
    const x = 23 * s;
    polygon(
      pen,
      [x - 18, 0],
      [x + 7, 0],
      [x - 6, 45],
      [x + 13, 90],
      [x + 6, 128],
      [x - 6, 128],
      [x + 1, 90],
      [x - 15, 45],
    );
    pen.fill();
  }
}

/** Each draws over the base coat; the pen comes with the colour of the marks. Every other row is shifted. */
const patterns: Record<PatternId, (pen: Pen, colours: Colours) => void> = {
  zebra: stripes,
  tiger: stripes,

  // The odd rows' shift would bare the left edge, so columns start at -1: there `a` is -42 + 18 =
  // -24 and the patch spans -22 to 14.
  giraffe(pen) {
    for (let s = -1; s <= 3; s++) {
      for (let i = -1; i <= 3; i++) {
        const a = 42 * i + 18 * (s % 2);
        const c = 39 * s;
        polygon(pen, [a + 5, c + 3], [a + 35, c + 6], [a + 38, c + 30], [a + 15, c + 35], [a + 2, c + 23]);
        pen.fill();
      }
    }
  },

  leopard(pen, [, , second]) {
    pen.lineWidth = 4;
    pen.fillStyle = second;
    for (let s = 0; s <= 4; s++) {
      for (let i = 0; i <= 4; i++) {
        const a = 29 * i + 12 * (s % 2);
        const c = 28 * s;
        pen.beginPath();
        // Stopping at 5.5 radians, short of a full turn of about 6.28, leaves each ring open, and
        // the tilt moves the gap from spot to spot.
        pen.ellipse(a, c, 7, 5, 0.7 * (i + s), 0, 5.5);
        pen.stroke();
        pen.fillRect(a - 2, c - 2, 3, 3);
      }
    }
  },

  turtle(pen) {
    pen.lineWidth = 3;
    for (let s = -1; s <= 4; s++) {
      for (let i = -1; i <= 4; i++) {
        const a = 36 * i + 18 * (s % 2);
        const c = 31 * s;
        const corners = Array.from({ length: 6 }, (_, corner) => {
          const angle = (corner * Math.PI) / 3;
          return [a + 19 * Math.cos(angle), c + 19 * Math.sin(angle)] as const;
        });
        polygon(pen, ...corners);
        pen.stroke();
      }
    }
  },

  parrot(pen) {
    ['#ce493a', '#edd052', '#438c5c', '#367b94'].forEach((colour, band) => {
      pen.fillStyle = colour;
      pen.fillRect(0, 32 * band, PATTERN_SIDE, 32);
    });
    pen.globalAlpha = 0.16;
    pen.fillStyle = '#ffffff';
    for (let s = 0; s <= 7; s++) pen.fillRect(18 * s, 0, 4, PATTERN_SIDE);
    // The pen keeps its alpha between calls, so it is set back for whatever draws next.
    pen.globalAlpha = 1;
  },

  panda(pen) {
    pen.fillRect(0, 0, PATTERN_SIDE, 27);
    pen.fillRect(0, 71, PATTERN_SIDE, 28);
    spot(pen, 38, 48, 18, 12, -0.4);
    spot(pen, 91, 48, 18, 12, 0.4);
  },

  // The strip along the bottom edge comes last because the large spot reaches over it.
  orca(pen, [, , second]) {
    spot(pen, 64, 102, 90, 40, -0.2);
    spot(pen, 88, 34, 16, 9, -0.3);
    pen.fillStyle = second;
    pen.fillRect(0, 122, PATTERN_SIDE, 6);
  },

  salamander(pen, [, marks, second]) {
    for (let s = 0; s <= 16; s++) {
      pen.fillStyle = s % 3 === 0 ? second : marks;
      spot(pen, (47 * s + 15) % PATTERN_SIDE, (31 * s + 18) % PATTERN_SIDE, 7 + 2 * (s % 3), 5, 0.7 * s);
    }
  },

  chameleon(pen, [, marks, second]) {
    for (let s = -1; s <= 6; s++) {
      for (let i = -1; i <= 6; i++) {
        // Negative sums work too: -4 % 4 is -0, which equals 0, so the bold spots run in unbroken
        // diagonals.
        const bold = (i + s) % 4 === 0;
        pen.fillStyle = bold ? second : marks;
        pen.globalAlpha = bold ? 0.8 : 0.45;
        spot(pen, 24 * i + 12 * (s % 2), 22 * s, 8, 8);
      }
    }
    pen.globalAlpha = 1;
  },

  flamingo(pen, [, , second]) {
    polygon(pen, [4, 95], [106, 34], [94, 99]);
    pen.fill();
    pen.strokeStyle = second;
    pen.lineWidth = 10;
    // A fresh path keeps the triangle's outline out of the stroke.
    pen.beginPath();
    pen.moveTo(15, 0);
    pen.bezierCurveTo(88, 0, 30, 60, 115, 80);
    pen.stroke();
  },

  bee(pen) {
    for (let s = 0; s <= 3; s++) pen.fillRect(0, 36 * s + 16, PATTERN_SIDE, 15);
  },
};
