import { type Coat, type Sculptor, type Triple, underside } from './sculptor.ts';

/** What keeps its colour under every skin. */
export const colours = {
  steel: '#8a9088',
  wornSteel: '#7d847c',
  darkSteel: '#4b524e',
  soot: '#1d2120',
  glass: '#86bcc6',
  lamp: '#ffdf9e',
  amber: '#ffb03a',
  red: '#c8452f',
  wood: '#93603a',
  canvas: '#a4936b',
  rust: '#7b5038',
  cream: '#e9dfc2',
} as const satisfies Record<string, Coat>;

const half = Math.PI / 2;

/** A round hatch with a lid, a hinge and a handle; it lies on the plane y = at[1]. */
export function hatch(body: Sculptor, at: Triple, radius: number, coat: Coat = 'paint', yaw = 0): void {
  const [x, y, z] = at;
  const beside = (ahead: number, up: number): Triple => [x + Math.sin(yaw) * ahead, y + up, z + Math.cos(yaw) * ahead];
  body.lathe(
    ['shade', coat, 'shade', coat],
    [
      [radius * 1.16, 0],
      [radius * 1.12, 0.07],
      [radius, 0.07],
      [radius * 0.94, 0.13],
      [0, 0.15],
    ],
    10,
    { at },
  );
  body.block('shade', [radius * 0.7, 0.1, 0.14], beside(-radius * 1.05, 0.1), {
    turn: [0, yaw, 0],
    bevel: 0.02,
    face: underside,
  });
  body.block(colours.steel, [radius * 0.5, 0.04, 0.05], beside(radius * 0.45, 0.17), {
    turn: [0, yaw, 0],
    bevel: 0,
    face: underside,
  });
}

/** A periscope: a hooded block with a pane that looks along the yaw. */
export function periscope(body: Sculptor, [x, y, z]: Triple, yaw = 0, size = 1): void {
  const turn: Triple = [0, yaw, 0];
  body.block('shade', [0.3 * size, 0.16 * size, 0.2 * size], [x, y + 0.08 * size, z], {
    turn,
    bevel: 0.02,
    face: underside,
  });
  const ahead = 0.105 * size;
  body.block(
    colours.glass,
    [0.22 * size, 0.08 * size, 0.02],
    [x + Math.sin(yaw) * ahead, y + 0.09 * size, z + Math.cos(yaw) * ahead],
    { turn, bevel: 0 },
  );
}

/** A lamp that shines along the yaw, in a housing on a foot. */
export function lamp(body: Sculptor, [x, y, z]: Triple, radius: number, yaw = 0, glow: Coat = colours.lamp): void {
  body.lathe(
    ['shade', 'paint', colours.steel, glow],
    [
      [0, -radius * 1.1],
      [radius * 0.8, -radius * 0.8],
      [radius, radius * 0.4],
      [radius * 0.84, radius * 0.46],
      [0, radius * 0.36],
    ],
    10,
    { at: [x, y, z], turn: [half, 0, yaw === 0 ? 0 : -yaw] },
  );
  body.block('shade', [radius * 0.5, radius * 0.8, radius * 0.6], [x, y - radius * 1.1, z - radius * 0.2], {
    bevel: 0,
  });
}

/** A pipe with a ring at its open end, along +y before it is turned. */
export function pipe(
  body: Sculptor,
  at: Triple,
  radius: number,
  length: number,
  turn: Triple,
  coat: Coat = colours.rust,
): void {
  body.lathe(
    [coat, colours.darkSteel, colours.darkSteel, colours.soot, colours.soot],
    [
      [radius, 0],
      [radius, length * 0.82],
      [radius * 1.18, length * 0.82],
      [radius * 1.18, length],
      [radius * 0.8, length],
      [0, length * 0.86],
    ],
    8,
    { at, turn },
  );
}

/** Horizontal slats over a dark opening; the frame lies on y = at[1]. */
export function grille(body: Sculptor, [x, y, z]: Triple, width: number, depth: number, slats: number): void {
  body.block('shade', [width, 0.07, depth], [x, y + 0.035, z], { bevel: 0.02, face: underside });
  body.block(colours.soot, [width - 0.14, 0.02, depth - 0.14], [x, y + 0.072, z], { bevel: 0, face: underside });
  for (let slat = 0; slat < slats; slat++) {
    const along = ((slat + 0.5) / slats - 0.5) * (depth - 0.16);
    body.block('paint', [width - 0.12, 0.035, ((depth - 0.16) / slats) * 0.52], [x, y + 0.1, z + along], {
      bevel: 0,
      turn: [0.35, 0, 0],
      face: underside,
    });
  }
}

