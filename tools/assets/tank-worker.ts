/*
 * Builds the work-vehicle tank as a TankPlan, and lends its muzzle brake to the bunker tank as
 * well. The hull stands in the rig's frame, the turret counts from its ring and the gun from its
 * trunnions, so each can be shaped without regard to where tankScene places it. Each builder fills
 * a Sculptor of its own, partly through fittings that add to the body they are given. Many
 * positions rest on the surface of a neighbouring piece, so moving a plate means moving what
 * stands on it.
 */
import {
  aerial,
  bolts,
  can,
  colours,
  grille,
  hatch,
  lamp,
  periscope,
  pickaxe,
  pipe,
  shovel,
  toolbox,
  towHook,
} from './fittings.ts';
import type { GearPlan } from './running-gear.ts';
import { Sculptor, storey, underside } from './sculptor.ts';
import type { TankPlan } from './tank-model.ts';

/**
 * A quarter turn in radians, used to lay upright lathe profiles along z or x and to turn fittings
 * to the sides.
 */
const half = Math.PI / 2;
/** Of the turret, from its ring. */
const ROOF = 1.38;

/**
 * Read as middle and full width, the track lies between 1.63 and 2.67: outside the tub at 1.55 and
 * inside the mudguard's lip at 2.71.
 */
const gear: GearPlan = {
  x: 2.15,
  width: 1.04,
  wheels: [-2.85, -1.425, 0, 1.425, 2.85].map((z) => ({ z, y: 0.82, radius: 0.625 })),
  hidden: 0.45,
  spokes: 6,
};

