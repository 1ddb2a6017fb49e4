import { type Box3, Ray, Vector3 } from 'three';
import type { CameraObstacles } from '../../../../src/engine/contracts/tank-physics';

/** Walls that stop a camera half a metre before them. */
export function among(...walls: Box3[]): CameraObstacles {
  return {
    cameraFraction(from, to) {
      const start = new Vector3().copy(from as Vector3);
      const way = new Vector3().copy(to as Vector3).sub(start);
      const ray = new Ray(start, way.clone().normalize());
      const hits = walls.flatMap((wall) => ray.intersectBox(wall, new Vector3())?.distanceTo(start) ?? []);
      return Math.min(1, ...hits.map((distance) => Math.max(0, distance - 0.5) / way.length()));
    },
    cameraPointClear: (point) => !walls.some((wall) => wall.containsPoint(point as Vector3)),
  };
}
