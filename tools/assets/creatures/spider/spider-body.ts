/*
 * Builds the spider's mesh in its rest pose as one skin. Thorax, head and abdomen are flesh:
 * chains of balls melted together and then handed to the skin as a surface. Legs, mouth parts,
 * horns and thorns are too thin for that and are swept into the same skin as tubes and spikes.
 * Vertices are tied to bones by name, and many places are read from the skeleton's joints, so
 * names and joints must agree with it. Noise and thorns run on fixed seeds.
 */
import { type BufferGeometry, Vector3 } from 'three';
import { lcgRandom, type RandomStream } from '../../../../src/math/random-streams.ts';
import { smoothBetween } from '../../../../src/math/scalars.ts';
import { LatticeNoise } from '../../lattice-noise.ts';
import { type Armature, SIDES, type Side } from '../kit/armature.ts';
import { type Ball, Flesh } from '../kit/flesh.ts';
import { gradient, mixPaint, type Paint, shaded } from '../kit/paint.ts';
import { Skin } from '../kit/skin.ts';
import { profile, spike, tube } from '../kit/tubes.ts';
import { LEGS, type Leg, sideName } from './spider-skeleton.ts';

// The game's tint is a warm brown: a cold paint makes black chitin of it.
const SHELL: Paint = [0.06, 0.09, 0.13, 0];
const BLACK: Paint = [0.02, 0.03, 0.045, 0];
/**
 * The fourth number is the lowest shade the paint can get in spiderGeometry: rust keeps 0.42 in a
 * closed crease, where black, shell and bone sink to 0.25.
 */
const RUST: Paint = [0.3, 0.06, 0.04, 0.42];
const BONE: Paint = [0.42, 0.66, 0.72, 0];
const EMBER: Paint = [1, 0.75, 0.3, 1];

const noise = new LatticeNoise(lcgRandom(11));
/**
 * The absolute value folds the noise at its zero lines, which gives creases instead of soft waves.
 * Taking off 0.25 lets the relief go both ways: -0.015 on a zero line, 0 where the noise is 0.25
 * or -0.25.
 */
const pitted = (x: number, y: number, z: number): number =>
  0.06 * (Math.abs(noise.at(x * 2.6, y * 2.6, z * 2.6)) - 0.25);
const THORN = gradient(BLACK, SHELL, BONE);

export function spiderGeometry(armature: Armature): BufferGeometry {
  const skin = new Skin(armature);
  // One stream runs through all the legs in the order of LEGS, so left and right get different
  // thorns. One more draw on a leg moves the thorns of the legs after it.
  const random = lcgRandom(5);
  addThorax(skin);
  addAbdomen(skin);
  for (const side of SIDES) addMouthParts(skin, side);
  for (const leg of LEGS) addLeg(skin, leg, random);
  // Squaring the openness darkens creases quickly: half open gives 0.25 + 0.75 * 0.25 = 0.44,
  // fully open 1. Ember has 1 as its fourth number and so stays at full shade anywhere.
  return skin.geometry(0.6, (paint, openness) => shaded(paint, Math.max(paint[3], 0.25 + 0.75 * openness ** 2)));
}