function hull(): Sculptor {
  const body = new Sculptor();
  // The tub between the tracks, and the upper hull that reaches over them; one glacis runs through both.
  body.profile('shade', '-3.3 1.05, -2.75 0.52, 2.55 0.5, 3.5 1.14, 3.52 1.28, 2.9 1.72, -3.45 1.7', -1.55, 1.55, {
    bevel: 0.05,
    // Paints the slope from (3.52, 1.28) to (2.9, 1.72), whose normal is about z 0.58 and y 0.82.
    // The nose plates below it face level or downwards and fail the test on y, and the deck fails
    // the one on z, so they get no paint from here.
    face: (normal) => (normal.z > 0.5 && normal.y > 0.3 ? 'paint' : undefined),
  });
  body.solid(
    'paint',
    [-1, 1].flatMap((side) => [
      [side * 2.13, 1.68, -3.5] as const,
      [side * 2.13, 1.68, 2.95] as const,
      [side * 2.13, 1.95, -3.52] as const,
      [side * 2.13, 1.95, 2.57] as const,
      [side * 1.9, 2.5, 1.79] as const,
      [side * 1.9, 2.5, -1.3] as const,
      [side * 1.9, 2.4, -3.38] as const,
    ]),
    { bevel: 0.05, face: underside },
  );
  // Ends at 2.6, while the turret's lowest storey starts at 2.55 + 0.08 = 2.63, so the two do not
  // touch when the turret turns.
  body.lathe('shade', '1.62 2.4, 1.58 2.56, 1.4 2.6', 18, { at: [0, 0, -0.3] });

  // Glacis: driver's visor, a spare track and a stencilled plate.
  const slope = -0.617;
  // The glacis falls 0.44 over 0.62, an angle of 0.617. Upright plates such as this one take the
  // angle with a minus, which leans their tops back; plates lying flat on the slope take it with a
  // plus, which dips their front edge.
  body.block('shade', [1.0, 0.34, 0.2], [-0.9, 2.2, 2.36], { turn: [slope, 0, 0], bevel: 0.03 });
  body.block(colours.glass, [0.62, 0.1, 0.04], [-0.9, 2.24, 2.47], { turn: [slope + 0.3, 0, 0], bevel: 0 });
  for (let shoe = 0; shoe < 4; shoe++) {
    body.block('trim', [0.34, 0.09, 0.72], [0.3 + shoe * 0.38, 1.9, 2.71], { turn: [0.617, 0, 0], bevel: 0.02 });
    // The rib is moved 0.05 up and 0.04 forward, roughly square to the slope, so that it stands
    // out of the shoe and does not slide along it.
    body.block(colours.wornSteel, [0.34, 0.05, 0.14], [0.3 + shoe * 0.38, 1.95, 2.75], {
      turn: [0.617, 0, 0],
      bevel: 0,
    });
  }
  body.block('accent', [0.14, 0.02, 1.5], [-0.05, 1.93, 2.64], { turn: [0.617, 0, 0], bevel: 0 });

  for (const side of [-1, 1] as const) {
    // Mudguards with a lip that hides the upper run of the track.
    body.block('paint', [0.72, 0.06, 6.5], [side * 2.4, 1.7, -0.3], { bevel: 0.02, face: underside });
    body.block('paint', [0.06, 0.3, 6.3], [side * 2.74, 1.57, -0.3], { bevel: 0.02 });
    body.profile('paint', '2.9 1.73, 2.9 1.67, 3.62 1.42, 3.62 1.48', side * 1.62, side * 2.77, { bevel: 0.015 });
    body.profile('trim', '3.6 1.46, 3.66 1.44, 3.74 1.26, 3.7 1.24', side * 1.66, side * 2.74, { bevel: 0 });
    body.profile('paint', '-3.5 1.73, -3.5 1.67, -3.9 1.5, -3.9 1.56', side * 1.62, side * 2.77, { bevel: 0.015 });
    body.profile('trim', '-3.88 1.55, -3.92 1.53, -3.96 1.24, -3.92 1.24', side * 1.66, side * 2.74, { bevel: 0 });
    // Stands 0.015 proud of the hull's side at 2.13, and keeps to the upright strip between 1.68
    // and 1.95.
    body.block('accent', [0.02, 0.12, 5.4], [side * 2.135, 1.82, -0.5], { bevel: 0 });

    // Headlamps behind guards that stand on the glacis.
    lamp(body, [side * 1.75, 2.02, 2.84], 0.23);
    for (const across of [1.46, 2.04]) {
      body.block(colours.darkSteel, [0.05, 0.66, 0.05], [side * across, 1.98, 2.98], { bevel: 0 });
    }
    // The bar's length is the 0.58 between the posts plus one post's thickness, so its ends are
    // flush with their outer faces.
    body.block(colours.darkSteel, [0.63, 0.05, 0.05], [side * 1.75, 2.31, 2.98], { bevel: 0 });
    towHook(body, [side * 1.15, 1.08, 3.46], 1);
    towHook(body, [side * 1.15, 1.2, -3.5], -1);

    // Mufflers lie on the rear of the mudguards, their pipes turned up.
    body.lathe([colours.rust, colours.rust, colours.rust], '0 0, 0.2 0.03, 0.2 1.12, 0 1.15', 8, {
      at: [side * 2.4, 1.97, -3.3],
      turn: [half, 0, 0],
    });
    // The brackets fill the height from the mudguard's top at 1.73 to the muffler's axis at 1.97,
    // so the muffler rests in them.
    body.block('shade', [0.46, 0.24, 0.08], [side * 2.4, 1.85, -2.5], { bevel: 0 });
    body.block('shade', [0.46, 0.24, 0.08], [side * 2.4, 1.85, -3.1], { bevel: 0 });
    pipe(body, [side * 2.4, 2.0, -3.24], 0.09, 0.62, [-0.5, 0, 0]);
    body.block(colours.red, [0.2, 0.13, 0.05], [side * 1.85, 2.12, -3.53], { bevel: 0 });
    body.block(colours.lamp, [0.11, 0.13, 0.05], [side * 1.68, 2.12, -3.53], { bevel: 0 });
    bolts(body, [side * 2.14, 2.0, -3.1], [side * 2.14, 2.0, 2.2], 8, [0, 0, -side * half]);
  }
  // The base is the mudguard's top, 1.7 + 0.03. After the quarter turn the first size runs along
  // the hull, and the sign turns boxes on the two sides opposite ways.
  toolbox(body, [-2.41, 1.73, 0.9], [1.5, 0.44, 0.58], -half);
  toolbox(body, [-2.41, 1.73, -0.8], [1.1, 0.36, 0.54], -half);
  toolbox(body, [2.41, 1.73, -1.6], [1.2, 0.42, 0.56], half);
  shovel(body, [2.42, 1.73, 1.95]);
  pickaxe(body, [2.42, 1.73, 0.05]);

  // Engine deck and rear plate.
  grille(body, [0.85, 2.43, -2.5], 1.45, 1.3, 6);
  grille(body, [-0.85, 2.43, -2.5], 1.45, 1.3, 6);
  body.block('paint', [2.1, 0.62, 0.08], [0, 2.0, -3.5], { bevel: 0.03, turn: [0.12, 0, 0] });
  for (let rib = 0; rib < 4; rib++) {
    // The rear plate is tilted by 0.12, so each rib, 0.13 higher than the last, also moves 0.016
    // forward to stay on its face.
    body.block('shade', [1.8, 0.06, 0.06], [0, 1.82 + rib * 0.13, -3.57 + rib * 0.016], { bevel: 0 });
  }
  body.lathe(['trim', 'trim', 'trim', 'paint', 'shade'], '0 0, 0.5 0, 0.52 0.2, 0.36 0.22, 0.3 0.14, 0 0.14', 12, {
    at: [0, 1.2, -3.36],
    turn: [-half, 0, 0],
  });
  return body;
}

