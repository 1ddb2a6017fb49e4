import type { Vector3 } from 'three';
import { type BoneRow, SIDES, type Side, vector } from '../kit/armature.ts';

export interface Leg {
  side: Side;
  /** 0 is the front pair. */
  pair: number;
  /** Thigh, shin and the tip that the game stands on the ground. */
  bones: [string, string, string];
  /** Hip, knee, ankle and toe. */
  joints: [Vector3, Vector3, Vector3, Vector3];
}

/** The left legs' joints, in metres at a width of 12. */
// biome-ignore format: a row for each leg
const LEFT_LEGS = [
  [[0.62, 1.85, 1.05], [1.75, 4.35, 2.55], [2.85, 2.3, 4.9], [2.8, 0, 5.75]],
  [[0.88, 1.8, 0.55], [2.85, 4.5, 1.5], [5.15, 2.15, 2.55], [5.75, 0, 2.8]],
  [[0.9, 1.8, -0.05], [3.0, 4.3, -0.65], [5.35, 2.05, -1.35], [6, 0, -1.55]],
  [[0.68, 1.85, -0.55], [2.45, 4.6, -2.2], [4.05, 2.25, -4.6], [4.45, 0, -5.5]],
] as const;

export const sideName = (side: Side): string => (side > 0 ? 'l' : 'r');

export const LEGS: readonly Leg[] = LEFT_LEGS.flatMap((places, pair) =>
  SIDES.map((side): Leg => {
    const bone = (link: number): string => `leg_${'abcd'[pair]}_${link}_${sideName(side)}`;
    const joint = (index: number): Vector3 => vector(places[index]!).multiply(vector([side, 1, 1]));
    return { side, pair, bones: [bone(1), bone(2), bone(3)], joints: [joint(0), joint(1), joint(2), joint(3)] };
  }),
);

export const SPIDER_BONES: readonly BoneRow[] = [
  ['spine_2', null, [0, 2, 0]],
  // The game sets the eyes 0.62 m ahead of this bone.
  ['head', 'spine_2', [0, 2.3, 1.65]],
  ['abdomen', 'spine_2', [0, 2.15, -0.95]],
  ...SIDES.flatMap((side): BoneRow[] => {
    const name = sideName(side);
    return [
      [`jaw_${name}`, 'head', [side * 0.3, 1.95, 1.95]],
      [`fang_${name}`, `jaw_${name}`, [side * 0.42, 1.35, 2.62]],
      [`palp_1_${name}`, 'head', [side * 0.62, 1.85, 1.6]],
      [`palp_2_${name}`, `palp_1_${name}`, [side * 1.12, 2.3, 2.65]],
    ];
  }),
  ...LEGS.flatMap(({ bones, joints }) =>
    bones.map((bone, link): BoneRow => [bone, bones[link - 1] ?? 'spine_2', joints[link]!.toArray()]),
  ),
];
