import { Mesh, Raycaster, TorusKnotGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { crossMesh, MeshCrossing } from '../../../../src/engine/combat/damage/mesh-crossing';
import { lcgRandom } from '../../../../src/math/random-streams';

const knot = new TorusKnotGeometry();

test.each([
  { kind: 'indexed', geometry: knot },
  { kind: 'plain', geometry: knot.toNonIndexed() },
])('a segment meets the same face of a turned and stretched $kind mesh as a test of all faces', ({ geometry }) => {
  const mesh = new Mesh(geometry);
  mesh.rotation.set(0.4, 1, 0.2);
  mesh.scale.set(3, 1, 2);
  mesh.updateMatrixWorld();
  const random = lcgRandom(5);
  const anywhere = (reach: number) => new Vector3(random(), random(), random()).subScalar(0.5).multiplyScalar(reach);
  let hits = 0;
  for (let cast = 0; cast < 200; cast++) {
    const from = anywhere(12);
    const caster = new Raycaster(from, anywhere(3).sub(from).normalize(), 0, 8 * random());
    const nearest = new MeshCrossing();
    nearest.distance = caster.far;
    crossMesh(mesh, caster.ray, nearest);
    const [first] = caster.intersectObject(mesh);
    expect(nearest.mesh && [nearest.triangle, nearest.distance]).toEqual(first && [first.faceIndex, first.distance]);
    if (first) hits++;
  }
  expect(hits).toBeGreaterThan(30);
});
