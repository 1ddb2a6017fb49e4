/*
 * Builds the demon's skinned mesh from stone pieces, each filled with balls bound to bones and
 * meshed on its own, with thorns and shag planted on them. The pieces gather in one Skin that is
 * handed from function to function; those on the midline come first, then the paired ones for
 * either side. Because a thorn goes on the piece added last, the order of calls within a function
 * matters. When the whole body stands, a finish shades and cracks its paint.
 */
import type { BufferGeometry } from 'three';
import { smoothBetween } from '../../../../src/math/scalars.ts';
import { type Armature, SIDES, type Side, vector } from '../kit/armature.ts';
import type { Ball } from '../kit/flesh.ts';
import { gradient, mixPaint, shaded } from '../kit/paint.ts';
import { type Finish, Skin } from '../kit/skin.ts';
import { spike } from '../kit/tubes.ts';
import { addPiece, addShag, addThorn, CRUST, HORN, MAGMA, mirrored, noise, stone } from './basalt.ts';
import { addHead } from './demon-head.ts';
import { addArm, addLeg } from './demon-limbs.ts';
import { CHEST, HEAD, HEART, limbsOf, TAIL } from './demon-skeleton.ts';
import { addWing } from './demon-wings.ts';

export function demonGeometry(armature: Armature): BufferGeometry {
  const skin = new Skin(armature);
  addChest(skin);
  addBelly(skin);
  addNeck(skin);
  addHead(skin);
  addBackPlates(skin);
  addTail(skin);
  for (const side of SIDES) {
    addRibs(skin, side);
    addArm(skin, side);
    addLeg(skin, side);
    addWing(skin, side);
  }
  return skin.geometry(0.06, weathered);
}

/** Ash lies on what faces up, and the fire shows in patches, round the heart, and where the stone is creased. */
const weathered: Finish = (paint, openness, place, normal) => {
  // Paint this hot keeps its colour: MAGMA (1) and RED_HOT (0.8) pass untouched, while STONE
  // (0.25) and CRUST (0) are weathered.
  if (paint[3] > 0.45) return paint;
  const patch = noise.at(place.x * 4.5, place.y * 4.5, place.z * 4.5);
  const [red, green, blue, fire] = shaded(paint, (0.25 + 0.75 * openness ** 2) * (0.85 + 0.3 * normal.y));
  // A seam needs both a crease and some fire in the paint: openness under 0.55 and fire above 0.1.
  // CRUST, with none, stays whole even in the deepest crease.
  const seam = smoothBetween(0.55, 0.2, openness) * smoothBetween(0.1, 0.25, fire);
  // What lies inside a neighbour comes to light when a limb is raised: it is cracked, not molten.
  const depth = openness < 0.08 ? 0.16 : 0.5;
  return mixPaint(
    [
      red,
      green,
      blue,
      fire * smoothBetween(-0.15, 0.3, patch + 0.35 * smoothBetween(0.6, 0.2, place.distanceTo(vector(HEART)))),
    ],
    MAGMA,
    depth * seam,
  );
};

function addChest(skin: Skin): void {
  const chest = stone();
  chest.add(
    CHEST,
    [
      [0, 1.5, 0.05, 0.2],
      [0, 1.7, 0.07, 0.25],
    ],
    { squash: [1.15, 1, 1] },
  );
  chest.add(CHEST, [[0, 1.89, 0, 0.19]], { blend: 0.06, squash: [1.2, 1, 1] });
  for (const side of SIDES) {
    const { shoulder } = limbsOf(side);
    const at = (...balls: Ball[]): Ball[] => mirrored(side, ...balls);
    chest.add(shoulder, at([0.1, 1.99, 0.08, 0.1], [0.36, 1.85, 0.08, 0.11]), { blend: 0.04 });
    chest.add(CHEST, at([0.3, 1.7, -0.01, 0.13], [0.12, 1.38, -0.04, 0.07]), { blend: 0.025 });
    chest.add(CHEST, at([0.13, 1.73, 0.25, 0.115], [0.32, 1.76, 0.17, 0.1]), { squash: [1, 0.9, 0.85] });
    chest.add(CHEST, at([0.04, 1.83, 0.26, 0.028], [0.36, 1.87, 0.17, 0.035]), { paint: CRUST });
    // Each rib lies 0.075 lower than the last and is drawn in by `inset`: the third has y 1.45 and
    // inset 0.056, so its outer end moves from x 0.3 to 0.244 and the flank narrows towards the
    // waist.
    for (let rib = 0; rib < 3; rib++) {
      const [y, inset] = [1.6 - 0.075 * rib, 0.028 * rib];
      chest.add(
        CHEST,
        at(
          [0.3 - inset, y + 0.03, 0.08, 0.03],
          [0.22 - inset, y - 0.02, 0.21 - 0.7 * inset, 0.034],
          [0.1, y - 0.07, 0.26 - 1.3 * inset, 0.026],
        ),
        { blend: 0.008 },
      );
    }
  }
  chest.cut([[...HEART, 0.112]], { paint: MAGMA, blend: 0.02 });
  addPiece(skin, chest, 1500);
}

/** A cage over the heart, which the roar swings open. */
function addRibs(skin: Skin, side: Side): void {
  const { ribs } = limbsOf(side);
  addPiece(
    skin,
    stone(CRUST).add(
      ribs,
      mirrored(side, [0.14, 1.69, 0.32, 0.03], [0.16, 1.61, 0.3, 0.035], [0.13, 1.52, 0.27, 0.028]),
    ),
    40,
  );
  for (const rib of [-1, 0, 1]) {
    // The sides are shifted by 0.012 in opposite directions, so a left rib sits 0.024 above its
    // right partner. Their tips end at x -0.005, just over the midline, and would run into each
    // other at equal height.
    const y = HEART[1] + 0.062 * rib + 0.012 * side;
    const path = [
      [0.145, y + 0.012 * rib, 0.31],
      [0.11, y, 0.385],
      [0.05, y - 0.008 * rib, 0.418],
      [-0.005, y - 0.02 * rib, 0.415],
    ];
    addThorn(skin, ribs, side, 0.026, path);
  }
}

