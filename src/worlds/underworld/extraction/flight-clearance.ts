import { type Object3D, Vector3 } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { flatLength } from '../../../math/scalars';
import type { Triple } from '../../../math/vectors';
import { meshesUnder } from '../../../models/kit/meshes-under';
import type { ExitShaft } from '../layout/underworld-layout';

export interface FlightClearanceReading {
  /** Vertices that are in the rock. */
  outsideShaftAboveRoof: number;
  /** m; null while all of the helicopter is within the shaft's radius. */
  minimumRoofGap: number | null;
  nose: Triple;
  tail: Triple;
}

/** For inspection: how much room the helicopter has under the roof. */
export function flightClearance(heli: Object3D, shaft: ExitShaft, ceilingY: HeightAt): FlightClearanceReading {
  heli.updateMatrixWorld(true);
  const vertex = new Vector3();
  let outsideShaftAboveRoof = 0;
  let minimumRoofGap: number | null = null;
  for (const { geometry, matrixWorld } of meshesUnder(heli)) {
    const positions = geometry.getAttribute('position');
    for (let index = 0; index < positions.count; index++) {
      const { x, y, z } = vertex.fromBufferAttribute(positions, index).applyMatrix4(matrixWorld);
      if (flatLength(x - shaft.x, z - shaft.z) <= shaft.radius) continue;
      const gap = ceilingY(x, z) - y;
      minimumRoofGap = Math.min(gap, minimumRoofGap ?? gap);
      if (gap < 0) outsideShaftAboveRoof++;
    }
  }
  const inWorld = (place: Triple) => heli.localToWorld(vertex.fromArray(place)).toArray();
  return { outsideShaftAboveRoof, minimumRoofGap, nose: inWorld([0, 2, 6]), tail: inWorld([0, 3, -20]) };
}
