import { InstancedMesh, Matrix4, Mesh, type Object3D } from 'three';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import type { TakeOver } from './replay-recorder';

/** Houses so near the event are shown, and so near with all their fittings, m. */
const SHOWN = 400;
const DETAILED = 120;

const NOTHING = new Matrix4().makeScale(0, 0, 0);

export function copyStandingHouses(entities: readonly GameEntity[], focus: Readonly<Point3>): Mesh[] {
  const houses = entities.filter(({ kind, pos }) => kind === 'house' && areCloserThan(pos, focus, SHOWN));
  return houses.flatMap((house) => copyStanding(house, focus));
}

/** What still stands stood all through the clip: it needs no recording, only a copy. */
export function copyStanding(entity: GameEntity, focus: Readonly<Point3>, takeOver?: TakeOver): Mesh[] {
  const { g } = entity;
  if (!g) return [];
  // As seen from the event; the next look from the tank's camera takes it back.
  entity.setDetail?.(areCloserThan(entity.pos, focus, DETAILED));
  g.updateWorldMatrix(true, true);
  const copies = new Map<Object3D, Mesh>();
  const copyMesh = (node: Object3D): void => {
    if (!(node instanceof Mesh) || takeOver?.(node)) return;
    const copy = node instanceof InstancedMesh ? node.clone(false) : new Mesh(node.geometry, node.material);
    node.matrixWorld.decompose(copy.position, copy.quaternion, copy.scale);
    copy.visible = true;
    copies.set(node, copy);
  };
  for (const child of g.children) child.traverseVisible(copyMesh);
  if (entity instanceof DestructibleStructure) {
    for (const { m, batch } of entity.parts.values()) {
      if (!batch) continue;
      // An untouched building is drawn by a shared view, and its own batches are hidden.
      if (entity.sharedView && !copies.has(batch.mesh)) copyMesh(batch.mesh);
      const copy = copies.get(batch.mesh);
      if (copy instanceof InstancedMesh && takeOver?.(m)) copy.setMatrixAt(batch.index, NOTHING);
    }
  }
  return [...copies.values()];
}
