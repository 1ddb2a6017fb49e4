/*
 * Builds the barn-shaped tank out of simple solids and returns it as a TankPlan. The hull, turret
 * and gun are sculpted separately, each in its own frame, and tankScene later hangs them together,
 * so a turret height here counts from 2.55 m above the ground. Each builder makes a new Sculptor
 * and passes it to helpers that add their pieces to it, so the body is the one thing they share.
 * Sides are mirrored by multiplying x with a side of -1 or 1.
 */
import { aerial, bolts, colours, hatch, periscope, pipe, toolbox, towHook } from './fittings.ts';
import type { GearPlan } from './running-gear.ts';
import { bothSides, type Coat, Sculptor, type Triple, underside } from './sculptor.ts';
import type { TankPlan } from './tank-model.ts';
import { muzzleBrake } from './tank-worker.ts';

/**
 * A quarter turn in radians. Lathe profiles stand along y: this turn about x lays them along z,
 * and about z it lays them along x.
 */
const half = Math.PI / 2;

/**
 * Read as middle and full width, x and width put the track between 1.81 and 3.01, which just fits
 * between the tub at 1.78 and the inner face of the skirts at 3.04. The wheels end 0.195 above the
 * ground, which leaves room for the track under them.
 */
const gear: GearPlan = {
  x: 2.41,
  width: 1.2,
  wheels: [-3.1, -1.55, 0, 1.55, 3.1].map((z) => ({ z, y: 0.755, radius: 0.56 })),
  hidden: 0.5,
  spokes: 8,
};

/** Half the hull's width, and the eaves of the roof over the turret. */
const WALL = 2.39;
const EAVES = 1.12;
/**
 * Heights above the turret's ring. The slope of the roof, the gable under it and the weathercock's
 * foot all follow from these two.
 */
const RIDGE = 1.86;

/** A lantern with a hood, hanging from the arm of a post. */
function lantern(body: Sculptor, [x, y, z]: Triple): void {
  body.lathe(['shade', colours.lamp, 'shade', 'shade'], '0.17 -0.2, 0.17 -0.14, 0.14 0.14, 0.24 0.16, 0.03 0.3', 8, {
    at: [x, y, z],
  });
  // The arm's underside is at y + 0.305, just over the hood's tip at 0.3, so the lantern seems to
  // hang from it.
  body.block(colours.darkSteel, [0.05, 0.05, 0.42], [x, y + 0.33, z - 0.17], { bevel: 0 });
  body.block(colours.darkSteel, [0.07, 0.8, 0.07], [x, y - 0.04, z - 0.36], { bevel: 0 });
}

/** A barn door: planks in a frame with a cross, standing in the plane z and looking towards the sign. */
function barnDoor(body: Sculptor, [x, y, z]: Triple, width: number, height: number, ahead: 1 | -1): void {
  // The nearest whole number of planks about 0.3 wide: a width of 2.9 gives 10 planks of 0.29,
  // each drawn 0.02 narrower so that a gap shows. A width below 0.15 would round to none and leave
  // a bare frame.
  const planks = Math.round(width / 0.3);
  for (let plank = 0; plank < planks; plank++) {
    const across = ((plank + 0.5) / planks - 0.5) * width;
    body.block(plank % 2 ? 'paint' : 'shade', [width / planks - 0.02, height, 0.06], [x + across, y, z], { bevel: 0 });
  }
  // The planks reach 0.03 forward of z and the frame starts at 0.02, so the two overlap a little
  // and no slit opens between them.
  const out = z + ahead * 0.05;
  for (const side of [-1, 1]) {
    body.block('accent', [0.11, height, 0.06], [x + side * (width / 2 - 0.055), y, out], { bevel: 0.012 });
    body.block('accent', [width, 0.11, 0.06], [x, y + side * (height / 2 - 0.055), out], { bevel: 0.012 });
    // The braces follow the door's diagonal, shortened by 0.24 so that their ends stay within the
    // frame. They sit slightly behind its face, which keeps the surfaces from flickering where
    // they cross.
    body.block('accent', [Math.hypot(width, height) - 0.24, 0.1, 0.05], [x, y, out - ahead * 0.004], {
      turn: [0, 0, side * Math.atan2(height, width)],
      bevel: 0,
    });
  }
}

