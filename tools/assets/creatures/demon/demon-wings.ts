/*
 * Builds one wing of the demon into a Skin: two stone pieces for the arm, a thorn at the wrist,
 * tubes for the fingers and a torn web between them. The fingers, a spike from the elbow and a
 * line down the back become six ribs, and each neighbouring pair carries one of five membrane
 * panels. Bone places come from the armature at rest, and the other points are written for the
 * left and mirrored by `side`.
 */
import { Vector3 } from 'three';
import type { Side } from '../kit/armature.ts';
import { membrane, type Rib } from '../kit/membrane.ts';
import { gradient, mixPaint, type Paint } from '../kit/paint.ts';
import type { Skin } from '../kit/skin.ts';
import { spike, tube } from '../kit/tubes.ts';
import { addPiece, addThorn, CRUST, HORN, mirrored, noise, stone } from './basalt.ts';
import { CHEST, limbsOf, WING_FINGERS } from './demon-skeleton.ts';

/**
 * The fourth number is the fire, which rises from 0.5 through 0.68 to 0.92 towards the edge.
 */
const CHARRED: Paint = [0.2, 0.08, 0.1, 0.5];
const SMOULDERING: Paint = [0.55, 0.13, 0.3, 0.68];
const BURNING: Paint = [0.6, 1, 0.3, 0.92];
/** Neighbouring panels lie this far apart, so that they share no point and fall apart. */
const PANEL_GAP = 0.001;

export function addWing(skin: Skin, side: Side): void {
  const { wing, wingElbow, wingWrist, wingFinger, wingTip } = limbsOf(side);
  const at = (bone: string): Vector3 => skin.armature.place(bone);
  const place = (x: number, y: number, z: number): Vector3 => new Vector3(side * x, y, z);

  addPiece(
    skin,
    stone().add(
      wing,
      mirrored(
        side,
        [0.15, 1.84, -0.16, 0.095],
        [0.33, 1.86, -0.27, 0.07],
        [0.52, 1.86, -0.38, 0.042],
        [0.6, 1.86, -0.42, 0.055],
      ),
    ),
    120,
  );
  // Begins at the elbow, where the piece before ends, but follows the next bone.
  addPiece(
    skin,
    stone().add(
      wingElbow,
      mirrored(
        side,
        [0.6, 1.86, -0.42, 0.05],
        [0.68, 1.97, -0.39, 0.055],
        [0.9, 2.24, -0.32, 0.03],
        [0.96, 2.32, -0.3, 0.052],
      ),
    ),
    120,
  );
  addThorn(skin, wingWrist, side, 0.04, [
    [0.96, 2.33, -0.3],
    [0.93, 2.4, -0.24],
    [0.85, 2.43, -0.16],
    [0.77, 2.39, -0.1],
  ]);

  // Three points, wrist, knuckle and tip, make two links, so a rib has one bone fewer than points.
  // The bone called wingTip rests at the knuckle.
  const fingers = WING_FINGERS.map(([, tip], finger): Rib => {
    const bones = [wingFinger(finger), wingTip(finger)];
    const points = [at(wingWrist), at(wingTip(finger)), place(...tip)];
    // A negative share runs past the tip, by 14% of the outer link: for finger 0, x goes from 2.08
    // to about 2.16. The web still ends at points[2], so the claw sticks out of it.
    const claw = points[2]!.clone().lerp(points[1]!, -0.14);
    tube(skin, {
      bone: bones[0]!,
      path: points.slice(0, 2),
      radii: [0.03, 0.021, 0.018, 0.028],
      paint: CRUST,
      sides: 5,
      rooted: true,
    });
    // With four paints, the gradient stays crust for two thirds of its run and only then turns to
    // horn.
    tube(skin, {
      bone: bones[1]!,
      path: [points[1]!, claw],
      radii: [0.025, 0.016, 0.013, 0.016, 0],
      stations: [0, 0.2, 0.8, 0.86, 1],
      paint: gradient(CRUST, CRUST, CRUST, HORN),
      sides: 4,
    });
    return { points, bones };
  });
  // Both links follow the upper wing bone, so this rib stays straight with it while the forearm
  // folds.
  const elbow: Rib = {
    points: [at(wingElbow), place(0.57, 1.5, -0.44), place(0.52, 1.16, -0.42)],
    bones: [wing, wing],
  };
  spike(skin, { bone: wing, path: elbow.points, radius: 0.024, paint: CRUST, rooted: true });
  // Tied to the trunk, so that the innermost panel stretches between body and wing.
  const back: Rib = { points: [at(wing), place(0.1, 1.56, -0.15), place(0.05, 1.3, -0.14)], bones: [CHEST, 'spine'] };
  // The order counts, since every panel spans two neighbours in this list.
  const ribs = [...fingers, elbow, back];
  ribs.slice(1).forEach((to, panel) => {
    // Shifts copies, not the ribs themselves, which two panels may share. Rib 1 lies 0.001 forward
    // as the end of panel 0 and 0.002 as the start of panel 1.
    const apart = (rib: Rib): Rib => ({
      ...rib,
      points: rib.points.map((point) => place(0, 0, PANEL_GAP * (panel + 1)).add(point)),
    });
    const columns = panel < 4 ? 10 : 6;
    // Noise up to 0.1 leaves a column whole; 0.3 tears off 0.12 of its length. The paint below
    // uses the same number, so deeper tears burn brighter.
    const torn = (column: number): number =>
      Math.max(0, noise.at(1.7 * column + 0.4, panel + 0.5, side * 3.3) - 0.1) * 0.6;
    // Column 0 gets no tear, and the last column has no entry, which membrane reads as 0: the web
    // stays whole along both ribs.
    membrane(skin, {
      from: apart(ribs[panel]!),
      to: apart(to),
      rows: 8,
      columns,
      scallop: panel < 4 ? 0.2 : 0.38,
      sag: new Vector3(0, 0, -0.09),
      tears: Array.from({ length: columns }, (_, column) => (column ? torn(column) : 0)),
      paint: (across, along, column) => {
        // Zero at the ribs and largest midway at the free edge. Odd columns, which membrane makes
        // sag more, come out brighter. It can pass 1, as 1.15 does in column 5 of 10, but mixPaint
        // clamps the share.
        const thinness = Math.sin(Math.PI * across) * (column % 2 ? 1 : 0.7) * (0.25 + 0.9 * along);
        const blotch = noise.at(panel + 2.5 * across, 3 * along, side);
        const web = mixPaint(CHARRED, SMOULDERING, thinness * (1 + 1.5 * blotch));
        // The ragged edge burns.
        return along === 1 ? mixPaint(web, BURNING, thinness + 2 * torn(column)) : web;
      },
    });
  });
}
