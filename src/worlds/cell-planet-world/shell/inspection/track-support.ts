import { InstancedMesh, Matrix4, type Mesh, Vector3 } from 'three';
import { turned } from '../../../../math/attitude';
import { UP } from '../../../../math/axes';
import type { CellPlanet } from '../cell-planet';
import { visibleGroundPoint } from './visible-ground';

/** Vertices up to this far above the lowest one are a track's sole, m. */
const SOLE = 0.04;

function worldVertices(mesh: Mesh): Vector3[] {
  const vertices = mesh.geometry.getAttribute('position');
  const instances = Array.from({ length: mesh instanceof InstancedMesh ? mesh.count : 1 }, (_, index) => {
    const matrix = new Matrix4();
    if (mesh instanceof InstancedMesh) mesh.getMatrixAt(index, matrix);
    return matrix.premultiply(mesh.matrixWorld);
  });
  return instances.flatMap((matrix) =>
    Array.from({ length: vertices.count }, (_, index) =>
      new Vector3().fromBufferAttribute(vertices, index).applyMatrix4(matrix),
    ),
  );
}

/** For each track, in the world: those of its belt, and those of belt and links together. */
export function soleVertices({ player, physics }: Pick<CellPlanet, 'player' | 'physics'>) {
  const { g, trackBelts } = player.t;
  g.updateWorldMatrix(true, true);
  const toTank = g.matrixWorld.clone().invert();
  const heightOf = (vertex: Vector3) => vertex.clone().applyMatrix4(toTank).y;
  const upTo = (height: number, vertices: Vector3[]) => vertices.filter((vertex) => heightOf(vertex) <= height + SOLE);
  return trackBelts.map(({ belt, batch }) => {
    const own = worldVertices(belt);
    const links = batch ? worldVertices(batch.mesh) : [];
    // The belt rides on its links, so its sole lies higher than the tank's.
    return { belt: upTo(Math.min(...own.map(heightOf)), own), all: upTo(physics.soleLocalY, [...own, ...links]) };
  });
}

/** How the drawn tracks stand on the true ground and on the drawn one; gaps in m. */
export function trackSupport(planet: CellPlanet) {
  const { physics } = planet;
  const { position, quaternion } = physics.tank;
  const soles = soleVertices(planet);
  const trueGap = (vertex: Vector3) => physics.groundDistance(vertex);
  const seenGap = (vertex: Vector3) => vertex.length() - (visibleGroundPoint(planet, vertex)?.length() ?? -Infinity);
  const least = (of: 'belt' | 'all', gap: typeof trueGap) => soles.map((track) => Math.min(...track[of].map(gap)));
  const hullUp = turned(UP, quaternion, new Vector3());
  return {
    belts: least('belt', trueGap),
    visualBelts: least('belt', seenGap),
    shoes: least('all', trueGap),
    visualShoes: least('all', seenGap),
    radialAlignment: hullUp.dot(physics.upAt(position)),
    terrainAlignment: hullUp.dot(physics.normalTerrain(position)),
    wheels: physics.state().wheels,
    colliders: physics.terrainColliders.state(),
  };
}
