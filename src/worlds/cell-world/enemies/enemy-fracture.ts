import {
  Box3,
  BufferGeometry,
  Float32BufferAttribute,
  InstancedMesh,
  Matrix4,
  type Mesh,
  Triangle,
  Vector3,
} from 'three';
import { listOf } from '../../cell-creatures';
import { pieceOf, worldTriangles } from '../pieces';
import type { CellEnemy } from './cell-enemy';

export interface EnemyFracture {
  count: number;
  /** Those that got a rigid body. */
  physical: number;
}

/** A mesh, or one instance of it, as it stood. */
interface Source {
  readonly mesh: Mesh;
  readonly toWorld: Matrix4;
  readonly box: Box3;
  readonly volume: number;
}

const MOST_INSTANCES = 6;
const MOST_SOURCES = 9;
const MOST_PIECES = 16;
/** m */
const LEAST_SIZE = 0.07;
const TANK_REACH = 5;
/** kg/m³ */
const DENSITY = 55;

function sourcesOf(mesh: Mesh): Source[] {
  const { geometry, matrixWorld } = mesh;
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  return listOf(mesh instanceof InstancedMesh ? Math.min(MOST_INSTANCES, mesh.count) : 1, (instance) => {
    const toWorld = new Matrix4();
    if (mesh instanceof InstancedMesh) mesh.getMatrixAt(instance, toWorld);
    const box = (geometry.boundingBox?.clone() ?? new Box3()).applyMatrix4(toWorld.premultiply(matrixWorld));
    const { x, y, z } = box.getSize(new Vector3());
    return { mesh, toWorld, box, volume: x * y * z };
  });
}

/** Eight wedges. Each is closed towards the centre, or it would be a shell that can't be seen from behind. */
function octantsOf({ mesh, toWorld, box }: Source): BufferGeometry[] {
  const whole = worldTriangles(mesh.geometry, toWorld);
  const [places, normals] = [whole.getAttribute('position'), whole.getAttribute('normal')];
  const centre = box.getCenter(new Vector3());
  const vertexOf = (corner: number) => mesh.geometry.index?.getX(corner) ?? corner;
  const octants = listOf(8, () => ({ corners: [] as number[], rim: new Map<number, [number, number]>() }));
  const face = new Triangle();
  const point = new Vector3();
  for (let first = 0; first < places.count; first += 3) {
    face.setFromAttributeAndIndices(places, first, first + 1, first + 2).getMidpoint(point);
    const { corners, rim } =
      octants[Number(point.x > centre.x) + 2 * Number(point.y > centre.y) + 4 * Number(point.z > centre.z)]!;
    for (let side = 0; side < 3; side++) {
      const [from, to] = [first + side, first + ((side + 1) % 3)];
      corners.push(from);
      // An edge that a neighbour runs along the other way lies inside the wedge's skin.
      const isShared = rim.delete(vertexOf(to) * places.count + vertexOf(from));
      if (!isShared) rim.set(vertexOf(from) * places.count + vertexOf(to), [from, to]);
    }
  }
  return octants
    .filter(({ corners }) => corners.length > 0)
    .map(({ corners, rim }) => {
      const wedgePlaces = corners.flatMap((corner) => point.fromBufferAttribute(places, corner).toArray());
      const wedgeNormals = corners.flatMap((corner) => point.fromBufferAttribute(normals, corner).toArray());
      for (const [from, to] of rim.values()) {
        face.setFromAttributeAndIndices(places, to, from, from).c.copy(centre);
        wedgePlaces.push(...face.a, ...face.b, ...face.c);
        wedgeNormals.push(...face.getNormal(point), ...point, ...point);
      }
      return new BufferGeometry()
        .setAttribute('position', new Float32BufferAttribute(wedgePlaces, 3))
        .setAttribute('normal', new Float32BufferAttribute(wedgeNormals, 3));
    });
}

function touchesTank({ position, scale }: Mesh, tank: Vector3): boolean {
  return new Box3().setFromCenterAndSize(position, scale).distanceToPoint(tank) < TANK_REACH;
}

/** The weak point bursts into eight, and the largest other parts fly off whole, away from `origin`. */
export function fractureCellEnemy(enemy: CellEnemy, origin = enemy.pos): EnemyFracture {
  const { hitMeshes, rig, world } = enemy;
  const isWeak = ({ mesh }: Source) => Number(mesh === rig.weakPoint);
  const cuts = hitMeshes.meshes
    .filter((mesh) => hitMeshes.isShown(mesh))
    .flatMap(sourcesOf)
    .sort((a, b) => isWeak(b) - isWeak(a) || b.volume - a.volume)
    .slice(0, MOST_SOURCES)
    .flatMap((source, number) => {
      const geometries = number === 0 ? octantsOf(source) : [worldTriangles(source.mesh.geometry, source.toWorld)];
      return geometries.map((geometry) => ({ geometry, material: source.mesh.material, number }));
    })
    .slice(0, MOST_PIECES);

  let physical = 0;
  cuts.forEach(({ geometry, material, number }, index) => {
    const piece = pieceOf(geometry, material, enemy.id, LEAST_SIZE);
    piece.castShadow = piece.receiveShadow = true;
    piece.userData.debrisDensity = DENSITY;
    // A body that starts inside the tank, as the arms that hold it would, throws it over.
    if (touchesTank(piece, world.ctx.player.pos)) piece.userData.fragmentRole = 'cosmetic';
    const velocity = piece.position.clone().sub(origin);
    if (velocity.lengthSq() < 1e-6) velocity.set(0.6, 1, 0.3);
    velocity.setLength(4 + (index % 3)).y += 3;
    world.scene.add(piece);
    if (world.fragments.add(piece, piece.scale, velocity, { x: 0.6 + 0.1 * number, y: 0.8, z: -0.5 }).body) physical++;
  });
  return { count: cuts.length, physical };
}
