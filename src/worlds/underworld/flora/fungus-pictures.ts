import { lcgRandom } from '../../../math/random-streams';
import type { FungusKind } from './fungus';

type Pen = CanvasRenderingContext2D;
type Ink = string | CanvasGradient;

/** The pictures' own units; a stem stands at the bottom, in the middle. */
export const PICTURE = { width: 256, height: 512 } as const;

interface CapPalette {
  cap: readonly [string, string, string];
  stem: readonly [string, string, string];
  band: string;
  gills: string;
  rim: string;
  spots: string;
  highlight: string;
  glow: { band: string; gills: string; rim: string };
}

const TURQUOISE: CapPalette = {
  cap: ['#98c6bd', '#488e96', '#284d60'],
  stem: ['#c4e8ba', '#73867a', '#344e50'],
  band: '#315d63',
  gills: '#b5f7d5',
  rim: '#9fe6d2',
  spots: '#b8dac4',
  highlight: '#bee4ce',
  glow: { band: '#195859', gills: '#75f4dd', rim: '#a9ffe4' },
};

const AMBER: CapPalette = {
  cap: ['#f4ce84', '#a77740', '#5c5840'],
  stem: ['#e8dcaa', '#86806a', '#3e4a44'],
  band: '#6c5737',
  gills: '#ffd58a',
  rim: '#e2c17d',
  spots: '#edcd93',
  highlight: '#efd79a',
  glow: { band: '#9d5b18', gills: '#ffc760', rim: '#ffe49d' },
};

const DARK = '#000';
const GROUND = 506;

/** Each paints its colours, or with `glows` what shines of it, with black for all that hides the shine. */
export const FUNGUS_PICTURES: Readonly<Record<FungusKind, (pen: Pen, glows: boolean) => void>> = {
  umbrella: (pen, glows) => paintMushroom(pen, TURQUOISE, glows, GROUND),
  shelf(pen, glows) {
    // From the back to the front.
    for (const [scale, x, y] of [
      [0.54, 105, 61],
      [0.73, -7, 137],
      [0.59, 88, 204],
    ] as const) {
      pen.save();
      pen.transform(scale, 0, 0, scale, x, y);
      paintMushroom(pen, AMBER, glows, (GROUND - y) / scale);
      pen.restore();
    }
  },
  fern: (pen, glows) => (glows ? undefined : paintFern(pen)),
  moss: paintMoss,
};

function fill(pen: Pen, ink: Ink, path: string): void {
  pen.fillStyle = ink;
  pen.fill(new Path2D(path));
}

function stroke(pen: Pen, ink: Ink, width: number, path: string): void {
  pen.strokeStyle = ink;
  pen.lineWidth = width;
  pen.lineCap = 'round';
  pen.stroke(new Path2D(path));
}

function oval(pen: Pen, ink: Ink, x: number, y: number, rx: number, ry: number, turn = 0): void {
  pen.fillStyle = ink;
  pen.beginPath();
  pen.ellipse(x, y, rx, ry, turn, 0, 2 * Math.PI);
  pen.fill();
}

function blend(gradient: CanvasGradient, colours: readonly string[]): CanvasGradient {
  for (const [stop, colour] of colours.entries()) gradient.addColorStop(stop / (colours.length - 1), colour);
  return gradient;
}

function paintMushroom(pen: Pen, palette: CapPalette, glows: boolean, ground: number): void {
  paintUmbrellaCap(pen, palette, glows);
  const waist = (230 + ground) / 2;
  const stem = `M120 211 C124 260 109 ${waist} 112 ${ground - 50} Q110 ${ground - 12} 96 ${ground} H162 Q146 ${ground - 14} 143 ${ground - 52} C132 ${waist} 143 262 139 211 Q129 204 120 211`;
  const skirt =
    'M121 250 Q116 272 106 284 Q113 281 117 290 Q123 283 128 292 Q134 283 139 289 Q143 280 151 283 Q141 270 138 250 Z';
  if (glows) {
    // The gills light the stem's top.
    fill(pen, blend(pen.createLinearGradient(0, 205, 0, 400), [palette.glow.band, DARK]), stem);
    fill(pen, blend(pen.createLinearGradient(0, 235, 0, 292), [DARK, palette.glow.band]), skirt);
    return;
  }
  for (let root = 0; root < 7; root++) {
    const reach = 15 * (root - 3);
    stroke(
      pen,
      root % 2 ? '#637f69' : '#9ba778',
      5,
      `M${128 + 0.2 * reach} ${ground - 34} Q${128 + 0.5 * reach} ${ground - 6} ${128 + reach} ${ground + 2}`,
    );
  }
  fill(pen, blend(pen.createLinearGradient(0, 215, 0, ground), palette.stem), stem);
  fill(pen, blend(pen.createLinearGradient(112, 0, 150, 0), ['#0000', '#00141c18', '#00141c99']), stem);
  stroke(pen, '#cbe3b088', 2.5, `M123 296 C120 ${waist - 20} 115 ${waist + 30} 117 ${ground - 44}`);
  for (const x of [127, 133])
    stroke(pen, '#1c343855', 1.2, `M${x} 300 Q${x - 6} ${waist + 20} ${2 * x - 129} ${ground - 12}`);
  fill(
    pen,
    blend(pen.createLinearGradient(106, 0, 151, 0), [palette.highlight, palette.stem[0], palette.stem[1]]),
    skirt,
  );
}

