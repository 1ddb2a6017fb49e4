import { aerial, bolts, colours, hatch, lamp, periscope, pipe, toolbox, towHook } from './fittings.ts';
import type { GearPlan } from './running-gear.ts';
import { bothSides, Sculptor, storey, underside } from './sculptor.ts';
import type { TankPlan } from './tank-model.ts';

const half = Math.PI / 2;

/** Four big wheels on the ground and a small one that lifts the nose. */
const gear: GearPlan = {
  x: 1.9,
  width: 0.84,
  wheels: [-2.72, -1.39, -0.06, 1.27, 2.6].map((z) => ({ z, y: 0.8, radius: 0.605 })),
  hidden: 0.4,
  spokes: 5,
};

function hull(): Sculptor {
  const body = new Sculptor();
  body.profile('shade', '-3.1 1.1, -2.7 0.62, 2.3 0.58, 3.38 1.12, 3.4 1.22, 2.6 1.6, -3.2 1.62', -1.42, 1.42, {
    bevel: 0.05,
  });
  // One long wedge: knife edges at the sides, the highest point under the turret, a fast back.
  body.solid(
    'paint',
    bothSides(
      '1.0 1.14 3.52, 1.42 1.3 3.3, 2.0 1.66 2.3, 2.04 1.66 -3.2, 1.98 1.8 -3.42, 1.2 2.48 0.5, 1.2 2.48 -1.2, 1.25 1.96 -3.3',
    ),
    { bevel: 0.045, face: underside },
  );
  body.lathe('shade', '1.08 2.36, 1.04 2.56, 0.9 2.62', 16, { at: [0, 0, -0.3] });

  // Two racing stripes run up the glacis, with the driver's slit between them.
  const slope = Math.atan2(1.18, 2.8);
  for (const side of [-1, 1])
    body.block('accent', [0.2, 0.02, 2.6], [side * 0.62, 1.872, 1.95], { turn: [slope, 0, 0], bevel: 0 });
  body.block('shade', [0.8, 0.2, 0.5], [0, 2.05, 1.6], { turn: [slope, 0, 0], bevel: 0.04 });
  body.block(colours.glass, [0.6, 0.1, 0.03], [0, 2.04, 1.86], { turn: [0.15, 0, 0], bevel: 0 });

  for (const side of [-1, 1] as const) {
    // Short wings over the tracks, cut away in the middle so that the wheels show.
    body.profile('paint', '-3.3 1.6, -3.3 1.66, 2.15 1.66, 3.3 1.52, 3.3 1.47, 2.15 1.6', side * 1.42, side * 2.36, {
      bevel: 0.015,
    });
    body.profile('paint', '2.5 1.64, 3.32 1.52, 3.3 1.28, 2.75 1.36', side * 2.32, side * 2.38, { bevel: 0.015 });
    body.profile('paint', '-3.32 1.66, -2.3 1.66, -2.5 1.4, -3.34 1.36', side * 2.32, side * 2.38, { bevel: 0.015 });
    body.profile('trim', '-3.28 1.62, -3.34 1.62, -3.42 1.36, -3.37 1.36', side * 1.5, side * 2.34, { bevel: 0 });

    lamp(body, [side * 1.6, 1.78, 2.72], 0.17);
    lamp(body, [side * 1.22, 1.74, 2.96], 0.12);
    towHook(body, [side * 0.75, 1.02, 3.3], 1);
    bolts(body, [side * 1.66, 2.0, -0.6], [side * 1.66, 2.0, 1.1], 4, [0, 0, -side * 0.77]);

    // Side pipes in bright steel, hot-rod fashion, ending beside the tail.
    pipe(body, [side * 2.12, 1.82, -0.9], 0.12, 2.5, [-half, 0, 0], colours.steel);
    for (let stub = 0; stub < 4; stub++) {
      pipe(body, [side * 1.72, 2.02, -1.0 - stub * 0.34], 0.07, 0.46, [0.1, 0, -side * 2.05], colours.wornSteel);
    }

    // Turbine outlets and lamps in the tail.
    body.lathe(
      ['shade', colours.steel, colours.soot, colours.rust],
      '0.36 0, 0.36 0.3, 0.29 0.3, 0.24 0.06, 0 0.06',
      12,
      { at: [side * 0.62, 1.72, -3.3], turn: [-half, 0, 0] },
    );
    body.block(colours.red, [0.44, 0.09, 0.05], [side * 1.52, 1.76, -3.43], { bevel: 0 });
    body.block(colours.lamp, [0.12, 0.09, 0.05], [side * 1.16, 1.76, -3.43], { bevel: 0 });
    towHook(body, [side * 0.62, 1.14, -3.14], -1);

    // The rear wing stands on two struts.
    body.profile('shade', '-2.45 2.1, -3.0 2.0, -3.5 2.91, -3.15 2.86', side * 1.12, side * 1.18, { bevel: 0.01 });
    body.profile('accent', '-2.95 2.74, -3.0 2.94, -3.72 3.12, -3.72 2.76', side * 1.78, side * 1.84, { bevel: 0.012 });
  }
  body.profile('paint', '-3.02 2.8, -3.02 2.86, -3.3 2.94, -3.7 3.04, -3.7 2.99, -3.3 2.84', -1.78, 1.78, {
    bevel: 0.015,
  });
  body.profile('accent', '-3.55 3.01, -3.55 3.032, -3.7 3.07, -3.72 3.04', -1.5, 1.5, { bevel: 0 });

  // Engine cover with a scoop that gulps air over the turret's tail.
  body.profile('paint', '-1.7 2.2, -1.7 2.64, -2.75 2.36, -2.95 2.0', -0.62, 0.62, { bevel: 0.05 });
  body.block(colours.soot, [1.0, 0.18, 0.04], [0, 2.5, -1.69], { bevel: 0 });
  for (const fin of [-0.3, 0, 0.3]) body.block('shade', [0.05, 0.2, 0.06], [fin, 2.5, -1.68], { bevel: 0 });
  for (const side of [-1, 1]) {
    for (let slat = 0; slat < 5; slat++) {
      body.block('shade', [0.5, 0.05, 0.13], [side * 0.95, 2.32 - slat * 0.052, -1.85 - slat * 0.22], {
        turn: [0.5, 0, 0],
        bevel: 0,
      });
    }
  }
  return body;
}

