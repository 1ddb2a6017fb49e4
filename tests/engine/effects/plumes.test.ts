import {
  BoxGeometry,
  Color,
  type InstancedBufferGeometry,
  Matrix4,
  Mesh,
  MeshLambertMaterial,
  Scene,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import type { DebrisItem } from '../../../src/engine/contracts/debris';
import { MOST_BILLOWS } from '../../../src/engine/effects/billows';
import { DebrisDust } from '../../../src/engine/effects/debris-dust';
import { FireAndDust } from '../../../src/engine/effects/fire-and-dust';
import { SPOT_ROW } from '../../../src/engine/effects/particle-cloud';
import { Plumes } from '../../../src/engine/effects/plumes';
import { FlatGround, seaLevel } from '../../../src/engine/ground-frame/flat-ground';
import { SphericalGround } from '../../../src/engine/ground-frame/spherical-ground';
import { puffsIn } from '../../play/drawn-things';

const STEP = 1 / 60;

function field(level: number) {
  const scene = new Scene();
  const ground = { level };
  const eye = new Vector3(0, 10, 80);
  const plumes = new Plumes({
    scene,
    eye,
    ground: new FlatGround({ height: () => ground.level, waterLevel: seaLevel }),
    quality: () => 2,
  });
  const geometry = (scene.getObjectByName('billows') as Mesh).geometry as InstancedBufferGeometry;
  const run = (seconds: number) => {
    for (let step = 0; step < seconds / STEP; step++) plumes.update(STEP);
  };
  const drawn = (name: string) => {
    const values = geometry.getAttribute(name);
    return Array.from({ length: geometry.instanceCount }, (_, row) => new Vector3().fromBufferAttribute(values, row));
  };
  return { scene, ground, eye, plumes, run, drawn };
}

test.each([
  { place: 'on land', level: 5, y: 5, radius: 15, burns: true, clods: true },
  { place: 'of a dart', level: 5, y: 5, radius: 2, burns: false, clods: true },
  { place: 'in the air', level: 5, y: 40, radius: 15, burns: true, clods: false },
  { place: 'in the water', level: -3, y: 0, radius: 15, burns: false, clods: false },
])('a blast $place', ({ level, y, radius, burns, clods }) => {
  const { plumes, run, drawn } = field(level);
  plumes.blast({ x: 0, y, z: 0 }, radius);
  run(0.1);
  expect(drawn('ball').length).toBeGreaterThan(0);
  expect(drawn('state').some(({ y: heat }) => heat > 0.5)).toBe(burns);
  expect(plumes.chips.mesh.visible).toBe(clods);
  // Nothing else is as pale as spray.
  expect(drawn('paint').some(({ z: blue }) => blue > 0.7)).toBe(level < 0);
});

test('a barrage stays within its pool, and leaves nothing to draw', () => {
  const { scene, plumes, run, drawn } = field(5);
  const { mesh: clods } = plumes.chips;
  for (let blast = 0, thrown = 0; blast < 30; blast++) {
    plumes.blast({ x: 3 * blast, y: 5, z: 0 }, 34);
    run(0.05);
    expect(clods.count, 'none vanishes in flight').toBeGreaterThanOrEqual(thrown);
    thrown = clods.count;
  }
  expect(plumes.billows.count).toBeLessThanOrEqual(MOST_BILLOWS);
  plumes.blast({ x: 900, y: 5, z: 0 }, 15);
  run(0.1);
  expect(drawn('ball').filter(({ x }) => x > 800).length, 'the newest is seen best').toBeGreaterThan(20);
  expect(drawn('ball').every((centre) => Number.isFinite(centre.length()))).toBe(true);
  run(50);
  expect(scene.children.filter(({ visible }) => visible)).toEqual([]);
});

test('dust is drawn from far to near', () => {
  const { plumes, eye, run, drawn } = field(5);
  for (const z of [20, -60, 0]) plumes.thud({ x: 0, y: 5, z }, 5);
  run(1);
  const distances = drawn('ball').map((centre) => Math.round(centre.distanceTo(eye)));
  expect(distances).toEqual(distances.toSorted((a, b) => b - a));
});

test('clods come to rest on the ground, and follow it into a crater', () => {
  const { plumes, ground, run } = field(5);
  const matrix = new Matrix4();
  plumes.blast({ x: 0, y: 5, z: 0 }, 15);
  const earth = new Color();
  plumes.chips.mesh.getColorAt(0, earth);
  expect(earth.r).toBeGreaterThan(1.3 * earth.b);
  for (const level of [5, 3]) {
    ground.level = level;
    run(6);
    for (let clod = 0; clod < plumes.chips.mesh.count; clod++) {
      plumes.chips.mesh.getMatrixAt(clod, matrix);
      expect(matrix.elements[13]).toBeCloseTo(level, 0);
    }
  }
});

test('a piece of a house raises dust once as it breaks off, and once as it lands', () => {
  const m = new Mesh(new BoxGeometry(), new MeshLambertMaterial());
  m.userData.exactBox = true;
  const piece = { m, v: new Vector3(), policy: { mass: 90, span: 3 } } as unknown as DebrisItem;
  const seen: string[] = [];
  const dust = new DebrisDust(
    [piece],
    { crumble: () => seen.push('crumble'), thud: () => seen.push('thud') },
    new FlatGround({ height: () => 0 }),
  );
  for (const speed of [0, -3, -6, -9, 0, 0]) {
    piece.v.y = speed;
    dust.update();
  }
  expect(seen).toEqual(['crumble', 'thud']);
});

const RADIUS = 520;
const planet = new SphericalGround({
  radius: RADIUS,
  center: new Vector3(),
  upAt: (point, out = new Vector3()) => out.copy(point).normalize(),
  normalAt: (point, out = new Vector3()) => out.copy(point).normalize(),
  surfacePoint: (direction, height = 0, out = new Vector3()) => out.copy(direction).setLength(RADIUS + height),
  signedDistance: ({ x, y, z }) => Math.hypot(x, y, z) - RADIUS,
});

const floors = [
  { place: 'a dry cave floor at −30 m', ground: new FlatGround({ height: () => -30 }), at: new Vector3(5, -30, 5) },
  { place: 'the underside of a planet', ground: planet, at: new Vector3(0.6, -0.8, 0).multiplyScalar(RADIUS) },
];

test.each(floors)('a blast just over $place burns and marks it, throws up its earth, and its smoke climbs', (floor) => {
  const { ground, at } = floor;
  const scene = new Scene();
  const burns: Vector3[] = [];
  const marks = { scorch: (place: Vector3) => burns.push(place.clone()), stamp() {}, update() {} };
  const effects = new FireAndDust({ scene, eye: new Vector3(), ground, quality: () => 2, marks });
  const billows = (scene.getObjectByName('billows') as Mesh).geometry as InstancedBufferGeometry;
  const rows = (name: string) =>
    Array.from({ length: billows.instanceCount }, (_, row) =>
      new Vector3().fromBufferAttribute(billows.getAttribute(name), row),
    );
  const up = ground.up(at, new Vector3());
  effects.blast(at.clone().addScaledVector(up, 2), 15);
  effects.update(STEP);
  expect(rows('state').some((state) => state.y > 1)).toBe(true);
  // Spurts and dust come out of the ground, not out of the air.
  expect(rows('ball').filter((ball) => Math.abs(ground.altitude(ball)) < 1.2).length).toBeGreaterThan(9);
  expect(burns.map((burn) => burn.distanceTo(at) < 3)).toEqual([true]);
  const rings = scene.children.filter((node) => node.visible && (node as Mesh).geometry.type === 'RingGeometry');
  const tilts = rings.map(({ quaternion }) => new Vector3(0, 1, 0).applyQuaternion(quaternion).angleTo(up));
  expect(tilts).toEqual([expect.closeTo(0)]);
  for (let step = 0; step < 12; step++) effects.update(STEP);
  const { additive, normal } = effects.effects.particles;
  const sparks = Array.from({ length: additive.count }, (_, spark) =>
    ground.altitude(new Vector3().fromArray(additive.rows, SPOT_ROW * spark)),
  );
  // They fly in all directions, not in a disc.
  expect(sparks.filter((height) => Math.abs(height - 1.8) < 0.3).length).toBeLessThan(sparks.length / 2);
  for (let step = 0; step < 228; step++) effects.update(STEP);
  expect(Math.max(...rows('ball').map((ball) => ground.altitude(ball)))).toBeGreaterThan(8);
  const smoke = new Vector3().fromArray(normal.rows);
  expect(ground.altitude(smoke)).toBeGreaterThan(5);
  const clod = new Matrix4();
  effects.plumes.chips.mesh.getMatrixAt(0, clod);
  expect(Math.abs(ground.altitude(new Vector3().setFromMatrixPosition(clod)))).toBeLessThan(0.3);
});

test.each(floors)('over $place the smoke of a gun goes where it points', ({ ground, at }) => {
  const up = ground.up(at, new Vector3());
  const mouth = at.clone().addScaledVector(up, 3);
  for (const way of [new Vector3(1, 0, 0), new Vector3(0, 0, -1), new Vector3(1, 0, 1)]) {
    const scene = new Scene();
    const effects = new FireAndDust({ scene, eye: mouth, ground, quality: () => 2 });
    const direction = way.projectOnPlane(up).normalize();
    effects.muzzle(mouth, direction);
    for (let step = 0; step < 20; step++) {
      effects.update(STEP);
      // Nothing flies back into the tank.
      const ahead = puffsIn(scene).map((puff) => puff.sub(mouth).dot(direction));
      expect(Math.min(...ahead)).toBeGreaterThan(-1.05);
    }
    const { normal } = effects.effects.particles;
    const sizes = Array.from({ length: normal.count }, (_, puff) => normal.rows[SPOT_ROW * puff + 3]!);
    expect(Math.min(...sizes)).toBeGreaterThan(1.5);
    const drift = puffsIn(scene).reduce((sum, puff) => sum.add(puff).sub(mouth), new Vector3());
    expect(drift.projectOnPlane(up).angleTo(direction)).toBeLessThan(0.3);
  }
});
