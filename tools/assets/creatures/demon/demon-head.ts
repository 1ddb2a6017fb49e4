/*
 * Builds the demon's head: a skull with eyes, nostrils, teeth and spikes, a separate jaw that can
 * drop on its own bone, and two ringed horns. Skull and jaw are each meshed first and then given
 * their thorns, because a thorn goes on the piece added last. Parts off the midline are written
 * for the left and mirrored by side.
 */
import { SIDES } from '../kit/armature.ts';
import { gradient, shaded } from '../kit/paint.ts';
import type { Skin } from '../kit/skin.ts';
import { profile, tube } from '../kit/tubes.ts';
import { addPiece, addThorn, CRUST, HORN, MAGMA, mirrored, RED_HOT, STONE, stone } from './basalt.ts';
import { HEAD, LEFT_EYE } from './demon-skeleton.ts';

/**
 * Takes the place of the default cell of 0.009. `addPiece` scales the stone's relief with the cell
 * too, so the face is smoother as well as finer: the noise is multiplied by 0.0065 and not by
 * 0.0117.
 */
const FINE_CELL = 0.005;
const TOOTH = gradient(HORN, HORN);
/**
 * A fire of 0.06 lies below the 0.1 where seams begin in the finish, so the face gets no glowing
 * cracks.
 */
const FACE = [0.85, 0.9, 0.88, 0.06] as const;

export function addHead(skin: Skin): void {
  addSkull(skin);
  addJaw(skin);
  for (const side of SIDES) {
    const path = [
      [0.07, 2.04, 0.37],
      [0.2, 2.1, 0.3],
      [0.33, 2.1, 0.33],
      [0.39, 2.2, 0.44],
      [0.33, 2.33, 0.53],
      [0.24, 2.41, 0.54],
    ];
    const rings = 17;
    // Of the 17 rings the odd ones are ridges, wider and lighter. The last wide one is ring 11, at
    // 11 / 16 = 0.69; beyond 0.7 the tip tapers evenly, though its paint goes on alternating.
    const isRidge = (share: number): boolean => Math.round(share * (rings - 1)) % 2 === 1;
    tube(skin, {
      bone: HEAD,
      path: path.map(([x, y, z]) => [side * x!, y!, z!]),
      radii: profile(rings, (share) => 0.074 * (1 - share ** 1.5) * (isRidge(share) && share < 0.7 ? 1.08 : 0.94)),
      paint: (share) => shaded(gradient(CRUST, CRUST, CRUST, HORN, HORN, RED_HOT)(share), isRidge(share) ? 1 : 0.6),
      sides: 6,
    });
  }
}

function addSkull(skin: Skin): void {
  const skull = stone(FACE);
  skull.add(HEAD, [
    [0, 2, 0.33, 0.115],
    [0, 2, 0.4, 0.105],
  ]);
  skull.add(
    HEAD,
    [
      [0, 1.95, 0.45, 0.075],
      [0, 1.925, 0.55, 0.052],
    ],
    { blend: 0.025, squash: [1.2, 0.7, 1] },
  );
  skull.add(
    HEAD,
    [
      [0, 2.09, 0.42, 0.025],
      [0, 2, 0.51, 0.018],
      [0, 1.955, 0.575, 0.02],
    ],
    { paint: CRUST },
  );
  for (const side of SIDES) {
    skull.add(HEAD, mirrored(side, [0.12, 1.97, 0.37, 0.03], [0.108, 1.95, 0.46, 0.028], [0.06, 1.935, 0.54, 0.018]), {
      blend: 0.008,
    });
    skull.cut(mirrored(side, [...LEFT_EYE, 0.032]), { paint: MAGMA, blend: 0.008 });
    // The brow hangs over the inner half of the eye: that is the scowl.
    skull.add(
      HEAD,
      mirrored(side, [0.018, 1.988, 0.533, 0.017], [0.066, 2.022, 0.522, 0.026], [0.132, 2.058, 0.46, 0.027]),
      { paint: CRUST, blend: 0.006 },
    );
    skull.cut(mirrored(side, [0.022, 1.945, 0.598, 0.012], [0.03, 1.962, 0.575, 0.01]), { paint: MAGMA, blend: 0.005 });
  }
  skull.cut(
    [
      [0, 1.87, 0.4, 0.06],
      [0, 1.872, 0.54, 0.038],
    ],
    { paint: MAGMA },
  );
  addPiece(skin, skull, 900, FINE_CELL);
  for (const side of SIDES) {
    addThorn(
      skin,
      HEAD,
      side,
      0.016,
      [
        [0.048, 1.915, 0.565],
        [0.054, 1.86, 0.582],
        [0.048, 1.805, 0.57],
      ],
      TOOTH,
    );
    // Places in x and z of the small teeth, which are 0.052 long, about half the fang's 0.11.
    for (const [x, z] of [
      [0.016, 0.59],
      [0.064, 0.53],
      [0.072, 0.495],
      [0.078, 0.46],
    ] as const) {
      addThorn(
        skin,
        HEAD,
        side,
        0.012,
        [
          [x, 1.91, z],
          [x, 1.858, z + 0.004],
        ],
        TOOTH,
      );
    }
    addThorn(skin, HEAD, side, 0.024, [
      [0.045, 2.07, 0.44],
      [0.06, 2.15, 0.44],
      [0.07, 2.21, 0.38],
    ]);
    addThorn(skin, HEAD, side, 0.028, [
      [0.11, 1.96, 0.41],
      [0.18, 1.96, 0.37],
      [0.24, 1.99, 0.29],
    ]);
  }
}

function addJaw(skin: Skin): void {
  const jaw = stone(FACE);
  // The mouth's glowing lining lies just over the stone of the jaw and shows when it drops.
  jaw.add(
    'jaw',
    [
      [0, 1.86, 0.38, 0.062],
      [0, 1.83, 0.51, 0.03],
    ],
    { paint: MAGMA },
  );
  jaw.add(
    'jaw',
    [
      [0, 1.83, 0.37, 0.062],
      [0, 1.795, 0.53, 0.036],
    ],
    { paint: STONE },
  );
  for (const side of SIDES)
    jaw.add('jaw', mirrored(side, [0.092, 1.92, 0.35, 0.03], [0.088, 1.845, 0.4, 0.034], [0.03, 1.815, 0.555, 0.025]));
  addPiece(skin, jaw, 260, FINE_CELL);
  addThorn(skin, 'jaw', 1, 0.03, [
    [0, 1.8, 0.53],
    [0, 1.75, 0.55],
    [0, 1.71, 0.53],
  ]);
  for (const side of SIDES) {
    // The tusk leans outwards to x 0.095 and so passes outside the upper fang, whose path stays
    // within 0.054, when the mouth is shut.
    addThorn(
      skin,
      'jaw',
      side,
      0.017,
      [
        [0.055, 1.825, 0.52],
        [0.088, 1.87, 0.545],
        [0.095, 1.93, 0.55],
      ],
      TOOTH,
    );
    for (const [x, z] of [
      [0.015, 0.565],
      [0.036, 0.55],
      [0.062, 0.48],
    ] as const) {
      addThorn(
        skin,
        'jaw',
        side,
        0.011,
        [
          [x, 1.83, z],
          [x, 1.875, z + 0.008],
        ],
        TOOTH,
      );
    }
    addThorn(skin, 'jaw', side, 0.022, [
      [0.09, 1.845, 0.41],
      [0.16, 1.8, 0.37],
    ]);
  }
}
