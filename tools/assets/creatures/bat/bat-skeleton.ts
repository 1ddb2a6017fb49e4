/*
 * Gives a bat's bones as rows of name, parent bone and rest place. The midline bones are written
 * out, while the paired ones are written once for the left wing, leg and ear and then unfolded
 * over SIDES, which mirrors x and adds the suffix from `sided`.
 */
import type { Triple } from '../../../../src/math/vectors.ts';
import { type BoneRow, SIDES, type Side } from '../kit/armature.ts';

/** Knuckle and tip of the left wing's fingers, in metres at a span of 15. */
// biome-ignore format: a row for each finger
export const FINGERS: readonly (readonly [Triple, Triple])[] = [
  [[5.7, 1.05, 1.35], [7.5, 0.45, 0.2]],
  [[5.35, 0.45, 0], [6.55, -0.55, -1.75]],
  [[4.2, 0.15, -0.6], [4.3, -0.95, -2.55]],
];

export const sided = (name: string, side: Side): string => `${name}_${side > 0 ? 'L' : 'R'}`;

export const BAT_BONES: readonly BoneRow[] = [
  ['Body', null, [0, 0, 0]],
  ['Head', 'Body', [0, 0.45, 1.05]],
  ['Nose', 'Head', [0, 0.45, 2.4]],
  ['Jaw', 'Head', [0, 0.25, 1.4]],
  ['Hips', 'Body', [0, -0.4, -0.8]],
  ['Tail', 'Hips', [0, -0.85, -1.6]],
  ...SIDES.flatMap((side): BoneRow[] => {
    // Places are in the model's space, not relative to the parent: Hand and the Finger bones share
    // one wrist. `parent` must come already sided, so that midline parents such as Head pass
    // through as they are.
    const row = (name: string, parent: string, [x, y, z]: Triple): BoneRow => [
      sided(name, side),
      parent,
      [side * x, y, z],
    ];
    const wrist: Triple = [3.65, 1, 1.35];
    return [
      row('Ear', 'Head', [0.4, 0.95, 1.35]),
      row('Arm', 'Body', [0.65, 0.4, 0.5]),
      row('Forearm', sided('Arm', side), [1.95, 0.4, 0.05]),
      row('Hand', sided('Forearm', side), wrist),
      ...FINGERS.flatMap(([knuckle], finger) => [
        row(`Finger${finger}`, sided('Hand', side), wrist),
        row(`Tip${finger}`, sided(`Finger${finger}`, side), knuckle),
      ]),
      row('Thigh', 'Hips', [0.35, -0.7, -1.2]),
      row('Shin', sided('Thigh', side), [0.95, -1.25, -0.95]),
      row('Foot', sided('Shin', side), [0.95, -1.85, -1.85]),
    ];
  }),
];
