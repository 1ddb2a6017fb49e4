/*
 * Models a bat as one skinned geometry laid over an armature. Trunk, skull and jaw are blended out
 * of blobs, limbs and claws are tubes and spikes, and ears and wings are membranes stretched
 * between ribs; all of them collect in one `Skin`, which is turned into geometry at the end. Parts
 * name the bones they follow, so a piece that must move on its own, such as the jaw, has to be
 * bound to its own bone. Paired parts are written once and mirrored by multiplying x with `side`;
 * +z is towards the snout and +y is up.
 */
import { type BufferGeometry, Vector3 } from 'three';
import { lcgRandom } from '../../../../src/math/random-streams.ts';
import { LatticeNoise } from '../../lattice-noise.ts';
import { type Armature, SIDES, type Side } from '../kit/armature.ts';
import { Flesh } from '../kit/flesh.ts';
import { membrane, type Rib } from '../kit/membrane.ts';
import { gradient, mixPaint, type Paint, shaded } from '../kit/paint.ts';
import { Skin } from '../kit/skin.ts';
import { alongBones, spike, tube } from '../kit/tubes.ts';
import { FINGERS, sided } from './bat-skeleton.ts';

// The game's tint is a pale pink: only dark paint makes a bat of it.
const FUR: Paint = [0.015, 0.02, 0.028, 0];
const HIDE: Paint = [0.045, 0.05, 0.06, 0];
/**
 * The fourth number matters for shading: `batGeometry` leaves paint above 0.6 at full strength,
 * which holds for this and `FIRE` but not for `VEIN`.
 */
const WEB: Paint = [0.09, 0.035, 0.012, 0.92];
const VEIN: Paint = [0.015, 0.012, 0.014, 0.25];
const TOOTH: Paint = [0.5, 0.62, 0.52, 0];
const FIRE: Paint = [1, 0.3, 0.02, 1];

/**
 * The fixed seed makes the pattern of the webs repeat from build to build.
 */
const noise = new LatticeNoise(lcgRandom(23));
const CLAW = gradient(FUR, HIDE, TOOTH);

export function batGeometry(armature: Armature): BufferGeometry {
  const skin = new Skin(armature);
  addTrunk(skin);
  addHead(skin);
  for (const side of SIDES) {
    addEar(skin, side);
    addWing(skin, side);
    addLeg(skin, side);
  }
  // Hidden places are darkened, down to 0.3 at openness 0 and 0.65 at 0.5, except where the
  // paint's fourth number exceeds 0.6.
  return skin.geometry(0.35, (paint, openness) => shaded(paint, paint[3] > 0.6 ? 1 : 0.3 + 0.7 * openness));
}

/**
 * Body, hips, neck and shoulders go into one `Flesh` although they follow different bones, so that
 * they melt into a single surface without seams at the joints. The options given to `Flesh` are
 * defaults that a single `add` may override.
 */
