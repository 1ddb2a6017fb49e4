import {
  DirectionalLight,
  HemisphereLight,
  Mesh,
  MeshLambertMaterial,
  type Object3D,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
} from 'three';
import { test } from 'vitest';
import { enemySkinIds } from '../../src/catalogues/enemy-pattern';
import { RoundShapeTable } from '../../src/catalogues/round-skins';
import { SkinTable } from '../../src/catalogues/skins';
import { TankClassTable } from '../../src/catalogues/tank-classes';
import { BatchMaterials } from '../../src/engine/rendering/batch-materials';
import { SceneBatcher } from '../../src/engine/rendering/scene-batcher';
import { ViewFrusta } from '../../src/engine/rendering/view-frusta';
import { createMeshKit } from '../../src/models/kit/mesh-kit';
import { poseRoundModel, RoundModels } from '../../src/models/rounds/round-model';
import { PLAYER_COLOURS, TankModels } from '../../src/models/tanks/tank-models';
import { TankPaint } from '../../src/models/tanks/tank-paint';
import { paintTwice } from '../play/painted-canvas';
import { FrameDrawer } from '../play/software-gl/frame-drawer';
import { fleetLibrary } from './model-files';

const ROUND_SKINS = ['factory', 'graffiti'] as const;

const forms = fleetLibrary();
await forms.loadFleetAssets();
const { meshKit } = createMeshKit();
const { paint, rounds } = await paintTwice((makeCanvas) => {
  const painted = { paint: new TankPaint(makeCanvas), rounds: new RoundModels(makeCanvas) };
  for (const skin of enemySkinIds) painted.paint.patternMaterial(skin);
  painted.paint.allSkins();
  for (const skin of ROUND_SKINS) painted.rounds.buildRoundModel('ap', skin);
  return painted;
});
const tanks = new TankModels(forms, paint);
const drawer = new FrameDrawer();

const tank = (model: string, skin: string): Object3D => tanks.buildTankModel(meshKit, ...PLAYER_COLOURS, model, skin).g;

/**
 * Draws them in rows on pale ground under the sun, each so far from the next, m; nothing moves there. In batches they look as
 * they do alone.
 */
async function line(
  name: string,
  things: readonly Object3D[],
  columns: number,
  gap: number,
  inBatches = false,
): Promise<void> {
  const ground = new Mesh(new PlaneGeometry(200, 200).rotateX(-Math.PI / 2), new MeshLambertMaterial());
  ground.receiveShadow = true;
  const sun = new DirectionalLight(0xffffff, 2.5);
  sun.position.set(-20, 30, 24);
  sun.castShadow = true;
  Object.assign(sun.shadow.camera, { left: -30, right: 30, top: 30, bottom: -30 }).updateProjectionMatrix();
  const rows = Math.ceil(things.length / columns);
  for (const [index, thing] of things.entries()) {
    thing.position.x += gap * ((index % columns) - (columns - 1) / 2);
    thing.position.z += gap * (Math.floor(index / columns) - (rows - 1) / 2);
  }
  const camera = new PerspectiveCamera(30, 120 / 56, 1, 200);
  const away = 0.88 * gap * columns;
  camera.position.set(0.35 * away, 0.62 * away, 0.7 * away);
  camera.lookAt(0, 0, 0);
  camera.updateMatrixWorld();
  const scene = new Scene().add(ground, sun, new HemisphereLight(0xffffff, 0x888888, 1), ...things);
  const frusta = new ViewFrusta();
  frusta.update(camera, sun);
  const batcher = new SceneBatcher(scene, new BatchMaterials(paint), frusta);
  if (inBatches) batcher.gather();
  const frame = drawer.expectFrame(name, scene, camera, 2);
  if (inBatches) batcher.release();
  await frame;
}

test('tanks of all paints stand in their colours on the ground, with their shadows', async () => {
  const paints = Object.entries(SkinTable).flatMap(([id, { cosmetic }]) => (cosmetic ? id : []));
  await line(
    'parade-paints',
    paints.map((skin) => tank('scout', skin)),
    4,
    10,
  );
});

test.each([false, true])('enemies wear the coats of their animals (in batches: %s)', async (inBatches) => {
  const enemies = enemySkinIds.map((skin) => tank('worker', skin));
  await line('parade-coats', enemies, 4, 10, inBatches);
});

test.each(Object.keys(TankClassTable))('the %s is painted and lit all over', async (model) => {
  const [front, back] = [tank(model, 'graphite'), tank(model, 'rescue')];
  back.rotation.y = Math.PI;
  await line(`parade-${model}`, [front, back], 2, 10);
});

test('rounds fly with their noses ahead, painted, glowing behind and trailing flames', async () => {
  const flying = Object.keys(RoundShapeTable).map((ammo, index) => {
    const round = rounds.buildRoundModel(ammo, ROUND_SKINS[index % 2]);
    poseRoundModel(round, { x: 0, y: 1.5, z: 0 }, { x: -1, y: 0, z: -0.4 }, 0);
    return round;
  });
  await line('parade-rounds', flying, 5, 2.8);
});
