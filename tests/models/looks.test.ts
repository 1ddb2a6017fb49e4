import { Float32BufferAttribute, Mesh, MeshBasicMaterial, type Object3D } from 'three';
import { test } from 'vitest';
import { RoundShapeTable } from '../../src/catalogues/round-skins';
import { TankClassTable } from '../../src/catalogues/tank-classes';
import { buildBomberModel } from '../../src/models/fleet/bomber-model';
import { createMeshKit } from '../../src/models/kit/mesh-kit';
import { ringOfCircles, warningMaterial } from '../../src/models/kit/warning-marks';
import { RoundModels } from '../../src/models/rounds/round-model';
import { PLAYER_COLOURS, TankModels } from '../../src/models/tanks/tank-models';
import { TankPaint } from '../../src/models/tanks/tank-paint';
import { plainForms } from '../play/fake-host';
import { expectLook } from '../play/picture';
import { fleetLibrary } from './model-files';

const forms = fleetLibrary();
await forms.loadFleetAssets();
const kit = createMeshKit();
const tanks = new TankModels(forms, new TankPaint(() => undefined));
const plainTanks = new TankModels(plainForms, new TankPaint(() => undefined));
const rounds = new RoundModels(() => undefined);

const masked = new MeshBasicMaterial({ vertexColors: true });

/** In place of a model's colours, where it takes a skin's paint, its accent and its trim, and how a pattern lies on it. */
function showMasks(model: Object3D): Object3D {
  model.traverse((node) => {
    const { geometry } = node as Mesh;
    const masks = geometry?.getAttribute('fleetMask');
    if (!masks) return;
    const pattern = geometry.getAttribute('fleetUV');
    const shades = Array.from({ length: masks.count }, (_, corner) => {
      const [across, along] = [pattern.getX(corner), pattern.getY(corner)].map((place) => Math.sin(3 * place));
      const shade = 0.3 * masks.getX(corner) + masks.getY(corner) + 0.1 * masks.getZ(corner);
      return Array(3).fill(
        shade * geometry.getAttribute('fleetTone').getX(corner) * (1 + 0.3 * across! + 0.3 * along!),
      );
    });
    const shown = geometry.clone().setAttribute('color', new Float32BufferAttribute(shades.flat(), 3));
    Object.assign(node, { geometry: shown, material: masked });
  });
  return model;
}

test.each(Object.keys(TankClassTable))('the %s looks as it should, also without its model file', async (model) => {
  await expectLook(`tanks/plain-${model}`, plainTanks.buildTankModel(kit.meshKit, ...PLAYER_COLOURS, model, 'navy').g);
  const { g } = tanks.buildTankModel(kit.meshKit, ...PLAYER_COLOURS, model, 'navy');
  await expectLook(`tanks/${model}`, g);
  await expectLook(`tanks/masks-${model}`, showMasks(g));
});

test.each(Object.keys(RoundShapeTable))('round %s looks as it should', async (ammo) => {
  await expectLook(`rounds/${ammo}`, rounds.buildRoundModel(ammo));
});

test('the bomber looks as it should', async () => {
  await expectLook('aircraft/bomber', buildBomberModel(kit, forms).g, { flies: true });
});

test('a warning ring lies round on the ground, its colour fading to the rim', async () => {
  const circles = [1, 0.8, 0.3].map((light, index) => ({ radius: 2 + index, tint: [light, light, light, 1] }));
  await expectLook('marks/warning-ring', new Mesh(ringOfCircles(circles, 32), warningMaterial({ vertexColors: true })));
});