function addBelly(skin: Skin): void {
  const belly = stone().add('spine', [
    [0, 1.2, -0.05, 0.135],
    [0, 1.42, 0.02, 0.165],
  ]);
  belly.add('pelvis', [[0, 1.1, -0.07, 0.13]], { blend: 0.03 });
  for (const side of SIDES) {
    for (let row = 0; row < 3; row++) {
      belly.add(
        row < 2 ? 'spine' : 'pelvis',
        mirrored(side, [0.055 - 0.005 * row, 1.39 - 0.095 * row, 0.155 - 0.048 * row, 0.06 - 0.003 * row]),
        { blend: 0.006, squash: [1, 0.85, 0.85] },
      );
    }
    belly.add('spine', mirrored(side, [0.14, 1.4, 0.03, 0.06], [0.1, 1.18, -0.03, 0.05]), { blend: 0.008 });
  }
  addPiece(skin, belly, 480);
  const pelvis = stone().add('pelvis', [[0, 1.04, -0.09, 0.16]], { squash: [1.3, 0.95, 1.1] });
  for (const side of SIDES)
    pelvis.add('pelvis', mirrored(side, [0.16, 1.17, -0.09, 0.06], [0.12, 1.1, 0.02, 0.055], [0.03, 1.02, 0.06, 0.05]));
  addPiece(skin, pelvis, 220);
  // Both rings sit on the midline, hence side 1. Their arcs are in turns from straight ahead: 0.2
  // to 0.8 covers the back and flanks, -0.13 to 0.13 the front. They have to follow the pelvis
  // piece, on which they are planted.
  addShag(skin, 'pelvis', 1, [0, 1.1, -0.08, 0.2], { count: 7, length: 0.26, lean: [0, -1, -0.1], arc: [0.2, 0.8] });
  addShag(skin, 'pelvis', 1, [0, 1.06, -0.02, 0.15], {
    count: 3,
    length: 0.28,
    lean: [0, -1, 0.15],
    arc: [-0.13, 0.13],
  });
}

function addNeck(skin: Skin): void {
  const neck = stone().add('neck', [
    [0, 1.85, 0.1, 0.14],
    [0, 1.93, 0.26, 0.1],
  ]);
  neck.add(HEAD, [[0, 1.94, 0.32, 0.09]], { blend: 0.03 });
  neck.add(
    'neck',
    [
      [0, 1.8, 0.26, 0.04],
      [0, 1.87, 0.36, 0.05],
    ],
    { paint: MAGMA },
  );
  for (const side of SIDES) neck.add('neck', mirrored(side, [0.05, 1.8, 0.27, 0.03], [0.09, 1.95, 0.3, 0.036]));
  addPiece(skin, neck, 170);
}

/** Place and radius of the plates down the spine. */
const BACK_PLATES: readonly (readonly [string, Ball])[] = [
  [CHEST, [0, 2.07, 0.07, 0.075]],
  [CHEST, [0, 1.99, -0.13, 0.095]],
  [CHEST, [0, 1.76, -0.17, 0.09]],
  [CHEST, [0, 1.57, -0.15, 0.08]],
  ['spine', [0, 1.36, -0.14, 0.065]],
];

function addBackPlates(skin: Skin): void {
  BACK_PLATES.forEach(([bone, plate], index) => {
    const [, y, z, radius] = plate;
    // 0 rad points straight up and a quarter turn straight back. The lean runs from 0.45 at the
    // top plate to 1.85 at the last, whose thorn therefore points back and a little down.
    const lean = 0.45 + 0.35 * index;
    const out = (way: number, bend: number): number[] => [
      0,
      y + way * radius * Math.cos(lean + bend),
      z - way * radius * Math.sin(lean + bend),
    ];
    addPiece(skin, stone(CRUST).add(bone, [plate], { squash: [1.2, 0.85, 0.85] }), 36);
    addThorn(skin, bone, 1, 0.6 * radius, [out(0.3, 0), out(1.8, -0.1), out(3, 0.15)]);
  });
}

function addTail(skin: Skin): void {
  const radiusAt = (link: number): number => 0.085 - 0.016 * link;
  TAIL.slice(1).forEach((to, link) => {
    const [bone, from] = [`tail_${link}`, TAIL[link]!];
    // Neighbouring links share a point of TAIL. The end ball of link 0 has a radius of 0.9 * 0.069
    // = 0.062 and so hides inside the first ball of link 1, with 0.069, which keeps the joint
    // covered when the tail bends.
    addPiece(
      skin,
      stone().add(bone, [
        [...from, radiusAt(link)],
        [...to, 0.9 * radiusAt(link + 1)],
      ]),
      60,
    );
    for (const share of [0.3, 0.8]) {
      const [x, y, z] = from.map((start, axis) => start + share * (to[axis]! - start)) as [number, number, number];
      addThorn(skin, bone, 1, 0.6 * radiusAt(link), [
        [x, y, z],
        [x, y + 0.08 + radiusAt(link), z - 0.1],
      ]);
    }
  });
  // This spike names its bone outright, so it has to change along with the number of points in
  // TAIL.
  spike(skin, {
    bone: 'tail_3',
    path: [TAIL.at(-1)!, [0.41, 0.6, -1.38], [0.43, 0.76, -1.4]],
    radius: 0.055,
    paint: gradient(CRUST, HORN),
    rooted: true,
  });
}