function addTrunk(skin: Skin): void {
  const flesh = new Flesh({ blend: 0.2, paint: FUR });
  flesh.add('Body', [
    [0, 0.15, 0.35, 0.72],
    [0, -0.15, -0.35, 0.55],
  ]);
  flesh.add('Hips', [
    [0, -0.35, -0.7, 0.36],
    [0, -0.7, -1.3, 0.36],
  ]);
  flesh.add('Head', [
    [0, 0.35, 0.7, 0.52],
    [0, 0.5, 1.2, 0.42],
  ]);
  flesh.add(
    'Body',
    [
      [0, -0.3, 0.75, 0.16],
      [0, -0.66, 0, 0.12],
    ],
    { paint: HIDE },
  );
  for (const side of SIDES) {
    flesh.add(
      'Body',
      [
        [side * 0.25, -0.1, 0.65, 0.33],
        [side * 0.7, 0.35, 0.5, 0.33],
      ],
      { blend: 0.06, paint: HIDE },
    );
    // Starts almost where the shoulder piece of `Body` ends, at x 0.7, so the wing's root stays
    // covered when the arm turns.
    flesh.add(
      sided('Arm', side),
      [
        [side * 0.7, 0.42, 0.48, 0.36],
        [side * 1.35, 0.42, 0.27, 0.2],
      ],
      { blend: 0.08 },
    );
    for (let rib = 0; rib < 3; rib++) {
      // Successive ribs sit lower, further back and closer in: y goes from 0 to -0.24, z from 0.15
      // to -0.45. They end at x 0, where left and right meet.
      const [y, z] = [-0.12 * rib, 0.15 - 0.3 * rib];
      flesh.add(
        'Body',
        [
          [side * (0.63 - 0.07 * rib), y, z, 0.08],
          [side * (0.44 - 0.04 * rib), y - 0.42, z + 0.05, 0.09],
          [0, y - 0.58, z + 0.2, 0.07],
        ],
        { blend: 0.03, paint: HIDE },
      );
    }
  }
  skin.flesh(flesh, { cell: 0.035, triangles: 560, softness: 0.12 });
  const random = lcgRandom(3);
  for (let tuft = 0; tuft < 22; tuft++) {
    // Two rows of 11 tufts fan over the back: within a row the angle runs from -2.2 to 2.2 rad,
    // with 0 straight up, which leaves the belly bare.
    const angle = 4.4 * ((tuft % 11) / 10 - 0.5);
    const root = new Vector3(0.5 * Math.sin(angle), 0.3 + 0.48 * Math.cos(angle), tuft < 11 ? 0.9 : 0.3);
    // The scaling has to come before `add(root)`, or the root would be scaled as well. The -1.1
    // lays the tufts backwards.
    const tip = new Vector3(Math.sin(angle), Math.cos(angle), -1.1).multiplyScalar(0.5 + 0.3 * random()).add(root);
    spike(skin, { bone: 'Body', path: [root, tip], radius: 0.2, paint: gradient(FUR, HIDE), sides: 3 });
  }
  // The first point lies inside the flesh of the hips, which hides where the tail begins.
  spike(skin, {
    bone: alongBones('Hips', 'Tail', 'Tail'),
    path: [
      [0, -0.7, -1.4],
      [0, -1.1, -2.2],
      [0, -1.25, -3],
      [0, -1, -3.9],
    ],
    radius: 0.17,
    paint: FUR,
  });
}

