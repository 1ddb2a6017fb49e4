import { Group, type InstancedMesh, Matrix4, Mesh, type MeshLambertMaterial, Object3D, Vector3 } from 'three';
import { attitudeOf } from '../../../../src/math/attitude';
import type { RailRoute } from '../../../../src/worlds/arcade-globe-world/content/rail-route';

function piecesOf(mesh: InstancedMesh): Object3D[] {
  return Array.from({ length: mesh.count }, (_, index) => {
    const piece = new Object3D();
    mesh.getMatrixAt(index, piece.matrix);
    piece.matrix.decompose(piece.position, piece.quaternion, piece.scale);
    return piece;
  });
}

/** The track so many metres along its route, as if that ran level from one side of a picture to the other. */
export function stretchOfTrack(meshes: readonly InstancedMesh[], route: RailRoute, s: number): Group {
  const { position, up, tangent } = route.at(s);
  const stretch = new Group();
  attitudeOf(up, tangent, stretch.quaternion);
  stretch.position.copy(position);
  stretch.updateMatrixWorld();
  const intoStretch = stretch.matrixWorld.clone().invert();
  for (const mesh of meshes) {
    for (const [index, { matrix, position: place }] of piecesOf(mesh).entries()) {
      if (place.distanceTo(position) > 14) continue;
      const one = new Mesh(mesh.geometry, (mesh.material as MeshLambertMaterial).clone());
      mesh.getColorAt(index, (one.material as MeshLambertMaterial).color);
      one.applyMatrix4(new Matrix4().multiplyMatrices(intoStretch, matrix));
      stretch.add(one);
    }
  }
  return stretch;
}

/** The middles of a bridge's piers, each with a place beside it. */
export function piersOf(bridges: InstancedMesh): [beside: Vector3, middle: Vector3][] {
  return piecesOf(bridges)
    .filter(({ scale }) => scale.x < 2 && scale.z < 2)
    .map(({ position, quaternion }) => [new Vector3(3, 0, 0).applyQuaternion(quaternion).add(position), position]);
}
