import { Matrix4, type Mesh, type Object3D, Vector3 } from 'three';
import { withoutDoubles } from '../../../../engine/library';
import { toTriple } from '../../../../math/vectors';
import { centroidOf } from '../../../../models/kit/mesh-vertices';
import { meshesUnder } from '../../../../models/kit/meshes-under';
import { listOf } from '../../../cell-creatures';

/** A hard part belongs to the rigid body; one that tears is lost where it scrapes the ground. */
export const PART_KINDS = {
  membrane: { hp: 60, hard: true, tears: true, weak: false, pieces: 2 },
  'nuclear-envelope': { hp: 80, hard: false, tears: true, weak: false, pieces: 3 },
  nucleolus: { hp: 160, hard: true, tears: false, weak: true, pieces: 3 },
  dna: { hp: 100, hard: false, tears: true, weak: true, pieces: 3 },
  mitochondrion: { hp: 95, hard: true, tears: false, weak: false, pieces: 3 },
  vesicle: { hp: 30, hard: false, tears: true, weak: false, pieces: 3 },
  reticulum: { hp: 45, hard: false, tears: true, weak: false, pieces: 3 },
} as const;

export type PartKind = keyof typeof PART_KINDS;

/** Of the corners of a mesh's triangles, in their order. */
function cornerOf({ geometry }: Mesh, corner: number): Vector3 {
  return new Vector3().fromBufferAttribute(geometry.getAttribute('position'), geometry.index?.getX(corner) ?? corner);
}

/** One thing of a cell that breaks by itself. Whoever asks for places has brought the world matrices up to date. */
export class FallingCellPart {
  readonly id: string;
  readonly meshes: readonly Mesh[];
  readonly maxHp: number;
  hp: number;
  alive = true;
  /** In the root's frame; it lies on a face, so that a shot at it hits. */
  private readonly localAim: Vector3;

  constructor(
    readonly cellId: string,
    localId: string,
    readonly kind: PartKind,
    readonly root: Object3D,
  ) {
    this.id = `${cellId}-${localId}`;
    this.hp = this.maxHp = PART_KINDS[kind].hp;
    this.meshes = meshesUnder(root).filter(({ userData }) => !userData.visualOnly);
    for (const mesh of this.meshes) mesh.userData.fallingCellPart = this.id;
    const mesh = this.meshes[0]!;
    const { count } = mesh.geometry.index ?? mesh.geometry.getAttribute('position');
    const face = listOf(3, (corner) => cornerOf(mesh, 3 * Math.floor(count / 18) + corner));
    this.localAim = root.worldToLocal(mesh.localToWorld(centroidOf(face)));
  }

  aimPoint(): Vector3 {
    return this.localAim.clone().applyMatrix4(this.root.matrixWorld);
  }

  /** Each place once, in the frame that the matrix leads into from the world. */
  vertices(fromWorld = new Matrix4()): Vector3[] {
    return this.meshes.flatMap(({ geometry, matrixWorld }) => {
      const places = geometry.getAttribute('position');
      const toFrame = fromWorld.clone().multiply(matrixWorld);
      const corners = listOf(places.count, (index) => new Vector3().fromBufferAttribute(places, index));
      return withoutDoubles(corners).map((corner) => corner.applyMatrix4(toFrame));
    });
  }

  /** The face in the middle of a membrane's sector, in the world. */
  middleFace(): Vector3[] {
    const mesh = this.meshes[0]!;
    const corners = listOf(mesh.geometry.getAttribute('position').count, (corner) => cornerOf(mesh, corner));
    const middle = centroidOf(corners);
    const faces = listOf(corners.length / 3, (face) => corners.slice(3 * face, 3 * face + 3));
    const distances = faces.map((face) => centroidOf(face).distanceToSquared(middle));
    return faces[distances.indexOf(Math.min(...distances))]!.map((corner) => corner.applyMatrix4(mesh.matrixWorld));
  }

  state() {
    const { id, cellId, kind, hp, maxHp, alive } = this;
    const aimPoint = toTriple(this.aimPoint());
    return { id, cellId, kind, hp, maxHp, alive, aimPoint, hard: PART_KINDS[kind].hard, meshes: this.meshes.length };
  }
}
