import { InstancedMesh, Mesh, type Object3D } from 'three';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';

/** Houses so near the event are shown, and so near with all their fittings, m. */
const SHOWN = 400;
const DETAILED = 120;

/** What still stands of the houses stood all through the clip: it needs no recording, only a copy. */
export function copyStandingHouses(entities: readonly GameEntity[], focus: Readonly<Point3>): Mesh[] {
  const copies: Mesh[] = [];
  const copyMesh = (node: Object3D): void => {
    if (!(node instanceof Mesh)) return;
    const copy = node instanceof InstancedMesh ? (node.clone(false) as Mesh) : new Mesh(node.geometry, node.material);
    node.matrixWorld.decompose(copy.position, copy.quaternion, copy.scale);
    copies.push(copy);
  };
  for (const house of entities) {
    if (house.kind !== 'house' || !house.g || !areCloserThan(house.pos, focus, SHOWN)) continue;
    // As seen from the event; the next look from the tank's camera takes it back.
    house.setDetail?.(areCloserThan(house.pos, focus, DETAILED));
    house.g.updateWorldMatrix(true, true);
    for (const child of house.g.children) child.traverseVisible(copyMesh);
  }
  return copies;
}