function addHead(skin: Skin): void {
  const skull = new Flesh({ blend: 0.05, paint: HIDE });
  skull.add('Head', [[0, 0.62, 1.45, 0.52]], { paint: FUR, squash: [1.1, 0.9, 1] });
  skull.add(
    'Head',
    [
      [0, 0.56, 1.75, 0.36],
      [0, 0.54, 2.2, 0.25],
    ],
    { blend: 0.12, squash: [1.25, 0.75, 1] },
  );
  skull.add(
    'Head',
    [
      [0, 0.68, 2.32, 0.19],
      [0, 1.02, 2.26, 0.05],
    ],
    { paint: HIDE, squash: [1.15, 1, 0.5] },
  );
  for (const side of SIDES) {
    skull.add(
      'Head',
      [
        [side * 0.12, 0.8, 2, 0.08],
        [side * 0.48, 1, 1.72, 0.1],
      ],
      { paint: FUR },
    );
    skull.add('Head', [
      [side * 0.5, 0.52, 1.55, 0.15],
      [side * 0.32, 0.5, 2.05, 0.09],
    ]);
    // This hollow is the eye socket; the glowing tube added further down runs through its middle.
    skull.cut([[side * 0.34, 0.78, 1.95, 0.11]], { paint: VEIN });
    skull.cut([[side * 0.1, 0.66, 2.44, 0.07]], { paint: VEIN, blend: 0.02 });
  }
  skull.cut(
    [
      [0, 0.22, 1.7, 0.27],
      [0, 0.26, 2.05, 0.15],
    ],
    { paint: FIRE },
  );
  skin.flesh(skull, { cell: 0.022, triangles: 520, softness: 0.1 });
  // Kept apart from the skull's `Flesh`, because blending the two would close the mouth and leave
  // nothing for the `Jaw` bone to open.
  const jaw = new Flesh({ blend: 0.06, paint: HIDE });
  for (const side of SIDES)
    jaw.add('Jaw', [
      [side * 0.3, 0.22, 1.4, 0.17],
      [side * 0.22, -0.08, 1.85, 0.11],
      [side * 0.08, -0.22, 2.15, 0.1],
    ]);
  jaw.add(
    'Jaw',
    [
      [0, 0.18, 1.45, 0.24],
      [0, -0.1, 1.95, 0.11],
    ],
    { paint: FIRE },
  );
  jaw.add(
    'Jaw',
    [
      [0, 0.02, 1.35, 0.27],
      [0, -0.22, 1.95, 0.12],
    ],
    { paint: FUR },
  );
  skin.flesh(jaw, { cell: 0.03, triangles: 130, softness: 0.1 });
  for (const side of SIDES) {
    // Three radii on a path of two points: the thickness is spread along the path, not given per
    // point, so the eye swells in the middle.
    tube(skin, {
      bone: 'Head',
      path: [
        [side * 0.24, 0.74, 1.96],
        [side * 0.42, 0.84, 1.84],
      ],
      radii: [0.06, 0.11, 0.06],
      paint: FIRE,
      sides: 4,
    });
    spike(skin, {
      bone: 'Head',
      path: [
        [side * 0.24, 0.48, 2.25],
        [side * 0.26, 0.15, 2.36],
        [side * 0.22, -0.2, 2.3],
      ],
      radius: 0.085,
      paint: TOOTH,
    });
    // The lower teeth follow `Jaw` and the upper ones `Head`, so they part when the mouth opens.
    spike(skin, {
      bone: 'Jaw',
      path: [
        [side * 0.13, -0.2, 2.12],
        [side * 0.15, 0.14, 2.3],
      ],
      radius: 0.06,
      paint: TOOTH,
      sides: 3,
    });
    // x grows as z falls, so the small teeth follow the snout as it widens towards the cheeks.
    for (const [x, z] of [
      [0.08, 2.38],
      [0.33, 2.05],
      [0.38, 1.85],
    ] as const) {
      spike(skin, {
        bone: 'Head',
        path: [
          [side * x, 0.46, z],
          [side * x, 0.2, z + 0.03],
        ],
        radius: 0.055,
        paint: TOOTH,
        sides: 3,
      });
    }
    spike(skin, {
      bone: 'Jaw',
      path: [
        [side * 0.23, -0.05, 1.9],
        [side * 0.25, 0.18, 2.02],
      ],
      radius: 0.05,
      paint: TOOTH,
      sides: 3,
    });
  }
}

function addEar(skin: Skin, side: Side): void {
  const bone = sided('Ear', side);
  // Both edges finish at the same point, which draws the membrane together into the tip of the
  // ear.
  const edge = (x: number, y: number, z: number, [midX, midY]: [number, number]): Rib => ({
    points: [new Vector3(side * x, y, z), new Vector3(side * midX, midY, 1.35), new Vector3(side * 1.15, 2.25, 1.1)],
    bones: [bone, bone],
  });
  const [from, to] = [edge(0.2, 0.95, 1.55, [0.45, 1.65]), edge(0.55, 0.6, 1.45, [1.08, 1.25])];
  membrane(skin, {
    from,
    to,
    rows: 4,
    columns: 3,
    scallop: 0.02,
    sag: new Vector3(0, 0, -0.3),
    // The sine is 0 at both edges and 1 halfway, so the ear is furred at its rims and shows web in
    // the middle.
    paint: (across) => mixPaint(FUR, WEB, Math.sin(Math.PI * across)),
  });
  spike(skin, { bone, path: from.points, radius: 0.1, paint: FUR, sides: 3 });
}

/**
 * Joints are read from the armature, so the wing follows changes to the skeleton; the thumb, elbow
 * spur and flank add fixed offsets or points. Bones come first, because the webs are stretched
 * between the ribs collected on the way.
 */
