import { Matrix4, Quaternion, Vector3 } from 'three';
import type { EntityKind } from '../../../engine/contracts/entity-kinds';
import { type DestructibleStructure, DISTRIBUTED_KINDS } from '../../../engine/library';
import type { GlobeSurface } from '../ground/globe-surface';
import { type BlockMesh, FixedBlocks } from './fixed-blocks';

/** These float, or stand in a pit. */
const WITHOUT_FEET: ReadonlySet<EntityKind> = new Set(['icebreaker', 'cruiser', 'iceberg', 'silo', 'silo-hatch']);
const STONE = 0x8f938a;
/** A part stands on the ground when its underside is no higher over the structure's origin, m. */
const GROUNDED = 0.2;
/** Narrower gaps hide in the grass, and wider ones are meant, m. */
const GAP = { least: 0.12, most: 2 };
/** A footing reaches so far into the ground, m. */
const SUNK = 0.3;
const CORNERS = [-0.5, 0.5].flatMap((x) => [-0.5, 0.5].map((z) => new Vector3(x, -0.5, z)));
const GONE = new Matrix4().makeScale(0, 0, 0);

const corner = new Vector3();

/**
 * The ground curves away under a rigid building: the corners of the hangar would hang 0.7 m over it. Stone fills such
 * gaps, for the eye only, and goes with the part that it carries.
 */
export class Footings {
  readonly mesh: BlockMesh;
  /** In the order of the instances; null once the part is gone. */
  private readonly carried: ({ building: DestructibleStructure; id: number } | null)[] = [];

  constructor(surface: GlobeSurface, buildings: readonly DestructibleStructure[]) {
    const blocks = new FixedBlocks();
    for (const building of buildings) {
      if (WITHOUT_FEET.has(building.kind) || DISTRIBUTED_KINDS.has(building.kind)) continue;
      building.syncParts();
      for (const { id, m, shape } of building.parts.values()) {
        const isUpright = corner.set(0, 1, 0).applyQuaternion(m.quaternion).y > 0.999;
        if (!shape || !isUpright || m.position.y - m.scale.y / 2 > GROUNDED) continue;
        const gap = Math.max(
          ...CORNERS.map((at) => surface.signedDistance(corner.copy(at).applyMatrix4(m.matrixWorld))),
        );
        if (gap < GAP.least || gap > GAP.most) continue;
        const height = gap + SUNK;
        const position = new Vector3(0, -0.5 - height / 2 / m.scale.y, 0).applyMatrix4(m.matrixWorld);
        const quaternion = new Quaternion().multiplyQuaternions(building.g.quaternion, m.quaternion);
        blocks.add({ position, quaternion }, [m.scale.x, height, m.scale.z], STONE);
        this.carried.push({ building, id });
      }
    }
    this.mesh = blocks.mesh('footings');
  }

  update(): void {
    const { carried, mesh } = this;
    for (let index = 0; index < carried.length; index++) {
      const part = carried[index];
      if (!part || part.building.parts.has(part.id)) continue;
      carried[index] = null;
      mesh.setMatrixAt(index, GONE);
      mesh.instanceMatrix.needsUpdate = true;
    }
  }
}