function addThorax(skin: Skin): void {
  const flesh = new Flesh({ blend: 0.06, paint: SHELL });
  flesh.add(
    'spine_2',
    [
      [0, 1.95, -0.3, 0.9],
      [0, 2, 0.6, 0.95],
    ],
    { squash: [1, 0.62, 1] },
  );
  // A hump along the back. Its blend of 0.3 replaces the flesh's 0.06, so it melts into the body
  // without a visible edge.
  flesh.add(
    'spine_2',
    [
      [0, 2.3, -0.2, 0.35],
      [0, 2.5, 0.9, 0.42],
    ],
    { blend: 0.3 },
  );
  flesh.add(
    'head',
    [
      [0, 2.3, 1.15, 0.66],
      [0, 2.32, 1.62, 0.53],
    ],
    { blend: 0.15, squash: [1.15, 0.9, 1] },
  );
  // LEGS holds both sides and the sign of x is already in the joints, so this loop needs no SIDES.
  // Each hip gets a rust socket that reaches inwards from the joint.
  for (const { joints } of LEGS) {
    const { x, y, z } = joints[0];
    flesh.add(
      'spine_2',
      [
        [0.7 * x, y - 0.1, z, 0.3],
        [x, y, z, 0.33],
      ],
      { paint: RUST, blend: 0.04 },
    );
    // A ridge over the back to each hip. Scaling z by 0.3 draws the inner ends together: hips from
    // z 1.05 to -0.55 give ridges that start between 0.565 and 0.085.
    flesh.add('spine_2', [
      [0.2 * x, 2.55, 0.25 + 0.3 * z, 0.13],
      [1.02 * x, 2.25, z, 0.15],
    ]);
  }
  for (const side of SIDES) {
    // A brow that slopes down to the middle makes the eyes glare.
    flesh.add(
      'head',
      [
        [side * 0.02, 2.56, 2.33, 0.07],
        [side * 0.3, 2.72, 2.26, 0.12],
        [side * 0.6, 2.84, 1.85, 0.16],
        [side * 0.66, 2.62, 1.2, 0.1],
      ],
      { paint: BLACK },
    );
    flesh.add(
      'head',
      [
        [side * 0.58, 2.15, 1.85, 0.15],
        [side * 0.76, 2.2, 1.3, 0.14],
      ],
      { paint: BLACK },
    );
  }
  flesh.cut([[0, 1.72, 2, 0.24]], { paint: EMBER });
  // The mark that it shows when it rears.
  flesh.add(
    'spine_2',
    [
      [0, 1.5, 0.9, 0.26],
      [0, 1.42, 0.3, 0.1],
      [0, 1.5, -0.3, 0.26],
    ],
    { paint: EMBER, blend: 0.02, squash: [1.3, 0.8, 1] },
  );
  skin.flesh(flesh, { cell: 0.035, triangles: 900, softness: 0.1, relief: pitted });
  for (const side of SIDES) {
    // Three places give three rings of 0.15, 0.089 and 0, as spike thins by the share of the way
    // to the power of 1.3.
    spike(skin, {
      bone: 'head',
      path: [
        [side * 0.52, 2.8, 1.8],
        [side * 0.78, 3.2, 1.65],
        [side * 0.85, 3.5, 1.1],
      ],
      radius: 0.15,
      paint: THORN,
    });
    spike(skin, {
      bone: 'spine_2',
      path: [
        [side * 0.22, 2.7, 0.8],
        [side * 0.35, 3.35, 0.3],
      ],
      radius: 0.15,
      paint: THORN,
    });
    // The last radius is not 0, so tube closes the front with a point 0.6 * 0.09 = 0.054 further
    // on, which rounds the stub.
    tube(skin, {
      bone: 'head',
      path: [
        [side * 0.44, 2.5, 1.8],
        [side * 0.56, 2.52, 1.92],
      ],
      radii: [0.11, 0.09],
      paint: EMBER,
      sides: 5,
    });
  }
}

/** The plates of the abdomen, from the waist back. */
const PLATES: readonly Ball[] = [
  [0, 2.5, -1.75, 0.85],
  [0, 2.8, -2.35, 1.27],
  [0, 3.02, -3, 1.45],
  [0, 3.05, -3.7, 1.33],
  [0, 2.88, -4.35, 1.02],
  [0, 2.6, -4.9, 0.62],
];

function addAbdomen(skin: Skin): void {
  const flesh = new Flesh({ blend: 0.03, paint: SHELL });
  flesh.add(
    'abdomen',
    [
      [0, 2.1, -0.8, 0.4],
      [0, 2.4, -1.6, 0.5],
    ],
    { paint: RUST },
  );
  // Squashed to 0.72 along the body, the balls stay apart enough to leave grooves; the small blend
  // of 0.03 keeps those from filling up.
  for (const plate of PLATES) flesh.add('abdomen', [plate], { squash: [1, 0.95, 0.72] });
  skin.flesh(flesh, { cell: 0.05, triangles: 900, softness: 0.1, relief: pitted, pattern: mottled });
  // Needs the flesh with all its plates, because the seams are placed by measuring the distance to
  // its surface.
  addSeams(skin, flesh);
  // The last plate gets no thorns here; the single spike after the loop ends the abdomen.
  PLATES.slice(0, -1).forEach(([, y, z, radius], plate) => {
    // Angles are in rad from straight up: 0.55 is beside the spine, 1.25 down the flank. The inner
    // thorns are longer: on plate 1 they measure 1.27 * 0.75 = 0.95, the outer ones 0.64.
    for (const angle of [-1.25, -0.55, 0.55, 1.25]) {
      const outward = new Vector3(Math.sin(angle), 0.95 * Math.cos(angle), 0);
      const length = radius * (Math.abs(angle) < 1 ? 0.75 : 0.5) * (plate % 2 ? 1 : 0.8);
      // Height and back count in thorn lengths. The root lies at 0.93 of the radius, so the base
      // is sunk in the plate; the 0.95 in `outward` follows the plate's squash.
      const at = (height: number, back: number): Vector3 =>
        new Vector3(0, y, z - back * length).addScaledVector(outward, 0.93 * radius + height * length);
      spike(skin, {
        bone: 'abdomen',
        path: [at(0, 0), at(0.6, 0.2), at(1, 0.75)],
        radius: 0.06 + 0.1 * radius,
        paint: THORN,
      });
    }
  });
  spike(skin, {
    bone: 'abdomen',
    path: [
      [0, 2.55, -5.1],
      [0, 2.3, -5.7],
      [0, 1.75, -6],
    ],
    radius: 0.28,
    paint: THORN,
    sides: 5,
  });
}

