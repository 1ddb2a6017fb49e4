import { type SkinnedMesh, Vector3 } from 'three';
import type { ActorId } from './actor-models';

export interface RigSole {
  /** Of its bone. */
  readonly name: string;
  readonly mesh: SkinnedMesh;
  /** Vertices of the mesh, the lowest first. */
  readonly indices: readonly number[];
  /** In the world: the vertex that was nearest to the ground at the last sampling. */
  readonly position: Vector3;
  /** Its height above the ground, m; infinite for a sole without vertices. */
  gap: number;
}

/** Height of a world point above the ground. */
export type GapAt = (point: Vector3) => number;

const SOLES: Record<ActorId, { bones: string[]; vertices: number }> = {
  spider: { bones: [...'abcd'].flatMap((leg) => [`leg_${leg}_3_l`, `leg_${leg}_3_r`]), vertices: 5 },
  demon: { bones: ['root001_L002', 'root001_R002'], vertices: 14 },
  bat: { bones: [], vertices: 0 },
};
/** A vertex belongs to a sole when the sole's bone has more than this share in it. */
const LEAST_WEIGHT = 0.55;

const point = new Vector3();

/** The lowest vertices of each foot, in the pose that the mesh has now. */
export function collectSoles(id: ActorId, mesh: SkinnedMesh): RigSole[] {
  const { skinIndex, skinWeight } = mesh.geometry.attributes;
  const { bones, vertices } = SOLES[id];
  const candidates = bones.map(() => [] as { index: number; height: number }[]);
  const soleOfBone = mesh.skeleton.bones.map(({ name }) => bones.indexOf(name));
  for (let index = 0; skinIndex && skinWeight && index < skinIndex.count; index++) {
    for (let slot = 0; slot < 4; slot++) {
      if (skinWeight.getComponent(index, slot) <= LEAST_WEIGHT) continue;
      const sole = soleOfBone[skinIndex.getComponent(index, slot)]!;
      if (sole >= 0) candidates[sole]!.push({ index, height: mesh.getVertexPosition(index, point).y });
    }
  }
  return bones.map((name, sole) => {
    const lowest = candidates[sole]!.sort((a, b) => a.height - b.height).slice(0, vertices);
    return { name, mesh, indices: lowest.map(({ index }) => index), position: new Vector3(), gap: Infinity };
  });
}

export function sampleSole(sole: RigSole, gapAt: GapAt): void {
  const { mesh, indices } = sole;
  sole.gap = Infinity;
  for (let at = 0; at < indices.length; at++) {
    const gap = gapAt(mesh.getVertexPosition(indices[at]!, point).applyMatrix4(mesh.matrixWorld));
    if (!(gap < sole.gap)) continue;
    sole.gap = gap;
    sole.position.copy(point);
  }
}
