import {
  Box3,
  BoxGeometry,
  BufferAttribute,
  type BufferGeometry,
  Color,
  Group,
  InstancedMesh,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  Scene,
  SphereGeometry,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import { type ActorFractureOptions, fractureActorMesh } from '../../../../src/engine/combat/debris/actor-fracture';
import { centralSurfacePoint } from '../../../../src/engine/combat/debris/central-surface-point';
import { convexHullOfPoints } from '../../../../src/engine/combat/debris/convex-hull';
import { fractureMeshNative } from '../../../../src/engine/combat/debris/native-fracture';
import { buildBomberModel } from '../../../../src/models/fleet/bomber-model';
import type { FleetForms } from '../../../../src/models/fleet/fleet-forms';
import { createMeshKit } from '../../../../src/models/kit/mesh-kit';
import { paintsOf } from '../../../play/paints';
import { differenceInLook } from '../../../play/picture';

const skin = Object.assign(new MeshStandardMaterial({ color: 0xff8844 }), { onBeforeCompile: () => {} });

/** Of a closed surface; a hole or a face turned inside out shows as a wrong number. */
function volumeOf(geometry: BufferGeometry): number {
  const positions = geometry.getAttribute('position');
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
  let volume = 0;
  for (let at = 0; at < positions.count; at += 3) {
    a.fromBufferAttribute(positions, at);
    b.fromBufferAttribute(positions, at + 1);
    volume += a.dot(b.cross(c.fromBufferAttribute(positions, at + 2))) / 6;
  }
  return volume;
}

/** One closed surface: the sides of three's own box don't share their normals, but they do share their corners. */
const boulder = (x = 0): Mesh => {
  const mesh = new Mesh(new SphereGeometry(1, 16, 12), skin);
  mesh.scale.set(3, 1, 1);
  mesh.position.set(x, 5, 0);
  return mesh;
};

test('a model all of one piece is cut across its longest sides, and every cut is closed', () => {
  const model = boulder(40);
  const { parts, sourceTriangles } = fractureMeshNative(model);
  expect(parts).toHaveLength(6);
  expect(sourceTriangles).toBe(16 * 12 * 2 - 32);
  const whole = new Mesh(model.geometry.toNonIndexed(), skin);
  const volumes = parts.map(({ geometry }) => volumeOf(geometry));
  expect(Math.min(...volumes)).toBeGreaterThan(0.5);
  expect(volumes.reduce((sum, volume) => sum + volume)).toBeCloseTo(3 * volumeOf(whole.geometry), 4);
  for (const { mesh, cutFaces, geometry } of parts) {
    expect(mesh.position.distanceTo(model.position)).toBeLessThan(2.6);
    expect(cutFaces).toBeGreaterThan(0);
    // The texture covers each face once.
    const { array } = geometry.getAttribute('uv');
    expect([Math.min(...array), Math.max(...array)]).toEqual([0, 1].map((end) => expect.closeTo(end, 0.5)));
  }
  // The cuts are straight: no piece reaches into another.
  const boxes = parts.map(({ mesh }) => new Box3().setFromObject(mesh));
  for (const box of boxes) {
    const shared = boxes.map((other) =>
      other === box ? new Vector3() : box.clone().intersect(other).getSize(new Vector3()),
    );
    expect(Math.max(...shared.map(({ x, y, z }) => Math.min(x, y, z)))).toBeLessThan(0.01);
  }
  expect(fractureMeshNative(model, { split: false }).parts).toHaveLength(1);
  // So is a cut with a hundred corners.
  const ball = new SphereGeometry(1, 100, 60);
  const volume = fractureMeshNative(new Mesh(ball, skin)).parts.reduce((sum, part) => sum + volumeOf(part.geometry), 0);
  expect(volume).toBeCloseTo(volumeOf(ball.toNonIndexed()), 4);
  // Their shader is that of the whole.
  const scales = Object.assign(skin.clone(), { customProgramCacheKey: () => 'scales' });
  const [scaly] = fractureMeshNative(new Mesh(model.geometry, scales)).parts;
  expect(scaly!.materials[0]!.customProgramCacheKey()).toBe('scales');
  // A beam's red top is cut along with it.
  const sides = [0xffff, 0xffff, 0xff0000, 0xffff, 0xffff, 0xffff].map((color) => new MeshStandardMaterial({ color }));
  const beam = fractureMeshNative(new Mesh(new BoxGeometry(9, 1, 1), sides));
  const tops = beam.parts.filter(({ materials }) =>
    materials.some((material) => (material as MeshStandardMaterial).color.getHex() === 0xff0000),
  );
  expect(tops).toHaveLength(6);
  for (const { geometry, materials } of beam.parts) {
    for (const { start, materialIndex = -1 } of geometry.groups) {
      const isTop = geometry.getAttribute('normal').getY(start) > 0.5;
      const { color } = materials[materialIndex] as MeshStandardMaterial;
      expect(color.getHex()).toBe(isTop ? 0xff0000 : 0xffff);
    }
  }
});

test('a model of many parts comes apart along its seams, neighbours together', () => {
  const model = new Group();
  for (let index = 0; index < 30; index++) model.add(boulder(10 * index));
  const hidden = boulder(500);
  hidden.visible = false;
  const painted = new BoxGeometry().setAttribute('color', new BufferAttribute(new Float32Array(3 * 24).fill(0.5), 3));
  const crates = new InstancedMesh(painted, skin, 3);
  crates.setMatrixAt(0, new Matrix4().makeTranslation(-10, 0, 0));
  crates.setMatrixAt(1, new Matrix4().makeScale(0, 0, 0));
  crates.setMatrixAt(2, new Matrix4().makeTranslation(-20, 0, 0).scale(new Vector3(-1, 1, 1)));
  crates.position.x = -40;
  for (const index of [0, 1, 2]) crates.setColorAt(index, new Color(0.5, 0, 0));
  model.add(hidden, crates);
  const { parts } = fractureMeshNative(model, { maxPieces: 18 });
  expect(parts).toHaveLength(18);
  const places = parts.map(({ center }) => center.x);
  expect(places).toEqual([...places].sort((a, b) => a - b));
  expect([places[0], places[17]]).toEqual([-55, 290]);
  // What is painted keeps its colours, and nothing else turns black beside it.
  const shades = parts.map(({ geometry }) => geometry.getAttribute('color').getX(0));
  expect([shades[0], shades[17]]).toEqual([0.5, 1]);
  expect(parts[0]?.materials[0]).toMatchObject({ color: { r: 0.5 * skin.color.r, b: 0 } });
  expect(parts[0]?.materials[0]?.onBeforeCompile, 'its own shader').toBe(skin.onBeforeCompile);
  // A mirrored instance is not turned inside out, and of the others nothing is lost.
  const [crate, ...rest] = parts.map(({ geometry }) => volumeOf(geometry));
  const whole = 3 * volumeOf(boulder().geometry.toNonIndexed());
  expect([crate, rest.reduce((sum, volume) => sum + volume)]).toEqual([
    expect.closeTo(2),
    expect.closeTo(30 * whole, 1),
  ]);
});

test('the pieces of a painted model look like the whole', () => {
  const forms = { fleetForm: (_name, fallback) => fallback } as Partial<FleetForms> as FleetForms;
  const whole = buildBomberModel(createMeshKit(), forms).g;
  const pieces = new Group().add(...fractureMeshNative(whole).parts.map(({ mesh }) => mesh));
  expect(pieces.children).toHaveLength(18);
  expect(differenceInLook(whole, pieces)).toBe(0);
  const paints = [whole, pieces].map((model) => paintsOf(model).replace(/, shadow .*/, ''));
  expect(paints[1]).toBe(paints[0]);
});

test('a hull encloses its points, and what is flat has none', () => {
  const points = Array.from({ length: 400 }, (_, index) =>
    new Vector3().setFromSphericalCoords(2, Math.acos(1 - index / 200), 2.4 * index).setX(index % 7),
  );
  const hull = convexHullOfPoints(points, { maxVertices: 32 });
  expect(hull?.vertices.length).toBeLessThanOrEqual(32);
  for (const face of hull?.faces ?? []) {
    const [a, b, c] = face.slice(0, 3).map((index) => hull?.vertices[index]) as [Vector3, Vector3, Vector3];
    expect(b.clone().sub(a).cross(c.clone().sub(a)).dot(a)).toBeGreaterThan(0);
  }
  expect(convexHullOfPoints(points.slice(0, 3))).toBeUndefined();
});

test.each([false, true])('a death breaks the same way each time; own geometry: %s', (preserveGeometry) => {
  const die = (seed: number, direction?: Vector3) => {
    const scene = new Scene();
    const model = boulder(40);
    const thrown: number[][] = [];
    const add: ActorFractureOptions['add'] = (mesh, size, velocity) => {
      thrown.push([...mesh.position.toArray(), ...size.toArray(), ...velocity.toArray()]);
      return undefined;
    };
    const ground = () => 4.5;
    const result = fractureActorMesh(model, { scene, add, seed, direction, preserveGeometry, ground, owner: 'demon' });
    expect(model.visible).toBe(false);
    expect(scene.children).toHaveLength(result.count);
    expect(scene.children[0]?.userData).toMatchObject({ actorFragment: 'demon', debrisDensity: 55 });
    return thrown;
  };
  const thrown = die(0);
  expect(thrown.length).toBeGreaterThan(5);
  expect(thrown.length).toBeLessThanOrEqual(48);
  for (const [x = 0, y = 0, z = 0, width, , , vx = 0] of thrown) {
    expect(Math.hypot((x - 40) / 3, y - 5, z)).toBeLessThan(2);
    if (!preserveGeometry) expect(width).toBeLessThan(0.8);
    // Out of the middle, not into it.
    if (Math.abs(x - 40) > 1) expect(Math.sign(vx)).toBe(Math.sign(x - 40));
  }
  const mean = (pieces: number[][], at: number) => pieces.reduce((sum, piece) => sum + piece[at]!, 0) / pieces.length;
  expect(mean(thrown, 7), 'up').toBeGreaterThan(3);
  expect(mean(die(0, new Vector3(0, 0, 1)), 8) - mean(thrown, 8), 'with the blow').toBeCloseTo(4);
  // Not a cloud of dust.
  expect(Math.max(...thrown.map(([, , , width]) => width!))).toBeGreaterThan(0.25);
  expect(die(1)).toEqual(thrown);
  expect(die(2)).not.toEqual(thrown);
});

test('an aim point lies on the surface nearest to the middle', () => {
  const ring = new Group().add(boulder(-6), boulder(6));
  const { x, y } = centralSurfacePoint(ring);
  expect(Math.abs(x)).toBeCloseTo(3, 0);
  expect(y).toBeCloseTo(5, 0);
  expect(centralSurfacePoint(new Group()).length()).toBe(0);
});