function turret(): Sculptor {
  const body = new Sculptor();
  // Pairs of x and z. Using the same outline at 0.36 and 0.84 makes the walls upright between
  // those heights; the storeys below and above are drawn in. Its widest x, 1.6125, is what
  // turretHalfWidth in workerPlan rounds to 1.61.
  const wall = '1.36 -1.8, 1.6125 -1.66, 1.6125 0.5, 0.95 1.72';
  body.solid(
    'paint',
    [
      ...storey('1.26 -1.7, 1.5 -1.5, 1.5 0.45, 0.9 1.6', 0.08),
      ...storey(wall, 0.36),
      ...storey(wall, 0.84),
      ...storey('1.08 -1.56, 1.28 -1.36, 1.28 0.3, 0.74 1.14', ROOF),
    ],
    { bevel: 0.05 },
  );
  // The drum that the gun turns in, between two cheeks.
  body.lathe(['shade', 'paint', 'shade'], '0 -0.62, 0.5 -0.62, 0.5 0.62, 0 0.62', 14, {
    at: [0, 0.7, 1.72],
    turn: [0, 0, half],
  });
  for (const side of [-1, 1] as const) {
    // The cheeks start at 0.62, where the drum ends.
    body.profile('paint', '1.1 0.22, 2.12 0.4, 2.2 0.74, 2.0 1.1, 1.1 1.22', side * 0.62, side * 0.84, { bevel: 0.04 });
    body.block(colours.darkSteel, [0.05, 0.05, 1.5], [side * 1.5, 1.02, -0.4], { bevel: 0, turn: [0, 0, side * 0.4] });
    for (const along of [-1.1, 0.3]) {
      body.block(colours.darkSteel, [0.16, 0.05, 0.05], [side * 1.45, 1.0, along], { bevel: 0 });
    }
    // Smoke launchers.
    for (let tube = 0; tube < 3; tube++) {
      // Each tube sits 0.13 further in and 0.24 further forward than the last, which is the slant
      // of the turret's front corner, so the row runs parallel to the wall.
      body.lathe(['shade', 'shade', colours.soot], '0.1 0, 0.1 0.36, 0.075 0.36, 0 0.3', 7, {
        at: [side * (1.38 - tube * 0.13), 0.5 + tube * 0.02, 1.02 + tube * 0.24],
        turn: [1.05, side * 0.5, 0],
      });
    }
    body.block('accent', [0.02, 0.1, 1.35], [side * 1.615, 0.66, -0.2], { bevel: 0 });
  }
  // Commander's cupola with its ring of periscopes, the loader's hatch, a work lamp and the flashing beacon.
  body.lathe(['paint', 'paint', 'shade'], '0.68 0, 0.62 0.36, 0.52 0.4', 12, { at: [-0.56, ROOF - 0.02, -0.5] });
  // Yaws from -1.24 to 1.24 in steps of 0.62, with 0 to the front. The position and the turn use
  // the same yaw, so each periscope looks straight out from the cupola.
  for (let eye = 0; eye < 5; eye++) {
    const yaw = (eye - 2) * 0.62;
    periscope(body, [-0.56 + Math.sin(yaw) * 0.54, ROOF + 0.19, -0.5 + Math.cos(yaw) * 0.54], yaw, 0.8);
  }
  // Sunk 0.02 into the cupola's top at ROOF + 0.38, so no gap shows beneath it.
  hatch(body, [-0.56, ROOF + 0.36, -0.5], 0.44);
  hatch(body, [0.56, ROOF, -0.55], 0.44, 'paint', Math.PI);
  periscope(body, [0.5, ROOF, 0.35]);
  lamp(body, [0.94, ROOF + 0.26, 0.42], 0.27);
  body.lathe(['shade', colours.amber, colours.amber], '0.15 0, 0.13 0.08, 0.12 0.26, 0 0.33', 8, {
    at: [0.98, ROOF - 0.02, -1.16],
  });
  aerial(body, [-1.05, ROOF - 0.04, -1.3], 2.6);

  // The basket at the rear with what the crew lives on.
  body.block('shade', [2.3, 0.08, 0.78], [0, 0.34, -2.12], { bevel: 0.02 });
  for (const side of [-1, 1]) body.block('shade', [0.06, 0.5, 0.78], [side * 1.14, 0.58, -2.12], { bevel: 0.015 });
  body.block('shade', [2.3, 0.07, 0.06], [0, 0.82, -2.5], { bevel: 0.015 });
  body.block('shade', [2.3, 0.07, 0.06], [0, 0.58, -2.5], { bevel: 0.015 });
  for (const along of [-0.6, 0, 0.6]) body.block('shade', [0.06, 0.44, 0.05], [along, 0.58, -2.5], { bevel: 0 });
  // The cans and the box stand at 0.38, the upper face of the basket's floor.
  for (const along of [-0.88, -0.6, -0.32]) can(body, [along, 0.38, -2.14], 0);
  toolbox(body, [0.46, 0.38, -2.12], [1.0, 0.44, 0.6], Math.PI, colours.wood);
  // A rolled tarpaulin on top, tied down with two straps.
  body.lathe(colours.canvas, '0 -1.04, 0.27 -1, 0.27 1, 0 1.04', 9, { at: [0, 1.12, -2.12], turn: [0, 0, half] });
  // The straps have a radius of 0.285 against the roll's 0.27, so they lie on the canvas.
  for (const along of [-0.6, 0.6]) {
    body.lathe(colours.wood, '0.285 -0.05, 0.285 0.05', 9, { at: [along, 1.12, -2.12], turn: [0, 0, half] });
  }
  return body;
}