function hull(): Sculptor {
  const body = new Sculptor();
  body.profile('shade', '-3.6 1.0, -3.1 0.5, 3.0 0.48, 3.75 1.0, 3.8 1.5, -3.7 1.6', -1.78, 1.78, { bevel: 0.05 });
  // The ground floor: upright walls, a steep front and a small ledge all round.
  body.solid(
    'paint',
    bothSides([
      [WALL, 1.62, -3.72],
      [WALL, 1.62, 3.1],
      [1.78, 1.5, 3.84],
      [1.9, 1.72, 3.8],
      [2.22, 2.5, 2.62],
      [2.3, 2.5, -3.68],
    ]),
    { bevel: 0.05, face: underside },
  );
  // The collar starts below the roof at 2.5 and ends at 2.62. The turret's floor is at 2.55 + 0.1
  // = 2.65, so it turns clear of the collar.
  body.lathe('shade', '1.9 2.44, 1.86 2.58, 1.6 2.62', 18, { at: [0, 0, -0.3] });

  for (const side of [-1, 1] as const) {
    // Skirts of thick planks on two rails, the last plank shorter, like a gate that was mended.
    body.block('paint', [0.9, 0.09, 7.3], [side * 2.68, 1.76, -0.05], { bevel: 0.025 });
    for (let plank = 0; plank < 11; plank++) {
      // True for planks 0, 5 and 10. Raising the centre by half of what is cut off keeps every top
      // at 1.79, while the lower edge rises from 0.71 to 0.81.
      const worn = (plank * 7) % 5 === 0 ? 0.1 : 0;
      body.block(
        plank % 3 === 1 ? 'shade' : 'paint',
        [0.12, 1.08 - worn, 0.61],
        [side * 3.1, 1.25 + worn / 2, -3.17 + plank * 0.635],
        { bevel: 0.02 },
      );
    }
    for (const height of [1.02, 1.58]) {
      body.block('shade', [0.07, 0.12, 6.9], [side * 3.19, height, 0], { bevel: 0.012 });
      // The bolts sit on the rail's outer face, 3.19 + 0.035, and the turn takes the side's sign
      // so that the heads point outwards on both sides.
      bolts(body, [side * 3.225, height, -3.1], [side * 3.225, height, 3.1], 6, [0, 0, -side * half], 0.1);
    }
    body.profile('paint', '3.55 1.8, 3.55 1.72, 4.1 1.44, 4.12 1.5', side * 1.8, side * 3.1, { bevel: 0.02 });
    body.profile('trim', '-3.66 1.72, -3.72 1.72, -3.86 1.34, -3.8 1.34', side * 1.84, side * 3.06, { bevel: 0 });
    lantern(body, [side * 2.05, 1.96, 3.86]);
    towHook(body, [side * 1.25, 1.02, 3.76], 1);
    towHook(body, [side * 1.25, 1.05, -3.66], -1);
    body.block(colours.red, [0.2, 0.16, 0.06], [side * 2.2, 2.24, -3.74], { bevel: 0 });
    // Small shuttered windows that the crew shoots from.
    for (const along of [-2.4, 0.5]) {
      body.block(colours.soot, [0.04, 0.16, 0.44], [side * (WALL - 0.02), 2.14, along], { bevel: 0 });
      body.block('accent', [0.05, 0.05, 0.6], [side * (WALL - 0.01), 2.27, along], { bevel: 0 });
      body.block('accent', [0.05, 0.05, 0.6], [side * (WALL - 0.01), 2.01, along], { bevel: 0 });
    }
  }
  // Front: a ram of two beams, the driver's shutter and a horseshoe for luck.
  for (const height of [0.98, 1.3]) body.block(colours.wood, [3.5, 0.24, 0.22], [0, height, 3.92], { bevel: 0.035 });
  for (const side of [-1, 1])
    body.block(colours.darkSteel, [0.14, 0.66, 0.27], [side * 1.5, 1.14, 3.92], { bevel: 0.015 });
  // The front wall goes back 1.18 while it rises 0.78, so this is its angle above the level, about
  // 0.58. Turning a plate by minus this about x tips its top backwards.
  const steep = -Math.atan2(1.18, 0.78) + half;
  body.block('shade', [1.2, 0.5, 0.16], [-0.95, 2.18, 3.13], { turn: [-steep, 0, 0], bevel: 0.03 });
  body.block(colours.glass, [0.8, 0.1, 0.05], [-0.95, 2.2, 3.22], { turn: [-steep, 0, 0], bevel: 0 });
  // Seven pieces from -135 to 135 degrees, with 0 at the top, leave the shoe open below. The
  // factors 0.84 and 0.55 are about the cosine and sine of steep and lay the pieces in one tilted
  // plane, so they must change along with it.
  for (let nail = 0; nail < 7; nail++) {
    const angle = -0.75 * Math.PI + (nail / 6) * 1.5 * Math.PI;
    const [across, up] = [0.2 * Math.sin(angle), 0.23 * Math.cos(angle)];
    body.block(colours.steel, [0.13, 0.08, 0.05], [0.9 + across, 2.16 + up * 0.84, 3.18 - up * 0.55], {
      turn: [-steep, 0, -angle],
      bevel: 0,
    });
  }

  // Rear: the big door, a stovepipe on either side of it, and louvres over the engine.
  barnDoor(body, [0, 1.96, -3.76], 2.9, 1.06, -1);
  for (const side of [-1, 1] as const) {
    // Low enough for the gun to swing over them.
    pipe(body, [side * 1.86, 1.78, -3.92], 0.14, 0.98, [0, 0, 0]);
    body.lathe(colours.darkSteel, '0.24 2.8, 0.03 2.93', 8, { at: [side * 1.86, 0, -3.92] });
    // The struts bridge the gap between the pipe's mouth, 1.78 + 0.98 = 2.76, and the cap at 2.8.
    for (const strut of [-0.1, 0.1]) {
      body.block(colours.darkSteel, [0.03, 0.12, 0.03], [side * 1.86 + strut, 2.78, -3.92], { bevel: 0 });
    }
    for (const height of [1.98, 2.38]) {
      body.block(colours.darkSteel, [0.34, 0.07, 0.34], [side * 1.86, height, -3.86], { bevel: 0 });
    }
    for (let slat = 0; slat < 4; slat++) {
      body.block('shade', [1.0, 0.06, 0.14], [side * 0.62, 2.54, -2.85 - slat * 0.21], { turn: [0.4, 0, 0], bevel: 0 });
    }
  }
  toolbox(body, [2.68, 1.8, -1.5], [1.5, 0.42, 0.6], half);
  toolbox(body, [-2.68, 1.8, 0.7], [1.2, 0.38, 0.6], -half);
  return body;
}