/** Fire shows in the seams between the plates, over the back and the flanks. */
function addSeams(skin: Skin, flesh: Flesh): void {
  PLATES.slice(0, -1).forEach(([, y, z], plate) => {
    // Seven places from -1.8 to 1.8 rad, in steps of 0.6, over the top of the abdomen.
    const path = profile(7, (share) => 3.6 * (share - 0.5)).map((angle) => {
      const outward = new Vector3(Math.sin(angle), Math.cos(angle), 0);
      // Starts on the axis inside the plate. Towards the top the seam bends back, by 0.42 at angle
      // 0 and not at all from 1 rad on.
      const place = new Vector3(0, y, z + 0.45 - 0.1 * plate - 0.42 * Math.max(0, 1 - Math.abs(angle)));
      // Walks outwards until it leaves the flesh, so the seam ends at most one step of 0.02 above
      // the surface. A place that starts outside stays where it is.
      while (flesh.distance(place) < 0) place.addScaledVector(outward, 0.02);
      return place;
    });
    const radii = profile(9, (share) => 0.025 + 0.075 * (1 - Math.abs(2 * share - 1)));
    tube(skin, { bone: 'abdomen', path, radii, paint: gradient(RUST, EMBER, EMBER, EMBER, RUST), sides: 3 });
  });
}

/** Pale blotches on the flanks. */
function mottled(paint: Paint, { x, y, z }: Vector3): Paint {
  // The absolute x mirrors the blotches from side to side. Noise below 0.15 leaves the paint
  // alone, and from 0.45 on it is mixed half and half with bone.
  return mixPaint(paint, BONE, 0.5 * smoothBetween(0.15, 0.45, noise.at(Math.abs(x) * 1.6, y * 1.6, z * 1.6)));
}

function addMouthParts(skin: Skin, side: Side): void {
  const [jaw, fang, palp, feeler] = ['jaw', 'fang', 'palp_1', 'palp_2'].map((part) => `${part}_${sideName(side)}`) as [
    string,
    string,
    string,
    string,
  ];
  // The ends of the parts follow the bones' rest places, but the places between are plain numbers:
  // after moving a bone in the skeleton, fit them by hand.
  const at = (bone: string): Vector3 => skin.armature.place(bone);
  tube(skin, {
    bone: jaw,
    path: [at(jaw), [side * 0.38, 1.85, 2.45], at(fang)],
    radii: [0.22, 0.32, 0.33, 0.27, 0.19],
    paint: gradient(BLACK, SHELL, SHELL, RUST),
    sides: 7,
  });
  spike(skin, {
    bone: fang,
    path: [at(fang), [side * 0.5, 0.9, 2.8], [side * 0.42, 0.48, 2.72], [side * 0.2, 0.2, 2.42]],
    radius: 0.18,
    paint: gradient(BONE, BONE, BONE),
    sides: 5,
  });
  // Two small teeth, the second 0.25 lower. They hang on the jaw and point to the middle, where
  // those of the other side meet them.
  for (const drop of [0, 0.25]) {
    spike(skin, {
      bone: jaw,
      path: [
        [side * 0.25, 1.7 - drop, 2.5],
        [side * 0.02, 1.5 - drop, 2.75],
      ],
      radius: 0.08,
      paint: BONE,
      sides: 3,
    });
  }
  tube(skin, {
    bone: palp,
    path: [at(palp), at(feeler)],
    radii: [0.12, 0.17, 0.12],
    paint: gradient(BLACK, SHELL, RUST),
    sides: 5,
  });
  spike(skin, {
    bone: feeler,
    path: [at(feeler), [side * 1.15, 1.95, 3.2], [side * 1, 1.35, 3.45], [side * 0.8, 0.9, 3.35]],
    radius: 0.17,
    paint: gradient(RUST, BLACK, BLACK, BONE),
    sides: 5,
  });
}

