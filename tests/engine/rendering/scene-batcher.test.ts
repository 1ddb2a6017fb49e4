import {
  BoxGeometry,
  Color,
  Frustum,
  Group,
  InstancedBufferAttribute,
  InstancedMesh,
  type Material,
  Matrix4,
  Mesh,
  MeshLambertMaterial,
  MeshStandardMaterial,
  type Object3D,
  Scene,
  ShaderMaterial,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import { BatchMaterials } from '../../../src/engine/rendering/batch-materials';
import { SceneBatcher } from '../../../src/engine/rendering/scene-batcher';
import { addDetailBox, bakeDetails } from '../../../src/models/details/detail-boxes';
import { allowBatching } from '../../../src/models/kit/allow-batching';
import { TankPaint } from '../../../src/models/tanks/tank-paint';

const box = new BoxGeometry();
const matte = (color: number, more = {}) => new MeshLambertMaterial({ color, flatShading: true, ...more });

function stage() {
  const scene = new Scene();
  const paint = new TankPaint(() => undefined);
  const within = (reach: number) =>
    new Frustum().setFromProjectionMatrix(new Matrix4().makeScale(1 / reach, 1 / reach, 1 / reach));
  const batcher = new SceneBatcher(scene, new BatchMaterials(paint), { view: within(100), shadow: within(20) });

  function put(x: number, material: Material, parent: Object3D = scene): Mesh {
    const mesh = new Mesh(box, material);
    mesh.position.x = x;
    mesh.castShadow = mesh.receiveShadow = true;
    parent.add(mesh);
    return mesh;
  }

  /** For each call of one frame, the place along x and the colour of every copy. */
  function drawFrame(pass: 'view' | 'shadow' = 'view'): string[][] {
    const calls: string[][] = [];
    batcher.gather();
    scene.traverseVisible((node) => {
      if (!(node instanceof Mesh) || node.layers.mask === 0 || (pass === 'shadow' && !node.castShadow)) return;
      if (pass === 'shadow') (node.onBeforeShadow as () => void)();
      calls.push(Array.from({ length: node.count }, (_, index) => copyOf(node, index)));
    });
    batcher.release();
    return calls;
  }
  return { scene, batcher, paint, put, drawFrame };
}

function copyOf(mesh: Mesh, index: number): string {
  const matrix = new Matrix4();
  const colour = (mesh.material as Partial<MeshLambertMaterial>).color?.clone() ?? new Color();
  if (mesh instanceof InstancedMesh) {
    mesh.getMatrixAt(index, matrix);
    if (mesh.instanceColor) colour.multiply(mesh.getColorAt(index, new Color()));
  }
  return `${new Vector3().applyMatrix4(matrix.premultiply(mesh.matrixWorld)).x} ${colour.getHexString()}`;
}

test('what looks alike is drawn in one call, where it is now and in its own colour', () => {
  const { scene, put, drawFrame } = stage();
  const cart = new Group();
  scene.add(cart);
  put(50, matte(0x0000ff));
  const crate = put(1, matte(0xff0000), cart);
  const wheels = new InstancedMesh(box, matte(0x00ff00), 2);
  wheels.setMatrixAt(1, new Matrix4().makeTranslation(3, 0, 0));
  wheels.receiveShadow = true;
  cart.add(wheels);
  addDetailBox(crate, 0xffff00, [1, 1, 1], [0.5, 0, 0]);
  addDetailBox(crate, 0x00ffff, [1, 1, 1], [-0.5, 0, 0]);
  bakeDetails(crate);

  cart.position.x = 10;
  const details = ['11.5 ffff00', '10.5 00ffff'];
  expect(drawFrame()).toEqual([['11 ff0000', '10 00ff00', '13 00ff00', '50 0000ff'], details]);
  expect(drawFrame('shadow')).toEqual([['11 ff0000']]);
  // What is left alone draws itself again.
  cart.visible = false;
  expect(drawFrame()).toEqual([['50 0000ff']]);
});

test('a batch sends its places and colours again only when they have changed', () => {
  const { scene, put, drawFrame } = stage();
  const paint = matte(0xff0000);
  const [crate] = [put(0, paint), put(1, paint)];
  drawFrame();
  const { instanceMatrix, instanceColor } = scene.getObjectByProperty('isInstancedMesh', true) as InstancedMesh;
  const sent = () => [instanceMatrix.version, instanceColor!.version];
  drawFrame();
  expect(sent()).toEqual([1, 1]);
  crate.position.x = 0.1;
  drawFrame();
  drawFrame();
  expect(sent()).toEqual([2, 1]);
  paint.color.set(0x123456);
  drawFrame();
  expect(sent()).toEqual([2, 2]);
});

test('what a batch would draw differently stays by itself', () => {
  const { paint, put, drawFrame } = stage();
  const odd = [{ transparent: true }, { emissive: 0xff0000 }, { vertexColors: true }, { flatShading: false }];
  for (let pair = 0; pair < 2; pair++) {
    // A tank glows where it was struck.
    const glowing = paint.fleetPaintMaterial('army');
    glowing.emissive.set(0xff0000);
    for (const material of [...odd.map((more) => matte(0xffffff, more)), glowing]) put(0, material);
    put(0, matte(0xffffff)).scale.x = -1;
  }
  put(0, matte(0xffffff));
  put(0, matte(0xffffff));
  expect(drawFrame().map(({ length }) => length)).toEqual([...Array(12).fill(1), 2]);
});

test('tanks of all skins, whole or burnt, share a call and keep their looks apart', () => {
  const { scene, paint, put, drawFrame } = stage();
  const burnt = paint.fleetPaintMaterial('army');
  burnt.color.setScalar(0.2);
  put(0, burnt);
  for (const skin of ['army', 'unknown', 'panda']) put(0, paint.fleetPaintMaterial(skin));
  expect(drawFrame()).toHaveLength(1);
  const batch = scene.getObjectByProperty('isInstancedMesh', true) as InstancedMesh;
  const [wreck, army, unknown, panda] = [0, 1, 2, 3].map((copy) =>
    batch.getColorAt(copy, new Color()).toArray().join(),
  );
  expect(unknown).toBe(army);
  expect(new Set([wreck, army, panda]).size).toBe(3);
});

const patched = () => Object.assign(new MeshStandardMaterial(), { onBeforeCompile() {} });
const withOwnInstances = box.clone().setAttribute('phase', new InstancedBufferAttribute(new Float32Array(1), 1));

test.each([
  { what: 'a standard material', material: new MeshStandardMaterial(), calls: 1 },
  { what: 'no shadows on them', material: new MeshStandardMaterial(), more: { receiveShadow: false }, calls: 1 },
  { what: 'a patch that knows instances', material: allowBatching(patched()), calls: 1 },
  { what: 'a patch that may not', material: patched(), calls: 100 },
  { what: 'a shader of their own', material: new ShaderMaterial(), calls: 100 },
  { what: 'per-instance attributes', material: matte(0xffffff), more: { geometry: withOwnInstances }, calls: 100 },
])('100 equal boxes with $what take $calls', ({ material, more, calls }) => {
  const { batcher, put, drawFrame } = stage();
  for (let x = 0; x < 100; x++) Object.assign(put(x / 2, material), more);
  expect(drawFrame()).toHaveLength(calls);
  expect(batcher.state()).toMatchObject(calls === 1 ? { batched: 100, refused: 0 } : { batched: 0, refused: 100 });
});

test('a batch grows with a collapse and is freed when the rubble has long gone', () => {
  const { scene, put, drawFrame } = stage();
  const rubble = Array.from({ length: 200 }, () => put(0, matte(0xffffff)));
  expect(drawFrame().map(({ length }) => length)).toEqual([200]);
  scene.remove(...rubble);
  for (let frame = 0; frame < 400; frame++) expect(drawFrame()).toEqual([]);
  expect(scene.getObjectByName('batches')?.children).toEqual([]);
});