function turret(): Sculptor {
  const body = new Sculptor();
  const wall = '0.95 -1.56, 1.29 -1.36, 1.29 0.2, 0.5 1.62';
  body.solid(
    'paint',
    [
      ...storey('0.7 -1.2, 0.95 -1.0, 0.95 0.15, 0.4 1.35', 0.05),
      ...storey(wall, 0.42),
      ...storey(wall, 0.74),
      ...storey('0.6 -1.25, 0.8 -1.05, 0.8 0, 0.36 0.9', 0.92),
    ],
    { bevel: 0.04 },
  );
  body.lathe(['shade', 'paint', 'shade'], '0 -0.42, 0.36 -0.42, 0.36 0.42, 0 0.42', 12, {
    at: [0, 0.7, 1.62],
    turn: [0, 0, half],
  });
  for (const side of [-1, 1] as const) {
    body.profile('paint', '1.0 0.36, 1.86 0.5, 1.94 0.74, 1.76 0.96, 1.0 0.94', side * 0.42, side * 0.58, {
      bevel: 0.03,
    });
    body.block('accent', [0.02, 0.13, 1.0], [side * 1.292, 0.58, -0.28], { bevel: 0 });
    for (let tube = 0; tube < 2; tube++) {
      body.lathe(['shade', 'shade', colours.soot], '0.09 0, 0.09 0.34, 0.065 0.34, 0 0.28', 7, {
        at: [side * (1.08 - tube * 0.13), 0.58, 0.66 + tube * 0.24],
        turn: [1.1, side * 0.6, 0],
      });
    }
  }
  hatch(body, [-0.34, 0.91, -0.42], 0.4);
  periscope(body, [-0.34, 0.91, 0.16], 0, 0.9);
  periscope(body, [0.26, 0.9, 0.3], 0.3, 0.9);
  // The lookout's sight on its mast, and a box for the crew's belongings at the back.
  body.block('paint', [0.32, 0.26, 0.4], [0.46, 1.1, -0.3], { bevel: 0.04 });
  body.block(colours.glass, [0.22, 0.14, 0.03], [0.46, 1.11, -0.09], { bevel: 0 });
  body.block('shade', [0.16, 0.14, 0.16], [0.46, 0.95, -0.3], { bevel: 0 });
  toolbox(body, [0, 0.4, -1.76], [1.3, 0.36, 0.42], Math.PI);
  aerial(body, [0.78, 0.86, -1.02], 3.3);
  aerial(body, [-0.78, 0.86, -1.02], 2.3);
  // A pennant near the tip, blown back.
  body.solid('accent', '0.78 3.43 -1.28, 0.78 3.93 -1.33, 0.8 3.67 -2.15, 0.76 3.67 -2.15, 0.8 3.45 -1.28', {
    bevel: 0,
  });
  return body;
}

function gun(): Sculptor {
  const body = new Sculptor();
  body.lathe(
    ['shade', 'paint', 'shade', 'paint', 'accent', 'paint'],
    '0.2 0.1, 0.2 0.9, 0.13 1.05, 0.12 3.9, 0.12 4.1, 0.115 4.76',
    10,
    { turn: [half, 0, 0] },
  );
  // A slotted sleeve in place of a heavy brake.
  body.lathe(
    ['shade', 'shade', 'shade', colours.soot, colours.soot],
    '0.11 4.7, 0.18 4.78, 0.18 5.38, 0.11 5.38, 0.1 5.2, 0 5.1',
    10,
    { turn: [half, 0, 0] },
  );
  for (const side of [-1, 1]) {
    for (const along of [4.94, 5.2])
      body.block(colours.soot, [0.03, 0.14, 0.12], [side * 0.172, 0, along], { bevel: 0 });
  }
  return body;
}

export function scoutPlan(): TankPlan {
  return { hull: hull(), turret: turret(), gun: gun(), gear, hullHalfWidth: 2.02, turretHalfWidth: 1.29 };
}