/** A dome seen a little from below, so that its gills show. */
function paintUmbrellaCap(pen: Pen, palette: CapPalette, glows: boolean): void {
  const dome = 'M21 211 C22 170 52 128 86 104 C108 84 146 82 170 102 C206 126 236 170 237 211 Z';
  fill(pen, glows ? DARK : blend(pen.createRadialGradient(104, 104, 6, 122, 128, 132), palette.cap), dome);
  if (!glows) {
    for (let rib = -7; rib <= 7; rib++) {
      stroke(
        pen,
        '#0a222e30',
        1.6,
        `M${129 + 5 * rib} ${104 + 0.3 * rib * rib} Q${129 + 13.2 * rib} 150 ${129 + 14.6 * rib} 205`,
      );
    }
    stroke(pen, `${palette.highlight}aa`, 3.5, 'M46 160 Q70 114 112 97');
  }
  for (let spot = 0; spot < 22; spot++) {
    const down = (spot + 0.5) / 22;
    const across = Math.sin(2.4 * spot);
    const size = 2.2 + ((spot * 7) % 4);
    oval(
      pen,
      glows ? palette.glow.band : palette.spots,
      129 + across * (30 + 62 * down),
      100 + 72 * down + 10 * across ** 2,
      size * (1 - 0.3 * across ** 2),
      1.1 * size,
    );
  }
  const { band, gills, rim } = glows ? palette.glow : palette;
  oval(pen, rim, 129, 212, 110, 27);
  oval(pen, band, 129, 212, 106, 23);
  for (let gill = 0; gill < 46; gill++) {
    const [x, y] = [Math.cos((gill * Math.PI) / 23), Math.sin((gill * Math.PI) / 23)];
    const inner = gill % 2 ? 0.55 : 0.14;
    stroke(pen, gills, 1.3, `M${129 + 106 * inner * x} ${210 + 23 * inner * y} L${129 + 104 * x} ${212 + 22 * y}`);
  }
}

function paintFern(pen: Pen): void {
  // The outer fronds lie behind the inner ones.
  for (const frond of [-4, 4, -3, 3, -2, 2, -1, 1, 0]) {
    const height = [236, 187, 138][Math.floor(Math.abs(frond) / 2)]! + (frond % 2 ? 14 : 0);
    const at = (t: number) =>
      [128 + 24 * frond * t ** 1.6, GROUND - height * (t + 0.1 * Math.abs(frond) * Math.sin(Math.PI * t) * t)] as const;
    const leaf = blend(pen.createLinearGradient(0, GROUND, 0, GROUND - height), [
      '#3e6f63',
      frond % 2 ? '#689c87' : '#94ae76',
    ]);
    for (let pair = 1; pair <= 12; pair++) {
      const t = 0.12 + (0.88 * pair) / 12;
      const [x, y] = at(t);
      const [beforeX, beforeY] = at(t - 0.02);
      const heading = Math.atan2(y - beforeY, x - beforeX);
      const half = 3 + 10 * Math.sin(Math.PI * t ** 1.1);
      for (const turn of [heading - 1.05, heading + 1.05]) {
        const [middleX, middleY] = [x + half * Math.cos(turn), y + half * Math.sin(turn)];
        oval(pen, '#24453f', middleX, middleY + 1.2, half + 0.5, 4.4, turn);
        oval(pen, leaf, middleX, middleY, half, 3.6, turn);
      }
    }
    stroke(pen, '#708d65', 2.4, `M${Array.from({ length: 13 }, (_, point) => at(point / 12).join(' ')).join(' L')}`);
  }
}

function paintMoss(pen: Pen, glows: boolean): void {
  const random = lcgRandom(28);
  for (let stalk = 0; stalk < 28; stalk++) {
    const across = Math.sin(2.4 * stalk);
    const rise = 48 + 184 * (1 - stalk / 27) * (1 - 0.45 * across ** 2);
    const [foot, x, y] = [128 + 62 * across, 128 + 108 * across + 14 * (random() - 0.5), GROUND - rise];
    stroke(
      pen,
      glows ? '#194b42' : stalk % 2 ? '#527b68' : '#6e9976',
      2 + 1.2 * random(),
      `M${foot} ${GROUND} Q${foot} ${y + 0.4 * rise} ${x} ${y}`,
    );
    for (const side of [-1, 1]) {
      stroke(
        pen,
        glows ? DARK : '#6c9673',
        1.6,
        `M${foot + 0.1 * (x - foot)} ${GROUND - (0.35 + 0.06 * side) * rise} l${7 * side} -18`,
      );
    }
    const size = 0.8 + 0.5 * random();
    oval(pen, glows ? '#2c8a68' : '#7fae90', x, y, 4.4 * size, 12 * size);
    oval(pen, glows ? '#78dfaa' : '#b1dab2', x - 0.5, y - 2, 3 * size, 8.5 * size);
  }
  for (let tuft = -7; tuft <= 7; tuft++) {
    oval(
      pen,
      glows ? DARK : tuft % 2 ? '#35584c' : '#416653',
      128 + 10 * tuft,
      GROUND + 6,
      10,
      30 - 2.4 * Math.abs(tuft) + 8 * random(),
    );
  }
}
