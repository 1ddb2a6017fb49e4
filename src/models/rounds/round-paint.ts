/*
 * Draws the two pictures that become a round's textures: one wrapped round its body, one for its
 * nose. Both entry points cover the canvas with the base colour first and then work in layers, so
 * a later mark hides an earlier one. The pen's current fill, stroke and line width are the shared
 * state: the small helpers set no colour themselves, and each painter hands its colours down
 * through the pen.
 */
import type { RoundSkinId } from '../../catalogues/ids';
import type { RoundSkinEntry } from '../../catalogues/round-skins';

type Pen = CanvasRenderingContext2D;

/** The body's canvas: its width goes once round the round, its height from the nose down to the tail. */
export const BODY_WIDTH = 512;
export const BODY_HEIGHT = 1024;
/** The nose's canvas; its height goes from the tip to the body. */
export const FACE_WIDTH = 512;
export const FACE_HEIGHT = 256;

/**
 * `below` itself is left out, and `by` must be above zero or the loop never ends: 220, 850, 95
 * gives seven values, 220 to 790.
 */
function* steps(from: number, below: number, by: number): Generator<number> {
  for (let value = from; value < below; value += by) yield value;
}

function strokeLine(pen: Pen, ...points: (readonly [number, number])[]): void {
  pen.beginPath();
  // On an empty path the first `lineTo` only sets the starting point, so no `moveTo` is needed.
  for (const [x, y] of points) pen.lineTo(x, y);
  pen.stroke();
}

function fillShape(pen: Pen, ...points: (readonly [number, number])[]): void {
  pen.beginPath();
  for (const [x, y] of points) pen.lineTo(x, y);
  pen.closePath();
  pen.fill();
}

function fillOval(pen: Pen, x: number, y: number, across: number, down: number, turn = 0): void {
  pen.beginPath();
  pen.ellipse(x, y, across, down, turn, 0, 2 * Math.PI);
  pen.fill();
}

/** Each draws with the skin's ink on fill and line. */
const ornaments: Readonly<Record<RoundSkinId, (pen: Pen, skin: RoundSkinEntry) => void>> = {
  factory(pen) {
    for (const y of steps(220, 850, 95)) fillShape(pen, [36, y], [68, y + 28], [36, y + 56]);
  },

  porcelain(pen) {
    pen.lineWidth = 5;
    for (const x of [40, 250]) {
      for (const y of steps(190, 880, 90)) {
        for (let petal = 0; petal < 6; petal++) {
          const angle = (petal * Math.PI) / 3;
          pen.beginPath();
          // Each centre lies 15 px out along the ellipse's own long axis; as that reaches 18 px,
          // the petals cross in the middle.
          pen.ellipse(x - 15 * Math.sin(angle), y + 15 * Math.cos(angle), 7, 18, angle, 0, 2 * Math.PI);
          pen.stroke();
        }
      }
    }
  },

  graffiti(pen, { accent }) {
    pen.lineWidth = 12;
    pen.strokeStyle = accent;
    for (const y of steps(180, 900, 100)) {
      strokeLine(pen, [40, y], [80, y + 45], [34, y + 70]);
      strokeLine(pen, [254, y], [300, y + 58]);
    }
  },

  shark(pen) {
    pen.lineWidth = 8;
    for (const y of steps(180, 900, 140)) {
      for (let gill = 0; gill < 3; gill++) strokeLine(pen, [38 + 13 * gill, y], [30 + 13 * gill, y + 45]);
    }
  },

  cat(pen) {
    for (const x of [38, 270]) {
      for (const y of steps(170, 900, 150)) {
        fillOval(pen, x, y, 12, 15);
        for (let toe = 0; toe < 3; toe++) fillOval(pen, x - 9 + 9 * toe, y - 23, 4, 4);
      }
    }
  },

  oni(pen) {
    pen.lineWidth = 5;
    // 920 would be the eighth step but is excluded, which keeps the marks off the accent band that
    // begins there.
    for (const y of steps(150, 920, 110)) {
      strokeLine(pen, [28, y], [64, y + 35], [28, y + 70]);
      strokeLine(pen, [265, y], [300, y + 35], [265, y + 70]);
    }
  },
};

function drawHairlines(pen: Pen): void {
  for (let line = 0; line < 150; line++) {
    pen.fillStyle = line % 2 ? `rgba(255, 255, 255, ${12 / 255})` : `rgba(0, 0, 0, ${8 / 255})`;
    // 137 and 512 share no factor, so the 150 lines fall on different columns, scattered yet the
    // same in every run: 0, 137, 274, 411, 36.
    pen.fillRect((137 * line) % BODY_WIDTH, 0, 1, BODY_HEIGHT);
  }
}

