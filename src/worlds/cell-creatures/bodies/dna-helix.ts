/*
 * Builds a double helix of two tubes joined by rungs, and returns a function that pulls it apart.
 * `onStrand` gives the curve for the tubes and the heights and directions for the rungs, so the
 * two stay matched. The rest poses are recorded once all parts are in place, and damage is
 * measured from them, so `pose(0)` makes the helix whole again.
 */
import { CylinderGeometry, Group, type Object3D, TubeGeometry, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import type { Triple } from '../../../math/vectors';
import { addMesh, cellMaterial, curveThrough, listOf, type MeshOf } from '../meshes';
import type { TissueMaterial } from '../tissue-material';
import { RestPose } from './rest-pose';

interface DnaHelixOptions {
  length?: number;
  radius?: number;
  colorA?: number;
  colorB?: number;
  rungs?: number;
  strandRadius?: number;
  rungRadius?: number;
}

/** It stands along its group's y. */
export interface DnaHelix {
  readonly group: Group;
  readonly strands: readonly MeshOf<TissueMaterial>[];
  /** The two strands, then the rungs from the bottom up. */
  readonly parts: readonly MeshOf<TissueMaterial>[];
  /** 0 is whole; towards 1 it comes apart. */
  pose(damage: number): void;
}

/** rad from end to end. */
const TWIST = 4.6 * Math.PI;
const STRAND_STEPS = 88;

export function createDnaHelix(parent: Object3D, options: DnaHelixOptions = {}): DnaHelix {
  const { length = 4, radius = 0.55, colorA = 0xffecd0, colorB = 0xc6f2e2 } = options;
  const { rungs = 13, strandRadius = 0.105, rungRadius = 0.055 } = options;
  const group = new Group();
  parent.add(group);

  const onStrand = (share: number, strand: number): Triple => {
    // The second strand runs half a turn from the first. `TWIST` makes 2.3 turns over the whole
    // length.
    const angle = TWIST * share + strand * Math.PI;
    return [radius * Math.cos(angle), (share - 0.5) * length, radius * Math.sin(angle)];
  };
  const strands = [cellMaterial(colorA, 0x7c6840), cellMaterial(colorB, 0x5b927c)].map((material, strand) => {
    const points = listOf(STRAND_STEPS + 1, (step) => onStrand(step / STRAND_STEPS, strand));
    return addMesh(group, new TubeGeometry(curveThrough(points), STRAND_STEPS, strandRadius, 7), material);
  });
  const rungGeometry = new CylinderGeometry(rungRadius, rungRadius, 2 * radius, 6);
  const rungMaterial = cellMaterial(0xe9d898, 0x685a26);
  const rungMeshes = listOf(rungs, (index) => {
    // The 0.4 keeps rungs off the ends: of 13, the first sits at share 0.03 and the last at 0.95.
    const [x, y, z] = onStrand((index + 0.4) / rungs, 0);
    const rung = addMesh(group, rungGeometry, rungMaterial, [0, y, 0]);
    // A cylinder stands along y, so it is laid level, pointing from the first strand through the
    // axis. Being two radii long, it ends at both strands.
    rung.quaternion.setFromUnitVectors(UP, new Vector3(-x, 0, -z).normalize());
    return rung;
  });
  const parts = [...strands, ...rungMeshes];
  const rests = parts.map((part) => new RestPose(part));

  function pose(damage: number): void {
    // Negative damage counts as whole; there is no upper limit, so values above 1 push the parts
    // further out.
    const spread = Math.max(0, damage);
    for (let index = 0; index < rests.length; index++) {
      // Neighbours go to opposite sides: at damage 1 strand 0 moves to x −0.65 and strand 1 to
      // +0.65.
      const aside = index % 2 ? spread : -spread;
      const rest = rests[index]!;
      if (index < strands.length) rest.shift(0.65 * aside, 0, 0).turn(0, 0, 0.28 * aside);
      else rest.shift(0.8 * aside, 0.6 * Math.sin(3 * index) * spread, 0).turn(0, 0, 0.6 * aside);
    }
  }

  return { group, strands, parts, pose };
}