function addWing(skin: Skin, side: Side): void {
  const name = (bone: string): string => sided(bone, side);
  const at = (bone: string): Vector3 => skin.armature.place(name(bone));
  const wrist = at('Hand');
  const bony = gradient(HIDE, FUR, FUR, HIDE);
  tube(skin, {
    bone: name('Arm'),
    path: [at('Arm'), at('Forearm')],
    radii: [0.24, 0.22, 0.15, 0.19],
    paint: bony,
    sides: 5,
  });
  tube(skin, {
    bone: name('Forearm'),
    path: [at('Forearm'), wrist],
    radii: [0.18, 0.2, 0.11, 0.17],
    paint: bony,
    sides: 5,
  });
  // Offsets from the wrist. Only x is mirrored, and `wrist` itself stays unchanged, as the fingers
  // reuse the same vector.
  const thumb = [
    [0, 0, 0],
    [0, 0.35, 0.45],
    [-0.1, 0.3, 0.95],
    [-0.2, -0.05, 1.2],
  ].map(([x, y, z]) => new Vector3(side * x!, y, z).add(wrist));
  spike(skin, { bone: name('Hand'), path: thumb, radius: 0.14, paint: CLAW });
  // A finger has three points, wrist, tip joint and end, and two bones. The joint belongs to both
  // tubes, so they stay connected, and the last radius of 0 closes the claw to a point.
  const ribs = FINGERS.map(([, [x, y, z]], finger): Rib => {
    const bones = [name(`Finger${finger}`), name(`Tip${finger}`)];
    const points = [wrist, at(`Tip${finger}`), new Vector3(side * x, y, z)];
    tube(skin, { bone: bones[0]!, path: points.slice(0, 2), radii: [0.11, 0.06, 0.095], paint: bony, sides: 4 });
    tube(skin, { bone: bones[1]!, path: points.slice(1), radii: [0.08, 0.05, 0], paint: CLAW, sides: 4 });
    return { points, bones };
  });
  // The inner border of the web: it hangs from the trunk at the top and from the shin at the
  // bottom, so it stretches when the leg moves.
  const flank: Rib = {
    points: [at('Arm'), new Vector3(side * 0.3, -0.4, -0.8), at('Foot')],
    bones: ['Body', name('Shin')],
  };
  const elbow: Rib = {
    points: [at('Forearm'), new Vector3(side * 2.2, -0.35, -1.05), new Vector3(side * 2.4, -1.1, -2.1)],
    bones: [name('Arm'), name('Arm')],
  };
  spike(skin, { bone: name('Arm'), path: elbow.points, radius: 0.07, paint: bony, sides: 3 });
  // Order matters: each neighbouring pair bounds one web, from the fingers over the elbow to the
  // body. `slice(1)` shifts the list by one, so `chain[panel]` is the rib before `to`.
  const chain = [...ribs, elbow, flank];
  chain.slice(1).forEach((to, panel) => {
    membrane(skin, {
      from: chain[panel]!,
      to,
      rows: 6,
      columns: 6,
      scallop: 0.24,
      sag: new Vector3(0, 0.3, -0.1),
      tears: [0, 0, 0.16 * ((panel + side + 3) % 2), 0, 0.1 * (panel % 2), 0, 0],
      // The sine turns the web to `VEIN` at the ribs, and odd columns get twice the weight of even
      // ones, which draws stripes. Halfway across and at `along` 0 that is 0.55 against 0.275
      // before noise. `panel` and `side` shift the noise so that webs differ.
      paint: (across, along, column) =>
        mixPaint(
          VEIN,
          WEB,
          Math.sin(Math.PI * across) *
            (column % 2 ? 1.1 : 0.55) *
            (0.5 + 0.6 * along + noise.at(panel + 3 * across, 3 * along, side)),
        ),
    });
  });
}

function addLeg(skin: Skin, side: Side): void {
  const [thigh, shin, foot] = [sided('Thigh', side), sided('Shin', side), sided('Foot', side)];
  const at = (bone: string): Vector3 => skin.armature.place(bone);
  tube(skin, { bone: thigh, path: [at(thigh), at(shin)], radii: [0.25, 0.23, 0.13], paint: FUR, sides: 5 });
  tube(skin, { bone: shin, path: [at(shin), at(foot)], radii: [0.14, 0.08, 0.12], paint: HIDE, sides: 4 });
  // The toes are spread evenly about the foot, from -0.3 to 0.3 in x at the tips, so they need no
  // mirroring by `side`.
  for (const toe of [-1, 0, 1]) {
    const path = [
      [0, 0, 0],
      [0.22 * toe, -0.4, -0.1],
      [0.3 * toe, -0.7, 0.35],
    ].map(([x, y, z]) => new Vector3(x, y, z).add(at(foot)));
    spike(skin, { bone: foot, path, radius: 0.09, paint: CLAW, sides: 3 });
  }
}