function turret(): Sculptor {
  const body = new Sculptor();
  // Must agree with the turretHalfWidth given in bunkerPlan, which repeats the number.
  const wall = 1.935;
  body.solid(
    'paint',
    bothSides([
      [wall, 0.1, -2.1],
      [wall, 0.1, 1.5],
      [1.3, 0.1, 2.1],
      [wall, EAVES, -2.1],
      [wall, EAVES, 1.5],
      [1.3, EAVES, 2.1],
    ]),
    { bevel: 0.05 },
  );
  // Corner posts and sills show how it is nailed together; the walls between them stay free for the number.
  for (const side of [-1, 1] as const) {
    body.block('shade', [0.12, 0.96, 0.16], [side * 1.92, 0.6, -2.04], { bevel: 0.02 });
    body.block('shade', [0.12, 0.96, 0.16], [side * 1.92, 0.6, 1.42], { bevel: 0.02 });
    body.block('shade', [0.07, 0.1, 3.4], [side * 1.95, 0.18, -0.3], { bevel: 0.012 });
    body.block('accent', [0.05, 0.12, 2.2], [side * 1.945, 0.92, 0.2], { bevel: 0 });
    // Half a roof: a thick sheet with standing seams, its eaves over the wall.
    const lean = Math.atan2(RIDGE - EAVES + 0.04, wall + 0.22);
    // The sheet spans 0.78 in height and 2.155 across, which makes it about 2.29 long at a lean of
    // 0.35. Laid about middle, it runs from 1.10 at the eaves, 0.22 outside the wall, up to 1.88
    // at the ridge.
    const length = Math.hypot(RIDGE - EAVES + 0.04, wall + 0.22);
    const middle: Triple = [(side * (wall + 0.22)) / 2, (RIDGE + EAVES) / 2, -0.12];
    body.block('paint', [length, 0.1, 4.5], middle, { turn: [0, 0, -side * lean], bevel: 0.025 });
    for (let seam = 0; seam < 8; seam++) {
      const along = -2.2 + seam * 0.595;
      body.block('shade', [length, 0.06, 0.07], [middle[0] + side * 0.03, middle[1] + 0.07, along], {
        turn: [0, 0, -side * lean],
        bevel: 0,
        face: underside,
      });
    }
    // The boards close the cut ends of the roof sheet, which lie at z = -2.37 and 2.13.
    body.block('accent', [length, 0.2, 0.06], [middle[0], middle[1] - 0.03, -2.4], {
      turn: [0, 0, -side * lean],
      bevel: 0.012,
    });
    body.block('accent', [length, 0.2, 0.06], [middle[0], middle[1] - 0.03, 2.15], {
      turn: [0, 0, -side * lean],
      bevel: 0.012,
    });
  }
  body.solid(
    'paint',
    bothSides([
      [wall - 0.05, EAVES - 0.05, -2.08],
      [wall - 0.05, EAVES - 0.05, 1.9],
      [0.02, RIDGE - 0.06, -2.08],
      [0.02, RIDGE - 0.06, 1.9],
    ]),
    { bevel: 0 },
  );
  // Covers the joint where the two sheets meet, and reaches 0.03 past them at either end.
  body.block('shade', [0.3, 0.1, 4.56], [0, RIDGE + 0.04, -0.12], { bevel: 0.03 });

  // The gun looks out of the gable through a heavy shield.
  body.lathe(['shade', 'paint', 'shade'], '0 -0.7, 0.54 -0.7, 0.54 0.7, 0 0.7', 14, {
    at: [0, 0.7, 2.0],
    turn: [0, 0, half],
  });
  // The cheeks begin at 0.7, exactly where the drum between them ends.
  for (const side of [-1, 1] as const) {
    body.profile('paint', '1.5 0.1, 2.5 0.26, 2.62 0.7, 2.46 1.16, 1.5 1.3', side * 0.7, side * 0.98, { bevel: 0.045 });
    bolts(body, [side * 0.99, 0.4, 2.3], [side * 0.99, 1.0, 2.3], 3, [0, 0, -side * half], 0.1);
  }

  // Hay door in the rear gable, with its beam and hook.
  barnDoor(body, [0, 0.72, -2.14], 1.5, 0.92, -1);
  body.block(colours.wood, [0.14, 0.16, 0.7], [0, 1.58, -2.6], { bevel: 0.02 });
  // The rope runs 0.02 into both the beam above and the hook below, so that neither joint shows a
  // gap.
  body.lathe(colours.darkSteel, '0.02 1.14, 0.02 1.52', 4, { at: [0, 0, -2.86] });
  body.block(colours.red, [0.07, 0.16, 0.16], [0, 1.08, -2.84], { bevel: 0.015 });

  // The commander's dormer, the stove's chimney, and a weathercock that nobody asked about.
  body.lathe(['paint', 'paint', 'shade'], '0.62 1.2, 0.58 1.84, 0.5 1.88', 10, { at: [-0.95, 0, -0.5] });
  for (let eye = 0; eye < 3; eye++) {
    // Yaws of -0.75, 0 and 0.75. Sine goes to x and cosine to z, so 0 looks straight ahead and
    // each periscope faces away from the dormer's middle.
    const yaw = (eye - 1) * 0.75;
    periscope(body, [-0.95 + Math.sin(yaw) * 0.52, 1.62, -0.5 + Math.cos(yaw) * 0.52], yaw, 0.85);
  }
  hatch(body, [-0.95, 1.86, -0.5], 0.42);
  pipe(body, [1.15, 1.3, -1.2], 0.13, 1.1, [0, 0, 0], colours.rust);
  body.lathe(colours.darkSteel, '0.24 2.46, 0.03 2.62', 8, { at: [1.15, 0, -1.2] });
  weathercock(body, [0, RIDGE + 0.08, 1.5]);
  aerial(body, [1.5, 1.3, 0.6], 2.4);
  return body;
}