function addLeg(skin: Skin, { bones, joints, pair }: Leg, random: RandomStream): void {
  const stoutness = pair === 0 ? 1.15 : 1;
  // biome-ignore format: a row for each link
  const links = [
    { bow: 0.12, thorns: 4, stations: [0, 0.14, 0.42, 0.8, 0.9, 1], radii: [0.17, 0.23, 0.32, 0.16, 0.24, 0.2], paints: [BLACK, BLACK, SHELL, BLACK, SHELL, EMBER] },
    { bow: 0.3, thorns: 7, stations: [0, 0.05, 0.2, 0.24, 0.74, 0.86, 1], radii: [0.17, 0.26, 0.25, 0.2, 0.11, 0.17, 0.14], paints: [EMBER, BONE, BONE, BLACK, SHELL, BLACK, RUST] },
    { bow: 0.24, thorns: 2, stations: [0, 0.06, 0.2, 0.24, 0.7, 1], radii: [0.12, 0.18, 0.18, 0.14, 0.07, 0], paints: [RUST, BONE, BONE, BLACK, SHELL, BONE] },
  ];
  // The normal of the plane through hip, knee and ankle. It needs a bent knee: with the three in
  // line the cross product is zero and the bow is lost.
  const hinge = joints[1].clone().sub(joints[0]).cross(joints[2].clone().sub(joints[1])).normalize();
  links.forEach(({ stations, radii, paints, bow, thorns }, link) => {
    // Finds the paint by exact match, which works because tube hands back the very numbers of
    // `stations`. Its end caps ask for 0 and 1, so each row must begin with 0 and end with 1, and
    // its three lists must be equally long.
    const paint = (share: number): Paint => paints[stations.indexOf(share)]!;
    const [bone, from, to] = [bones[link]!, joints[link]!, joints[link + 1]!];
    const along = to.clone().sub(from).normalize();
    // Points to the outer side of the bend, on both sides of the body, since the mirroring cancels
    // out in the two cross products.
    const outside = along.clone().cross(hinge);
    const at = (share: number): Vector3 =>
      from
        .clone()
        .lerp(to, share)
        .addScaledVector(outside, bow * Math.sin(Math.PI * share));
    tube(skin, {
      bone,
      path: [from, at(0.5), to],
      stations,
      radii: radii.map((radius) => radius * stoutness),
      paint,
      sides: 6,
    });
    for (let thorn = 0; thorn < thorns; thorn++) {
      // Each thorn falls somewhere within its own slot along the link, rooted on the axis so that
      // its base is hidden. The shin has 7 thorns in 8 slots, so none roots beyond 0.7625.
      const root = at(0.15 + (0.7 * (thorn + random())) / (thorns + link));
      // Every third thorn points to the inner side, and draws no random number for it; the others
      // stay within 0.9 rad of the outer side.
      const outward = outside.clone().applyAxisAngle(along, thorn % 3 === 2 ? Math.PI : 1.8 * (random() - 0.5));
      const length = 0.5 + 0.35 * random();
      const tip = root
        .clone()
        .addScaledVector(outward, length)
        .addScaledVector(along, 0.7 * length);
      spike(skin, { bone, path: [root, tip], radius: 0.09, paint: gradient(BLACK, SHELL), sides: 3 });
    }
    // The tip has no joint at its far end, so no spur.
    if (link === 2) return;
    // Places around the joint at the link's end. The spur starts 0.1 before it and runs 0.8 past
    // it, but belongs to the upper bone, so it stands out when the joint bends.
    const spur = (way: number, out: number): Vector3 =>
      to.clone().addScaledVector(along, way).addScaledVector(outside, out);
    spike(skin, {
      bone,
      path: [spur(-0.1, 0), spur(0.35, 0.15), spur(0.8, 0.12)],
      radius: 0.17,
      paint: gradient(RUST, SHELL, BONE),
    });
  });
}
