/*
 * Builds an arm and a leg for the side it is given, from the joint at the trunk to the talons and
 * the hoof. Places are written for the left: balls go through `mirrored`, thorns and shag are
 * mirrored in `addThorn`, and the talons mirror their own paths. The limbs are made of separate
 * pieces, and the thorns, crystals and shag that follow a piece are planted on it, so they cannot
 * be moved past the next one.
 */
import type { Triple } from '../../../../src/math/vectors.ts';
import type { Side } from '../kit/armature.ts';
import type { Ball } from '../kit/flesh.ts';
import { gradient } from '../kit/paint.ts';
import type { Skin } from '../kit/skin.ts';
import { alongBones, tube } from '../kit/tubes.ts';
import { addPiece, addShag, addThorn, CRUST, mirrored, RED_HOT, STONE, stone } from './basalt.ts';
import { limbsOf } from './demon-skeleton.ts';

export function addArm(skin: Skin, side: Side): void {
  const { shoulder, arm, forearm, hand, fingers } = limbsOf(side);
  const at = (...balls: Ball[]): Ball[] => mirrored(side, ...balls);

  // Four strands of balls on one bone merge into a single field: a core from shoulder to elbow,
  // then the muscles laid over it.
  const upper = stone().add(arm, at([0.44, 1.76, 0.1, 0.11], [0.68, 1.38, -0.02, 0.07]));
  upper.add(arm, at([0.45, 1.79, 0.11, 0.135], [0.55, 1.64, 0.08, 0.085]));
  upper.add(arm, at([0.53, 1.61, 0.13, 0.098], [0.6, 1.5, 0.09, 0.092]));
  upper.add(arm, at([0.55, 1.64, -0.02, 0.105], [0.64, 1.47, -0.05, 0.065]));
  addPiece(skin, upper, 330);

  // Few triangles leave a plate its edges.
  const crag = stone(CRUST).add(shoulder, at([0.33, 1.95, 0.08, 0.11], [0.5, 1.87, 0.1, 0.16]), {
    squash: [1, 0.8, 1.05],
  });
  addPiece(skin, crag, 44);
  const crystal = (bone: string, radius: number, root: Triple, tip: Triple): void => {
    // At its knee a crystal has covered 0.6 of the way sideways but 0.4 of the way up, so it bends
    // upwards. The first one goes from (0.48, 1.9, 0.06) over (0.588, 2.052, -0.012) to (0.66,
    // 2.28, -0.06).
    const knee = root.map((start, axis) => start + (axis === 1 ? 0.4 : 0.6) * (tip[axis]! - start));
    addThorn(skin, bone, side, radius, [root, knee, tip]);
  };
  crystal(shoulder, 0.1, [0.48, 1.9, 0.06], [0.66, 2.28, -0.06]);
  crystal(shoulder, 0.07, [0.38, 1.96, -0.01], [0.45, 2.22, -0.16]);
  crystal(shoulder, 0.08, [0.53, 1.88, 0.13], [0.79, 2.08, 0.14]);
  crystal(shoulder, 0.06, [0.46, 1.91, 0.18], [0.56, 2.06, 0.3]);
  crystal(shoulder, 0.07, [0.52, 1.86, 0.01], [0.74, 2.03, -0.15]);
  addPiece(
    skin,
    stone(CRUST).add(arm, at([0.55, 1.78, 0.1, 0.13], [0.63, 1.65, 0.07, 0.09]), { squash: [0.85, 0.85, 1.1] }),
    36,
  );
  crystal(arm, 0.06, [0.63, 1.73, 0.08], [0.85, 1.8, 0.02]);

  const lower = stone().add(forearm, at([0.68, 1.38, -0.02, 0.075], [0.7, 1.03, 0.31, 0.058]));
  lower.add(forearm, at([0.7, 1.31, 0.06, 0.122], [0.7, 1.12, 0.23, 0.072]), { blend: 0.025 });
  lower.add(forearm, at([0.69, 1.39, 0.1, 0.06], [0.71, 1.1, 0.3, 0.035]), { blend: 0.006 });
  lower.add(forearm, at([0.63, 1.3, 0.08, 0.07], [0.67, 1.12, 0.24, 0.045]));
  addPiece(skin, lower, 300);
  addThorn(skin, forearm, side, 0.055, [
    [0.69, 1.37, -0.03],
    [0.74, 1.42, -0.17],
    [0.77, 1.54, -0.29],
  ]);
  addPiece(
    skin,
    stone(CRUST).add(forearm, at([0.77, 1.3, 0.06, 0.09], [0.745, 1.08, 0.27, 0.07]), { squash: [0.7, 1, 1] }),
    80,
  );
  for (const step of [0, 1, 2]) {
    // The spikes follow the plate down the forearm and get shorter: the third starts at (0.776,
    // 1.11, 0.23) and sticks out by 0.1, the first by 0.14.
    const [x, y, z] = [0.8 - 0.012 * step, 1.28 - 0.085 * step, 0.07 + 0.08 * step];
    addThorn(skin, forearm, side, 0.034, [
      [x, y, z],
      [x + 0.08, y + 0.01, z - 0.04],
      [x + 0.14 - 0.02 * step, y + 0.07, z - 0.11],
    ]);
  }

  const palm = stone().add(hand, at([0.7, 1.03, 0.31, 0.058], [0.7, 0.95, 0.37, 0.065]));
  const knuckles = [-1.5, -0.5, 0.5, 1.5];
  for (const knuckle of knuckles)
    palm.add(hand, at([0.7 + 0.02 * knuckle, 0.99, 0.36, 0.03], [0.7 + 0.048 * knuckle, 0.89, 0.42, 0.034]));
  addPiece(skin, palm, 130);
  // Seven radii from root to tip, the last 0 to close in a point. A change in their number also
  // concerns the seven bones given to `alongBones`.
  const talon = {
    radii: [0.032, 0.026, 0.034, 0.023, 0.026, 0.015, 0],
    paint: gradient(STONE, STONE, STONE, CRUST, CRUST, CRUST, RED_HOT),
    sides: 5,
    rooted: true,
  };
  for (const knuckle of knuckles) {
    const length = Math.abs(knuckle) > 1 ? 0.88 : 1;
    // The root's 0.048 repeats the spread of the palm's knuckle balls, so each finger starts at
    // the centre of one, the innermost at x 0.7 - 0.072 = 0.628.
    const path = [
      [0.048, 0, 0],
      [0.07, -0.1, 0.06],
      [0.085, -0.23, 0.05],
      [0.075, -0.35, -0.06],
    ].map(([x, y, z]) => [side * (0.7 + x! * knuckle), 0.89 + y! * length, 0.42 + z!]);
    tube(skin, { ...talon, bone: alongBones(hand, fingers, fingers, fingers, fingers, fingers, fingers), path });
  }
  // The thumb hangs on the hand alone and keeps its shape when `clench` curls the fingers.
  tube(skin, {
    ...talon,
    bone: hand,
    path: [
      [0.66, 0.98, 0.34],
      [0.57, 0.92, 0.34],
      [0.54, 0.83, 0.32],
      [0.57, 0.75, 0.28],
    ].map(([x, y, z]) => [side * x!, y!, z!]),
  });
}

