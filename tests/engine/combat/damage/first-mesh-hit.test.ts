import { BoxGeometry, BufferGeometry, InstancedMesh, Matrix4, Mesh, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { firstMeshHit, MeshHit } from '../../../../src/engine/combat/damage/first-mesh-hit';

const onAxis = (x: number) => new Vector3(x, 0.1, 0.2);
const hit = new MeshHit();

function boxAt(x: number): Mesh {
  const mesh = new Mesh(new BoxGeometry(2, 2, 2));
  mesh.position.x = x;
  mesh.rotation.y = Math.PI / 2;
  mesh.updateMatrixWorld();
  return mesh;
}

test('the nearest accepted mesh is met, with the normal in the world', () => {
  const [far, near] = [boxAt(8), boxAt(4)];
  const meshes = [far, new Mesh(new BufferGeometry()), near];
  expect(firstMeshHit(meshes, onAxis(0), onAxis(10), hit)).toBe(near);
  expect([hit.fraction, hit.point.x, hit.normal.x]).toEqual([0.3, 3, -1].map((value) => expect.closeTo(value)));
  expect(firstMeshHit(meshes, onAxis(0), onAxis(10), hit, { accepts: (mesh) => mesh !== near })).toBe(far);
  expect(firstMeshHit(meshes, onAxis(0), onAxis(2.9), hit)).toBeUndefined();
  expect(firstMeshHit(meshes, onAxis(3), onAxis(3), hit)).toBeUndefined();
});

test('the normal of a slanted plate turns as the plate is stretched', () => {
  const mesh = new Mesh(new BoxGeometry(2, 2, 2).rotateY(Math.PI / 4));
  mesh.scale.z = 3;
  mesh.updateMatrixWorld();
  expect(firstMeshHit([mesh], onAxis(-9), onAxis(0), hit)).toBe(mesh);
  expect(hit.normal.x / hit.normal.z).toBeCloseTo(-3);
});

test('from inside, only a two-sided test meets the wall', () => {
  const meshes = [boxAt(0)];
  expect(firstMeshHit(meshes, onAxis(0), onAxis(4), hit)).toBeUndefined();
  expect(firstMeshHit(meshes, onAxis(0), onAxis(4), hit, { twoSided: true })).toBe(meshes[0]);
});

test('vertices that have moved are met where they are now', () => {
  const mesh = new Mesh(new BoxGeometry(2, 2, 2));
  expect(firstMeshHit([mesh], onAxis(20), onAxis(40), hit)).toBeUndefined();
  mesh.geometry.translate(30, 0, 0);
  expect(firstMeshHit([mesh], onAxis(20), onAxis(40), hit)).toBe(mesh);
});

test('instances are told apart, and one that is scaled to nothing is not met', () => {
  const mesh = new InstancedMesh(new BoxGeometry(2, 2, 2), undefined, 3);
  mesh.setMatrixAt(0, new Matrix4().makeScale(0, 0, 0).setPosition(onAxis(2)));
  mesh.setMatrixAt(1, new Matrix4().makeTranslation(9, 0, 0));
  mesh.setMatrixAt(2, new Matrix4().makeTranslation(6, 0, 0));
  firstMeshHit([mesh], onAxis(0), onAxis(10), hit);
  expect([hit.instanceId, hit.point.x]).toEqual([2, 5]);
});