/** A box with a lid and two clasps on the side that the yaw looks to. */
export function toolbox(
  body: Sculptor,
  [x, y, z]: Triple,
  [sx, sy, sz]: Triple,
  yaw: number,
  coat: Coat = 'paint',
): void {
  const turn: Triple = [0, yaw, 0];
  body.block(coat, [sx, sy * 0.78, sz], [x, y + sy * 0.39, z], { turn, bevel: 0.025, face: underside });
  body.block('shade', [sx * 1.04, sy * 0.2, sz * 1.06], [x, y + sy * 0.88, z], { turn, bevel: 0.025 });
  for (const side of [-1, 1]) {
    const along = side * sx * 0.3;
    const out = sz * 0.53;
    body.block(
      colours.steel,
      [0.07, sy * 0.34, 0.03],
      [x + Math.cos(yaw) * along + Math.sin(yaw) * out, y + sy * 0.74, z - Math.sin(yaw) * along + Math.cos(yaw) * out],
      { turn, bevel: 0 },
    );
  }
}

/** A fuel can with its crossed ribs. */
export function can(body: Sculptor, [x, y, z]: Triple, yaw: number, coat: Coat = 'accent'): void {
  const turn: Triple = [0, yaw, 0];
  body.block(coat, [0.2, 0.5, 0.4], [x, y + 0.25, z], { turn, bevel: 0.035, face: underside });
  body.block(colours.darkSteel, [0.07, 0.07, 0.26], [x, y + 0.53, z], { turn, bevel: 0 });
}

/** A hook on a plate, for the front (ahead = 1) or the rear (ahead = -1). */
export function towHook(body: Sculptor, [x, y, z]: Triple, ahead: 1 | -1): void {
  body.block('shade', [0.34, 0.34, 0.1], [x, y, z], { bevel: 0.02 });
  body.block(colours.red, [0.12, 0.14, 0.3], [x, y + 0.04, z + ahead * 0.14], { bevel: 0.02 });
  body.block(colours.red, [0.12, 0.24, 0.1], [x, y - 0.03, z + ahead * 0.28], { bevel: 0.02 });
}

/** A shovel along z, its blade to the front; it lies on y = at[1]. */
export function shovel(body: Sculptor, [x, y, z]: Triple): void {
  body.block(colours.wood, [0.06, 0.06, 1.15], [x, y + 0.05, z - 0.3], { bevel: 0, face: underside });
  body.block(colours.wood, [0.2, 0.06, 0.07], [x, y + 0.05, z - 0.9], { bevel: 0, face: underside });
  const blade = '-0.13 0.22, 0.13 0.22, 0.14 0.45, 0 0.66, -0.14 0.45';
  body.loft(colours.steel, blade, 0.02, blade, 0.06, { at: [x, y, z], bevel: 0, face: underside });
  for (const along of [-0.7, 0.05]) {
    body.block(colours.darkSteel, [0.14, 0.1, 0.07], [x, y + 0.05, z + along], { bevel: 0, face: underside });
  }
}

export function pickaxe(body: Sculptor, [x, y, z]: Triple): void {
  body.block(colours.wood, [0.07, 0.06, 1.2], [x, y + 0.05, z], { bevel: 0, face: underside });
  body.solid(colours.steel, '-0.31 0.02 0.42, 0 0.02 0.6, 0.31 0.02 0.42, 0 0.02 0.48, 0 0.1 0.6, 0 0.1 0.48', {
    at: [x, y, z],
    bevel: 0,
  });
  body.block(colours.darkSteel, [0.14, 0.1, 0.07], [x, y + 0.05, z - 0.35], { bevel: 0, face: underside });
}

/** A whip aerial on a spring foot, leaning back a little. */
export function aerial(body: Sculptor, [x, y, z]: Triple, height: number): void {
  body.lathe(
    [colours.soot, colours.darkSteel, colours.soot],
    [
      [0.1, 0],
      [0.08, 0.16],
      [0.035, 0.3],
      [0.014, height],
      [0, height],
    ],
    5,
    { at: [x, y, z], turn: [-0.1, 0, 0] },
  );
}

/** Bolt heads in a row from one point to another, standing out along +y before they are turned. */
export function bolts(
  body: Sculptor,
  from: Triple,
  to: Triple,
  count: number,
  turn: Triple = [0, 0, 0],
  size = 0.075,
): void {
  for (let bolt = 0; bolt < count; bolt++) {
    const share = count === 1 ? 0.5 : bolt / (count - 1);
    const at = from.map((start, axis) => start + (to[axis]! - start) * share) as unknown as Triple;
    body.lathe(
      'shade',
      [
        [size * 0.62, 0],
        [size * 0.5, size * 0.55],
        [0, size * 0.6],
      ],
      6,
      { at, turn },
    );
  }
}
