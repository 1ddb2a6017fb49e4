import { Color, Group, Mesh, PerspectiveCamera, Scene, SphereGeometry } from 'three';
import { expect, test } from 'vitest';
import {
  CELL_PALETTE,
  cellShellMaterial,
  createCellBody,
  createCellCreature,
} from '../../../src/worlds/cell-creatures';
import { createOwnDnaWell } from '../../../src/worlds/cell-creatures/bodies/own-dna-well';
import { floraPrototypes } from '../../../src/worlds/cell-creatures/flora/prototypes';
import { createDistantCell } from '../../../src/worlds/cell-world/view/distant-cell';
import { groundTexture } from '../../../src/worlds/cell-world/view/ground-texture';
import { PaintedCanvas } from '../../play/painted-canvas';
import { expectPlaces, paintsOf } from '../../play/paints';
import { expectLook, expectPicture } from '../../play/picture';
import { drawChannels } from '../../play/shader-pictures';
import { FrameDrawer } from '../../play/software-gl/frame-drawer';

const growths = floraPrototypes().map(({ name, batches }) => ({
  name,
  growth: new Group().add(...batches.map(({ geometry, material }) => new Mesh(geometry, material))),
}));

test.each(['driller', 'macrophage', 'guard'] as const)('a %s looks as it should, and as it strikes', async (kind) => {
  const rig = createCellCreature(kind);
  await expectLook(`cells/${kind}`, rig.pose({}).root);
  await expectLook(`cells/${kind}-strikes`, rig.pose({ prepare: 1, attack: 1 }).root);
});

test('a cell looks as it should', async () => {
  await expectLook('cells/body', createCellBody(new Group(), { radius: 5 }).group);
});

test('the skin of a cell is nearly clear, tears open, and a piece of it fades', async () => {
  const scene = new Scene();
  scene.background = new Color(CELL_PALETTE.background);
  const skins = [-2.4, 0, 2.4].map((x) => {
    const skin = new Mesh(new SphereGeometry(1, 36, 24), cellShellMaterial(0x71cbe4, { rim: 0.9, breachable: true }));
    skin.position.x = x;
    scene.add(skin);
    return skin.material;
  });
  skins[1]!.uniforms.breach.value = 1;
  skins[2]!.opacity = 0.3;
  const camera = new PerspectiveCamera(36, 2);
  camera.position.set(1.5, 1.5, 6);
  camera.lookAt(scene.position);
  camera.updateMatrixWorld();
  await new FrameDrawer().expectFrame('cell-skin', scene, camera);
});

test('a distant cell looks like one near by, and the own DNA lies in its well', async () => {
  await expectLook('cells/distant', createDistantCell(new Group(), { radius: 5 }).group);
  const place = new Group();
  // The film over it is clear.
  createOwnDnaWell(place, () => 0, { x: 0, z: 0 }).cover.visible = false;
  await expectLook('cells/own-dna', place);
});

test.each(growths)('$name of the membrane looks as it should', async ({ name, growth }) => {
  await expectLook(`cells/flora-${name}`, growth);
});

test('each of them wears as much of every paint as it always has', async () => {
  const creatures = (['driller', 'macrophage', 'guard'] as const).map(
    (kind) => [kind, createCellCreature(kind).root] as const,
  );
  const cell = ['cell', createCellBody(new Group(), { radius: 5 }).group] as const;
  const models = [...creatures, cell, ...growths.map(({ name, growth }) => [name, growth] as const)];
  await expectPlaces('cells/places', models);
  const paints = models.map(([name, model]) => `${name}: ${paintsOf(model)}`).join('\n');
  await expect(paints).toMatchFileSnapshot('../../pictures/cells/paints.txt');
});

test('the membrane has its grain', async () => {
  const canvas = new PaintedCanvas(512, 512);
  groundTexture(() => canvas as unknown as HTMLCanvasElement);
  await canvas.fix();
  // Of the whole one would see but a grey field.
  const [width, height] = [80, 56];
  const rows = Array.from({ length: height }, (_, row) => [
    ...canvas.pixels.subarray(4 * row * canvas.width, 4 * (row * canvas.width + width)),
  ]);
  const data = new Uint8ClampedArray(rows.flat());
  await expectPicture('cells/grain', drawChannels({ image: { width, height, data } }));
});