/** The factory's own marks: frame, rivets, inspection stamps and a bar code. */
function drawStencils(pen: Pen): void {
  pen.lineWidth = 2;
  // Ends at y 910, so the frame fits between the accent bands, which end at 106 and begin at 920.
  pen.strokeRect(6, 110, 500, 800);
  for (const y of steps(140, 900, 68)) for (const x of [14, 498]) fillOval(pen, x, y, 3, 3);
  for (const y of [180, 810]) {
    pen.strokeRect(86, y + 1, 84, 40);
    for (let bar = 0; bar < 7; bar++) pen.fillRect(98 + 8 * bar, y + 12, 3, 18);
  }
  for (let bar = 0; bar < 12; bar++) pen.fillRect(330 + 5 * bar, 866, 2, 12 + 4 * (bar % 3));
}

/** Runs along the round, once on either side. */
function drawTitles(pen: Pen, title: string): void {
  pen.textAlign = 'center';
  for (const x of [128, 384]) {
    pen.save();
    pen.translate(x, 530);
    pen.rotate(-Math.PI / 2);
    pen.font = '900 38px Arial, sans-serif';
    // Centred on y 530 and squeezed to 680 px at most, a long title stays within 190 to 870,
    // inside the frame.
    pen.fillText(title, 0, 0, 680);
    pen.font = '16px monospace';
    pen.fillText('КОРВАНТ / ПОЧТА · 04', 0, 27);
    pen.restore();
  }
}

/**
 * Ink must be set again after the accent bands, because stencils, titles and most ornaments take
 * it from the pen. Ornaments come last and may leave the pen changed.
 */
export function paintBody(pen: Pen, id: RoundSkinId, skin: RoundSkinEntry): void {
  pen.fillStyle = skin.base;
  pen.fillRect(0, 0, BODY_WIDTH, BODY_HEIGHT);
  drawHairlines(pen);
  pen.fillStyle = skin.accent;
  pen.fillRect(0, 80, BODY_WIDTH, 26);
  pen.fillRect(0, 920, BODY_WIDTH, 30);
  pen.fillStyle = skin.ink;
  pen.strokeStyle = skin.ink;
  drawStencils(pen);
  drawTitles(pen, skin.title);
  ornaments[id](pen, skin);
}

/** The two halves of a face. */
const HALVES = [-1, 1] as const;

function drawCat(pen: Pen, { accent }: RoundSkinEntry): void {
  for (const a of HALVES) {
    fillShape(pen, [50 * a, 62], [76 * a, 109], [26 * a, 108]);
    fillOval(pen, 33 * a, 124, 12, 15, 0.2 * a);
    for (let whisker = 0; whisker < 3; whisker++) {
      // The lines fan out: the first rises 16 px, the second 4, and the third falls 8.
      strokeLine(pen, [20 * a, 170 + 8 * whisker], [81 * a, 154 + 20 * whisker]);
    }
  }
  pen.fillStyle = accent;
  fillShape(pen, [-11, 157], [11, 157], [0, 172]);
}

function drawTeeth(pen: Pen): void {
  for (let tooth = -3; tooth <= 3; tooth++) {
    const x = 18 * tooth;
    const long = tooth === 1 || tooth === 3 ? 170 : 160;
    // From left to right the tips reach 160, 165, 160, 165, 170, 165, 170, at least 9 px short of
    // the lower row's at 179.
    fillShape(pen, [x - 7, 140], [x + 7, 140], [x, tooth % 2 === 0 ? 165 : long]);
    fillShape(pen, [x - 7, 204], [x + 7, 204], [x, 179]);
  }
}

function drawJaws(pen: Pen, { face, accent, ink }: RoundSkinEntry): void {
  const isDemon = face === 'oni';
  for (const a of HALVES) fillShape(pen, [15 * a, 93], [66 * a, 75], [54 * a, 111], [22 * a, 111]);
  pen.fillStyle = isDemon ? accent : ink;
  // The mouth goes before the teeth, which would otherwise vanish under it.
  fillOval(pen, 0, 171, 78, 42);
  pen.fillStyle = isDemon ? '#ffe4a0' : '#fff7de';
  drawTeeth(pen);
  if (!isDemon) return;
  pen.strokeStyle = accent;
  pen.lineWidth = 10;
  for (const a of HALVES) strokeLine(pen, [37 * a, 69], [65 * a, 30]);
}

/** One face looks out on either side of the nose. */
export function paintFace(pen: Pen, skin: RoundSkinEntry): void {
  pen.fillStyle = skin.base;
  pen.fillRect(0, 0, FACE_WIDTH, FACE_HEIGHT);
  // A quarter and three quarters of the width, so half a turn apart. `dome` centres its texture
  // coordinates on the first, at 0.25.
  for (const x of [128, 384]) {
    // Without the matching restore the second shift would add to the first and put the face at x
    // 512, on the edge.
    pen.save();
    pen.translate(x, 0);
    pen.fillStyle = skin.ink;
    pen.strokeStyle = skin.ink;
    pen.lineWidth = 6;
    if (skin.face === 'cat') drawCat(pen, skin);
    else drawJaws(pen, skin);
    pen.restore();
  }
}
