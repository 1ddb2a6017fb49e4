import type { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { ForestBatcher } from './forest-batcher';
import type { Tree } from './tree';

/** A crown's radius as a share of the tree's height, and the room that the view needs beside it, m. */
const CROWN = 0.25;
const ROOM = 2.5;
/** Trees beside and before the subject stay: the driver has to see what he runs into, m. */
const KEPT_NEAR = 2;
/** From a whole tree to none, s. */
const FADE = 0.18;

/** Takes the trees between the camera and its subject out of the picture: the camera rides at the height of crowns. */
export class SightGap {
  constructor(
    private readonly trees: readonly Tree[],
    private readonly forest: Pick<ForestBatcher, 'widen'>,
  ) {}

  /** Once for each picture; without a subject all trees come back. */
  open(dt: number, camera: Vector3, subject?: Vector3): void {
    for (const tree of this.trees) {
      this.forest.widen(tree, (subject && isInTheWay(tree, camera, subject) ? -dt : dt) / FADE);
    }
  }
}

function isInTheWay({ g: { position: foot }, h }: Tree, camera: Vector3, subject: Vector3): boolean {
  const wayX = subject.x - camera.x;
  const wayZ = subject.z - camera.z;
  const x = foot.x - camera.x;
  const z = foot.z - camera.z;
  const length = Math.sqrt(wayX * wayX + wayZ * wayZ) || 1;
  const along = (x * wayX + z * wayZ) / length;
  if (along > length - KEPT_NEAR) return false;
  const share = clamp(along / length, 0, 1);
  const isOver = camera.y + (subject.y - camera.y) * share > foot.y + h + ROOM;
  return !isOver && (x - wayX * share) ** 2 + (z - wayZ * share) ** 2 < (CROWN * h + ROOM) ** 2;
}
