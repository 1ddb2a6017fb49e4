import { type Mesh, Vector3 } from 'three';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { TankRig } from '../../models/tanks/tank-rig';

/** For inspection: how far the lowest point of each track, belt or link, is above the ground, m. */
export function beltClearances({ g, trackBelts }: TankRig, ground: HeightAt): number[] {
  g.updateMatrixWorld(true);
  const vertex = new Vector3();
  const clearance = ({ geometry, matrixWorld }: Mesh): number => {
    const positions = geometry.getAttribute('position');
    let lowest = Number.POSITIVE_INFINITY;
    for (let index = 0; index < positions.count; index++) {
      vertex.fromBufferAttribute(positions, index).applyMatrix4(matrixWorld);
      lowest = Math.min(lowest, vertex.y - ground(vertex.x, vertex.z));
    }
    return lowest;
  };
  return trackBelts.map(({ belt, links }) => Math.min(clearance(belt), ...links.map(clearance)));
}