function gun(): Sculptor {
  const body = new Sculptor();
  body.lathe(
    ['shade', 'paint', 'shade', 'paint', 'shade', 'paint', 'shade', 'paint'],
    '0.25 0.1, 0.25 1.05, 0.18 1.2, 0.165 2.6, 0.23 2.66, 0.23 3.3, 0.155 3.36, 0.14 4.68',
    12,
    { turn: [half, 0, 0] },
  );
  // The barrel ends at 4.68 and the brake begins at 4.64, so they overlap and the joint stays
  // closed.
  muzzleBrake(body, 0.24);
  return body;
}

/** Two baffles and a mouth, 0.76 m across. */
export function muzzleBrake(body: Sculptor, radius: number): void {
  // The profile runs out over the sleeve, turns in at the mouth and goes back down to a closed
  // floor at 5.1, with the inside in soot. With a radius of 0.3 the mouth is 0.186 wide from its
  // middle. The front at 5.38 stays just behind the MuzzleTip node at 5.4.
  body.lathe(
    ['shade', 'shade', 'shade', colours.soot, colours.soot],
    [
      [0.14, 4.64],
      [radius, 4.7],
      [radius, 5.38],
      [radius * 0.62, 5.38],
      [radius * 0.56, 5.2],
      [0, 5.1],
    ],
    12,
    { turn: [half, 0, 0] },
  );
  // Four wedges, two to a side, start at the axis inside the sleeve and narrow outwards. Their
  // outer ends lie further back: for 5.18 the root spans 5.08 to 5.28 and the tip 5.04 to 5.14.
  // The reach of 0.38 is fixed, so the radius must stay below it for the baffles to show.
  for (const side of [-1, 1]) {
    for (const along of [4.84, 5.18]) {
      body.solid(
        'shade',
        [
          [0, -0.2, along - 0.1],
          [0, 0.2, along - 0.1],
          [0, -0.2, along + 0.1],
          [0, 0.2, along + 0.1],
          [side * 0.38, -0.13, along - 0.14],
          [side * 0.38, 0.13, along - 0.14],
          [side * 0.38, -0.13, along - 0.04],
          [side * 0.38, 0.13, along - 0.04],
        ],
        { bevel: 0.015 },
      );
    }
  }
}

/**
 * The half widths repeat the upper hull's side and the turret's wall, and have to follow when
 * those shapes change.
 */
export function workerPlan(): TankPlan {
  return { hull: hull(), turret: turret(), gun: gun(), gear, hullHalfWidth: 2.13, turretHalfWidth: 1.61 };
}