export function addLeg(skin: Skin, side: Side): void {
  const { thigh, shin, hock, hoof } = limbsOf(side);
  const at = (...balls: Ball[]): Ball[] => mirrored(side, ...balls);

  const upper = stone().add(thigh, at([0.15, 1.01, -0.07, 0.14], [0.33, 0.7, 0.22, 0.08]));
  upper.add(thigh, at([0.21, 0.97, 0.05, 0.12], [0.31, 0.79, 0.19, 0.085]));
  upper.add(thigh, at([0.25, 0.95, -0.04, 0.115], [0.35, 0.77, 0.13, 0.07]));
  upper.add(thigh, at([0.14, 0.88, -0.02, 0.1], [0.26, 0.72, 0.14, 0.07]));
  addPiece(skin, upper, 340);
  // Ball and `lean` are given unmirrored, since `addThorn` mirrors the finished path. The arc runs
  // from the front round the outside to the back and leaves most of the inner thigh bare.
  addShag(skin, thigh, side, [0.24, 0.95, 0.01, 0.15], {
    count: 6,
    length: 0.22,
    lean: [0.55, -1, 0.35],
    arc: [0.1, 0.6],
  });
  addPiece(skin, stone(CRUST).add(shin, at([0.335, 0.73, 0.26, 0.075], [0.33, 0.63, 0.22, 0.06])), 50);
  addThorn(skin, shin, side, 0.045, [
    [0.34, 0.73, 0.28],
    [0.38, 0.79, 0.38],
    [0.4, 0.89, 0.42],
  ]);

  const lower = stone().add(shin, at([0.33, 0.69, 0.2, 0.09], [0.28, 0.4, -0.17, 0.068]));
  lower.add(shin, at([0.315, 0.63, 0.07, 0.12], [0.29, 0.49, -0.09, 0.075]), { blend: 0.02 });
  addPiece(skin, lower, 180);

  const foot = stone().add(
    hock,
    at([0.28, 0.41, -0.18, 0.085], [0.275, 0.27, -0.1, 0.068], [0.27, 0.15, -0.03, 0.078]),
  );
  addPiece(skin, foot, 130);
  addShag(skin, hock, side, [0.273, 0.25, -0.08, 0.095], { count: 7, length: 0.17, lean: [0, -1, 0.3] });
  addThorn(skin, hock, side, 0.045, [
    [0.28, 0.41, -0.2],
    [0.28, 0.45, -0.3],
    [0.28, 0.54, -0.36],
  ]);

  const horn = stone(CRUST);
  for (const toe of [-1, 1]) {
    // The small blend keeps the cleft between the two toes. Their balls reach down to 0.02 - 0.075
    // = -0.055; the cutting ball, centred at -3 with a radius of 3, takes off what lies below 0.
    horn.add(
      hoof,
      at(
        [0.27 + 0.03 * toe, 0.13, -0.02, 0.06],
        [0.27 + 0.05 * toe, 0.02, 0.01, 0.075],
        [0.27 + 0.05 * toe, 0.01, 0.12, 0.036],
      ),
      { blend: 0.006 },
    );
  }
  // A ball this large cuts the sole flat.
  horn.cut(at([0.27, -3, 0.03, 3]), { blend: 0.004 });
  addPiece(skin, horn, 130);
}
