import { CylinderGeometry, DodecahedronGeometry, Group, type Mesh, MeshLambertMaterial, type Vector3 } from 'three';
import { addMesh } from '../../../../src/worlds/cell-creatures';
import type { LivingPlanet } from './living-planet';

const TRUNK = new CylinderGeometry(0.4, 0.6, 8, 7);
const LUMP = new DodecahedronGeometry(1);
const BARK = new MeshLambertMaterial({ color: 0x6b4f35 });
const LEAF = new MeshLambertMaterial({ color: 0x5f8f45 });

/** The direction so many metres along the route from the place of arrival. */
export const onRoute = ({ locations, radius }: LivingPlanet, arc: number): Vector3 =>
  locations.routeNormal(arc / radius);

function plant(world: LivingPlanet, id: string, direction: Vector3, hp: number, grow: (group: Group) => Mesh[]) {
  const group = new Group();
  const position = world.terrain.surfacePoint(direction, 0, group.position);
  group.quaternion.copy(world.terrain.frameAt(position).quaternion);
  world.scene.add(group);
  const bindings = grow(group).map((mesh) => ({ mesh }));
  return world.interactables.register({ id, hp, position, height: 10, radius: 4, staticGeometry: true, bindings })!;
}

/** Like the real ones, both reach into the ground. */
export function plantTree(world: LivingPlanet, id: string, direction: Vector3) {
  return plant(world, id, direction, 70, (group) => [
    addMesh(group, TRUNK, BARK, [0, 2.5, 0]),
    addMesh(group, LUMP, LEAF, [0, 7, 0], 2.6),
    addMesh(group, LUMP, LEAF, [1.6, 6, 0.5], 1.8),
  ]);
}

export function plantRock(world: LivingPlanet, id: string, direction: Vector3) {
  return plant(world, id, direction, 95, (group) => [addMesh(group, LUMP, BARK, [0, 0.2, 0], [2.8, 2, 2.4])]);
}
