/*
 * Builds each tank class, round shape, fauna kind, plant form, tree species and nature prop type,
 * along with a bomber and four kinds of planet scenery, and hands them as pairs of name and scene
 * object to expectPlaces. The fleet library is shared and filled while the module loads, so the
 * forms are there before the first builder runs. Chance is pinned by seeds and constants, because
 * a recorded look can only be compared if two runs build the same thing.
 */
import { Mesh, MeshLambertMaterial, type Object3D } from 'three';
import { test } from 'vitest';
import { RoundShapeTable } from '../../src/catalogues/round-skins';
import { TankClassTable } from '../../src/catalogues/tank-classes';
import { NatureProp } from '../../src/engine/flat-world/scenery/nature-prop';
import { NATURE_PROP_TYPES, type NaturePropType } from '../../src/engine/flat-world/scenery/nature-prop-types';
import { buildTreeModel } from '../../src/engine/flat-world/scenery/tree-models';
import { TREE_SPECIES, type TreeSpecies } from '../../src/engine/flat-world/scenery/tree-species';
import { lcgRandom } from '../../src/math/random-streams';
import { buildBomberModel } from '../../src/models/fleet/bomber-model';
import { createMeshKit } from '../../src/models/kit/mesh-kit';
import { RoundModels } from '../../src/models/rounds/round-model';
import { PLAYER_COLOURS, TankModels } from '../../src/models/tanks/tank-models';
import { TankPaint } from '../../src/models/tanks/tank-paint';
import { faunaShapes } from '../../src/worlds/cell-planet-world/shell/fauna/fauna-bodies';
import { FAUNA_KINDS } from '../../src/worlds/cell-planet-world/shell/fauna/fauna-kinds';
import { FaunaRig } from '../../src/worlds/cell-planet-world/shell/fauna/fauna-rig';
import { PLANT_FORMS } from '../../src/worlds/cell-planet-world/shell/view/undergrowth/plant-forms';
import { NatureModels } from '../../src/worlds/cell-planet-world/surface/land/nature-models';
import { structureYard } from '../engine/structures/structure-yard';
import { plainForms } from '../play/fake-host';
import { expectPlaces } from '../play/paints';
import { fleetLibrary } from './model-files';

const forms = fleetLibrary();
await forms.loadFleetAssets();
const kit = createMeshKit();
/**
 * The builders here get undefined in place of a canvas, so they have to manage without pictures.
 */
const noCanvas = () => undefined;

test('tanks, rounds and aircraft wear each paint where they always have', async () => {
  // Each class is built twice, once from the loaded fleet and once from the plain forms. The
  // prefix keeps the names apart, since both sets end up in one list.
  const tanks = [forms, plainForms].flatMap((library, index) => {
    const builder = new TankModels(library, new TankPaint(noCanvas));
    return Object.keys(TankClassTable).map((id) => {
      const { g } = builder.buildTankModel(kit.meshKit, ...PLAYER_COLOURS, id, 'navy');
      return [index === 0 ? id : `plain ${id}`, g] as const;
    });
  });
  const builder = new RoundModels(noCanvas);
  const rounds = Object.keys(RoundShapeTable).map((id) => [`round ${id}`, builder.buildRoundModel(id)] as const);
  await expectPlaces('tanks/places', [...tanks, ...rounds, ['bomber', buildBomberModel(kit, forms).g]]);
});

test('so do plants, creatures of the planet and small things on the land', async () => {
  const { context } = structureYard();
  // Each planet model gets its own generator started at 1, so it does not depend on how many
  // models were built before it. Trees draw a constant 0.5 instead.
  const models: [string, Object3D][] = [
    ...FAUNA_KINDS.map((kind): [string, Object3D] => [kind.kind, new FaunaRig(kind.kind, faunaShapes(1)).root]),
    ...Object.entries(PLANT_FORMS).map(([id, form]): [string, Object3D] => [
      id,
      new Mesh(form(false), new MeshLambertMaterial({ vertexColors: true })),
    ]),
    ...(['rock', 'cactus', 'spire', 'reedBed'] as const).map((id): [string, Object3D] => [
      `planet ${id}`,
      new NatureModels(lcgRandom(1))[id](),
    ]),
    ...(Object.keys(TREE_SPECIES) as TreeSpecies[]).map((species): [string, Object3D] => [
      species,
      buildTreeModel({ species, height: 10, random: () => 0.5 }).g,
    ]),
    ...(Object.keys(NATURE_PROP_TYPES) as NaturePropType[]).map((type): [string, Object3D] => [
      type,
      new NatureProp(context, { x: 0, y: 0, z: 0, yaw: 0, type, seed: 1 }).g,
    ]),
  ];
  await expectPlaces('plants/places', models);
});