function weathercock(body: Sculptor, at: Triple): void {
  // Points are z and y from the foot of the post. Each sheet is 0.05 thick around x = 0, so the
  // bird is seen from the side and its arrow points to the front.
  const sheet = (points: string, coat: Coat): void => {
    body.profile(coat, points, -0.025, 0.025, { at, bevel: 0 });
  };
  body.lathe(colours.darkSteel, '0.09 0, 0.03 0.12, 0.025 0.5, 0 0.52', 5, { at });
  sheet('-0.42 0.34, 0.42 0.34, 0.42 0.38, -0.42 0.38', colours.darkSteel);
  sheet('0.4 0.26, 0.62 0.36, 0.4 0.46', colours.darkSteel);
  sheet('-0.2 0.5, 0.08 0.46, 0.24 0.6, 0.2 0.82, 0.08 0.7, -0.16 0.68', 'accent');
  sheet('-0.14 0.54, -0.1 0.7, -0.34 0.94, -0.44 0.8, -0.4 0.66', 'accent');
  sheet('0.1 0.72, 0.24 0.7, 0.26 0.92, 0.14 0.94', 'accent');
  sheet('0.12 0.92, 0.27 0.9, 0.28 1.02, 0.2 0.97, 0.13 1.03', colours.red);
  sheet('0.25 0.82, 0.36 0.84, 0.25 0.88', colours.red);
}

function gun(): Sculptor {
  const body = new Sculptor();
  body.lathe(
    ['shade', 'paint', 'shade', 'paint', 'shade', 'paint', 'shade', 'paint'],
    '0.34 0.1, 0.34 1.3, 0.26 1.45, 0.24 2.5, 0.3 2.55, 0.3 2.85, 0.235 2.9, 0.22 4.68',
    14,
    { turn: [half, 0, 0] },
  );
  // Each band is slightly wider than the barrel beneath it, which measures about 0.251 at 1.9 and
  // 0.229 at 3.6. A smaller radius would sink into the paint.
  for (const along of [1.9, 3.6])
    body.lathe(
      'accent',
      [
        [0.255, along],
        [0.25, along + 0.12],
      ],
      14,
      { turn: [half, 0, 0] },
    );
  muzzleBrake(body, 0.3);
  return body;
}

/**
 * Every call sculpts new bodies, but the gear object is shared between the plans.
 */
export function bunkerPlan(): TankPlan {
  return { hull: hull(), turret: turret(), gun: gun(), gear, hullHalfWidth: WALL, turretHalfWidth: 1.935 };
}
