/*
 * Lays out the demon's skeleton at rest, as rows of bone, parent and place from which an Armature
 * is built. Numbers for the left serve both sides: limbsOf supplies the bone names of a side, and
 * DEMON_BONES mirrors the places across x. The points of TAIL and WING_FINGERS become bones too,
 * except the outermost ones, which only mark where a chain ends.
 */
import type { Triple } from '../../../../src/math/vectors.ts';
import { type BoneRow, SIDES, type Side } from '../kit/armature.ts';

// One unit is 22 m. The game finds chest, head, hooves and wings by these names.
export const CHEST = 'root011';
export const HEAD = 'root003';

/** The game sets heart and eyes at fixed offsets from chest and head. */
export const HEART: Triple = [0, 1.613, 0.334];
export const LEFT_EYE: Triple = [0.064, 1.99, 0.493];

/** Knuckle and tip of the left wing's fingers. */
// biome-ignore format: a row for each finger
export const WING_FINGERS: readonly (readonly [Triple, Triple])[] = [
  [[1.5, 2.42, -0.32], [2.08, 2.1, -0.16]],
  [[1.5, 2.02, -0.42], [1.92, 1.46, -0.3]],
  [[1.28, 1.76, -0.48], [1.48, 1.06, -0.42]],
  [[0.98, 1.68, -0.5], [0.98, 0.98, -0.5]],
];

/**
 * From root to tip. Five points give four bones, tail_0 to tail_3; the last point gets none.
 */
export const TAIL: readonly Triple[] = [
  [0, 1.04, -0.2],
  [0, 0.82, -0.5],
  [0.06, 0.5, -0.74],
  [0.2, 0.36, -1.04],
  [0.36, 0.5, -1.3],
];

export function limbsOf(side: Side) {
  const letter = side > 0 ? 'L' : 'R';
  return {
    ribs: `ribs_${letter}`,
    shoulder: `shoulder_${letter}`,
    arm: `arm_${letter}`,
    forearm: `forearm_${letter}`,
    hand: `hand_${letter}`,
    fingers: `fingers_${letter}`,
    thigh: `thigh_${letter}`,
    shin: `shin_${letter}`,
    hock: `hock_${letter}`,
    hoof: `root001_${letter}002`,
    wing: `root002_${letter}001`,
    wingElbow: `root002_${letter}003`,
    wingWrist: `wing_wrist_${letter}`,
    // `finger` is an index into WING_FINGERS, 0 to 3. This bone rests at the wrist.
    wingFinger: (finger: number) => `wing_finger_${finger}_${letter}`,
    // Rests at the knuckle, not at the tip, and turns the finger's outer link.
    wingTip: (finger: number) => `wing_tip_${finger}_${letter}`,
  };
}

/**
 * A parent must stand above its children, because Armature looks it up while adding the row. The
 * pelvis must stay first: creatureFile adds only bones[0] to the scene, and the others hang from
 * it.
 */
export const DEMON_BONES: readonly BoneRow[] = [
  ['pelvis', null, [0, 1.04, -0.1]],
  ['spine', 'pelvis', [0, 1.24, -0.06]],
  [CHEST, 'spine', [0, 1.59, 0.22]],
  ['neck', CHEST, [0, 1.82, 0.1]],
  [HEAD, 'neck', [0, 1.94, 0.32]],
  ['jaw', HEAD, [0, 1.92, 0.36]],
  ...TAIL.slice(0, -1).map((place, link): BoneRow => [`tail_${link}`, link ? `tail_${link - 1}` : 'pelvis', place]),
  ...SIDES.flatMap((side): BoneRow[] => {
    const limb = limbsOf(side);
    // Mirrors a place given for the left: the shin's x of 0.33 becomes -0.33 on the right.
    const row = (name: string, parent: string, [x, y, z]: Triple): BoneRow => [name, parent, [side * x, y, z]];
    // Shared by the wrist and its four finger bones, so that each finger turns about the wrist by
    // itself.
    const wrist: Triple = [0.96, 2.32, -0.3];
    return [
      row(limb.ribs, CHEST, [0.17, 1.6, 0.28]),
      row(limb.shoulder, CHEST, [0.14, 1.8, 0.08]),
      row(limb.arm, limb.shoulder, [0.43, 1.78, 0.1]),
      row(limb.forearm, limb.arm, [0.68, 1.38, -0.02]),
      row(limb.hand, limb.forearm, [0.7, 1.02, 0.32]),
      row(limb.fingers, limb.hand, [0.7, 0.89, 0.42]),
      row(limb.thigh, 'pelvis', [0.14, 1.02, -0.08]),
      row(limb.shin, limb.thigh, [0.33, 0.7, 0.22]),
      row(limb.hock, limb.shin, [0.28, 0.4, -0.17]),
      row(limb.hoof, limb.hock, [0.27, 0.12, -0.02]),
      row(limb.wing, CHEST, [0.15, 1.84, -0.16]),
      row(limb.wingElbow, limb.wing, [0.6, 1.86, -0.42]),
      row(limb.wingWrist, limb.wingElbow, wrist),
      ...WING_FINGERS.flatMap(([knuckle], finger) => [
        row(limb.wingFinger(finger), limb.wingWrist, wrist),
        row(limb.wingTip(finger), limb.wingFinger(finger), knuckle),
      ]),
    ];
  }),
];
