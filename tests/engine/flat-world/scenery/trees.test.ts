import { RaycastResult, Vec3 } from 'cannon-es';
import { type Mesh, type MeshLambertMaterial, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { buildTreeModel } from '../../../../src/engine/flat-world/scenery/tree-models';
import {
  pickTreeSpecies,
  TREE_SPECIES,
  type TreeSpecies,
} from '../../../../src/engine/flat-world/scenery/tree-species';
import { lcgRandom } from '../../../../src/math/random-streams';
import { at } from '../../structures/structure-yard';
import { woodland } from './woodland';

test('each climate grows its own trees', () => {
  const grown = (draw: number, rest: object) => pickTreeSpecies({ random: () => draw, ...rest });
  expect(grown(0.5, { biome: 'desert' })).toBe('dead');
  expect([0.5, 0.6].map((draw) => grown(draw, { biome: 'arctic' }))).toEqual(['spruce', 'pine']);
  expect([0.21, 0.42, 0.69, 0.7].map((draw) => grown(draw, { biome: 'coast', height: 8 }))).toEqual([
    'palm',
    'cypress',
    'pine',
    'willow',
  ]);
  expect(grown(0.7, { biome: 'coast', height: 9 })).toBe('oak');
  expect([0.47, 0.48].map((draw) => grown(draw, { conifer: true }))).toEqual(['spruce', 'pine']);
  expect([0, 0.25, 0.5, 0.999].map((draw) => grown(draw, {}))).toEqual(['birch', 'oak', 'willow', 'poplar']);
});

test('in the arctic frost lies on the needles', () => {
  const needles = (biome: string) => {
    const { crowns } = buildTreeModel({ species: 'spruce', height: 10, random: () => 0.5, biome });
    return (crowns[0]!.material as MeshLambertMaterial).color;
  };
  expect(needles('arctic').b).toBeGreaterThan(2 * needles('temperate').b);
});

test('a model draws once for each crown and bark mark', () => {
  const draws: Record<TreeSpecies, number> = {
    birch: 10,
    oak: 4,
    pine: 3,
    spruce: 4,
    willow: 7,
    poplar: 3,
    cypress: 1,
    palm: 7,
    dead: 0,
  };
  for (const species of Object.keys(TREE_SPECIES) as TreeSpecies[]) {
    let drawn = 0;
    const model = buildTreeModel({ species, height: 10, random: () => Number(++drawn > 0) / 2 });
    expect([species, drawn]).toEqual([species, draws[species]]);
    const top = model.trunk.position.y + model.trunk.scale.y / 2;
    expect(top).toBeCloseTo(species === 'cypress' ? 7 : 10);
  }
});

test.each([
  { profile: 'classic', x: -50, conifer: true, draws: 3 },
  { profile: 'classic', x: -50, conifer: false, draws: 15 },
  { profile: 'wide', x: -50, conifer: true, draws: 2 },
  { profile: 'wide', x: -50, conifer: false, draws: 14 },
  { profile: 'wide', x: 50, conifer: false, draws: 15 },
] as const)('on the $profile map at x = $x a tree costs the stream $draws draws', ({ profile, x, conifer, draws }) => {
  const { plant, random } = woodland({ profile });
  const tree = plant(x, -50, conifer);
  expect(random.draws).toBe(draws);
  plant(x, -60, false, { species: 'dead', random: lcgRandom(1) });
  expect(random.draws).toBe(draws);
  expect(woodland({ profile }).plant(x, -50, conifer)).toMatchObject({ species: tree.species, h: tree.h });
});

test('a tree topples away from the blow for a second and goes to pieces', () => {
  const { plant, physics, debris, particles, released, animated, cracks } = woodland();
  const tree = plant(0, 0);
  const { body, pos } = tree;
  tree.blast(pos.clone().add(at(-8, 0, 0)), 8, 1000);
  expect(tree.hp).toBe(52);
  tree.blast(pos.clone().add(at(-4, 0, 0)), 8, 70);
  expect([tree.falling, tree.hp, tree.parts.size, released]).toEqual([true, 34, 0, [tree]]);
  expect([animated, cracks.length]).toEqual([[tree], 1]);
  expect(body && physics.regions.registry.has(body)).toBe(false);
  let steps = 1;
  while (tree.update(1 / 60)) steps++;
  expect(steps).toBe(61);
  const top = new Vector3(0, tree.h, 0).applyQuaternion(tree.g.quaternion);
  expect(top.x).toBeGreaterThan(0.9 * tree.h);
  expect([tree.alive, tree.g.parent, particles.length, cracks.length]).toEqual([false, null, 32, 2]);
  expect(Math.min(...particles)).toBeGreaterThan(0);
  expect(debris.length).toBe(tree.renderParts.length + 1);
  // Half a trunk is worth a body; leaves are not.
  expect(debris.filter((item) => item.body).length).toBeGreaterThanOrEqual(2);
  const halves = debris.filter(({ m }) => (m as Mesh).geometry === tree.renderParts[0]!.geometry);
  expect(new Set(halves.map(({ body }) => body?.mass)).size).toBe(1);
  expect(tree.impact({ damage: 100, direction: [1, 0, 0] })).toBe(0);
});

test.each([
  { way: 'uphill', direction: at(1, 0, 0), lean: 0.88 },
  { way: 'along the slope', direction: at(0, 0, 1), lean: 1.42 },
  { way: 'downhill', direction: at(-1, 0, 0), lean: 1.96 },
])('a tree that falls $way breaks on the ground, not in it', ({ direction, lean }) => {
  const { plant, debris } = woodland({ ground: (x) => 0.6 * x });
  const tree = plant(0, 0, true);
  tree.fall(direction);
  while (tree.update(1 / 60));
  expect(Math.abs(tree.ang - lean)).toBeLessThan(0.06);
  for (const { m } of debris) expect(m.position.y).toBeGreaterThan(0.6 * m.position.x - 1);
});

test('rounds meet trunks, crowns and palm leaves, also on their way down', () => {
  const { plant, physics } = woodland();
  const through = (species: TreeSpecies, y: number) => {
    const tree = plant(0, 0, false, { species, random: () => 0 });
    return tree.segmentContact(at(-20, y, 0), at(20, y, 0))?.point.x;
  };
  expect(through('dead', 2)).toBeCloseTo(-0.3, 1);
  // So does a tank, from either side.
  const trunk = [new Vec3(-20, 2, 0), new Vec3(0, 2, -20)].map((from) => {
    const met = new RaycastResult();
    physics.world.raycastClosest(from, from.negate().vadd(new Vec3(0, 4, 0)), {}, met);
    return met.hitPointWorld.x + met.hitPointWorld.z;
  });
  expect(trunk).toEqual([expect.closeTo(-0.3, 1), expect.closeTo(-0.3, 1)]);
  expect(through('oak', 6)).toBeLessThan(-2);
  const stood = plant(0, 0, false, { species: 'oak', random: () => 0 });
  expect([at(1, 4, 1), at(9, 4, 1), at(1, 40, 1)].map((place) => stood.hitCheck(place))).toEqual([true, false, false]);
  // The steel pear flies on through the leaves.
  const oak = plant(0, 0, false, { species: 'oak', random: () => 0 });
  expect(oak.solidContact(at(-20, 5, 0), at(20, 5, 0))?.point.x).toBeCloseTo(-0.4, 0);
  expect(oak.solidContact(at(-20, 5, 2), at(20, 5, 2))).toBeUndefined();
  expect(through('dead', 12)).toBeUndefined();
  const palm = plant(0, 0, false, { species: 'palm', random: () => 0 });
  expect(palm.segmentContact(at(0, 20, 3), at(0, 0, 3))?.point.y).toBeCloseTo(6, 0);
  // But not before they are there.
  expect(palm.segmentContact(at(0, 20, 3), at(0, 9, 3))).toBeUndefined();

  const tree = plant(0, 0, false, { species: 'dead', random: () => 0 });
  const beside = () => tree.segmentContact(at(4, 20, 0), at(4, 0, 0));
  expect(beside()).toBeUndefined();
  tree.fall(at(1, 0, 0));
  for (let step = 0; step < 55; step++) tree.update(1 / 60);
  expect(beside()?.point.x).toBeCloseTo(4);
});
