import { Vector3 } from 'three';
import { levelled } from '../../../math/attitude';
import { UP } from '../../../math/axes';
import { clamp } from '../../../math/scalars';
import type { DrawnTree } from './drawn-tree';

/** Where it stands, and its height in m. */
interface Tree {
  readonly g: { readonly position: Vector3 };
  readonly h: number;
}

/** A crown's radius as a share of the tree's height, and the room that the view needs beside it, m. */
const CROWN = 0.25;
const ROOM = 2.5;
/** Trees beside and before the subject stay: the driver has to see what he runs into, m. */
const KEPT_NEAR = 2;
/** From a whole tree to none, s. */
const FADE = 0.18;

const way = new Vector3();
const toFoot = new Vector3();

/** Takes the trees between the camera and its subject out of the frame: the camera rides at the height of crowns. */
export class SightGap<T extends Tree = DrawnTree> {
  constructor(
    private readonly trees: readonly T[],
    private readonly forest: { widen(tree: NoInfer<T>, change: number): void },
  ) {}

  /** Once for each frame; without a subject all trees come back. `up` is the camera's. */
  open(dt: number, camera: Vector3, subject?: Vector3, up: Readonly<Vector3> = UP): void {
    const rise = subject ? way.subVectors(subject, camera).dot(up) : 0;
    levelled(way, up);
    for (const tree of this.trees) {
      this.forest.widen(tree, (subject && isInTheWay(tree, camera, up, rise) ? -dt : dt) / FADE);
    }
  }
}

/** The view runs along the level `way` and climbs by `rise`. */
function isInTheWay({ g, h }: Tree, camera: Vector3, up: Readonly<Vector3>, rise: number): boolean {
  const foot = toFoot.subVectors(g.position, camera).dot(up);
  const length = way.length() || 1;
  const along = levelled(toFoot, up).dot(way) / length;
  if (along > length - KEPT_NEAR) return false;
  const share = clamp(along / length, 0, 1);
  const isOver = rise * share > foot + h + ROOM;
  return !isOver && toFoot.addScaledVector(way, -share).lengthSq() < (CROWN * h + ROOM) ** 2;
}
