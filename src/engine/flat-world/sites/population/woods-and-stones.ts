import { positionRandom } from '../../../../math/random-streams';
import type { PointXZ } from '../../../../math/vectors';
import { climateAt } from '../../ground/climates';
import { FieldRock } from '../../scenery/field-rock';
import { NatureProp } from '../../scenery/nature-prop';
import { placeNatureProps } from '../../scenery/nature-prop-placement';
import { Tree } from '../../scenery/tree';
import { surveyOf } from '../map-survey';
import type { PopulationContext } from './population-context';

const DEAD_TREES = 12;
const DEAD_TREE_TRIES = 800;
const DEAD_TREE_PLACES = 430386;
const DEAD_TREE_SHAPES = 201577;
const STONE_TRIES = 300;
/** Where ships and rockets stand nobody leaves a bench. */
const UNFURNISHED = new Set(['icebreaker', 'cruiser', 'spaceport', 'miniport']);

/** Somewhere on the map, but not at its very edge. */
function drawPlace({ random, terrain }: PopulationContext): PointXZ {
  const x = random.range(14 - terrain.half, terrain.half - 14);
  return { x, z: random.range(14 - terrain.halfZ, terrain.halfZ - 14) };
}

const away = (a: PointXZ, b: PointXZ): number => Math.hypot(a.x - b.x, a.z - b.z);

/** Woods stand where the noise is dense, and conifers in the thick of them and on the heights. */
export function growWoods(context: PopulationContext): void {
  const { profile, terrain, places, noise } = context;
  const isWide = terrain.half > 240;
  let grown = 0;
  for (let attempt = 0; attempt < (isWide ? 2800 : 1400) && grown < profile.trees; attempt++) {
    const place = drawPlace(context);
    const { x, z } = place;
    const height = terrain.terrainHeight(x, z);
    if (height < 1.8 || height > 46 || 1 - terrain.terrainNormal(x, z).y > 0.42) continue;
    if (terrain.railDistance(x, z) < 11 || climateAt(profile, x, z).id === 'desert') continue;
    if (away(place, places.start) < 24 || !places.isFreeSpot(x, z, 4.5)) continue;
    const density = noise.fractal(0.012 * x + 50, 0.012 * z + 50);
    if (density < 0.42) continue;
    places.reserve({ x, z, r: 4.5 });
    new Tree(context.trees, x, z, height > 26 || density > 0.72);
    grown++;
  }
}

export function scatterStones(context: PopulationContext): void {
  const { random, terrain, places, scene, physics, registry } = context;
  const rocks = {
    random,
    scene,
    physics,
    height: (x: number, z: number) => terrain.terrainHeight(x, z),
    register(rock: FieldRock) {
      registry.entities.push(rock);
      registry.updatables.push(rock);
    },
  };
  for (let attempt = 0; attempt < STONE_TRIES; attempt++) {
    const { x, z } = drawPlace(context);
    const height = terrain.terrainHeight(x, z);
    if (height < 1 || height > 62 || terrain.railDistance(x, z) < 20 || !places.isFreeSpot(x, z, 7)) continue;
    if (random.next() > 0.16) continue;
    places.reserve({ x, z, r: 7 });
    new FieldRock(rocks, x, z);
  }
}

/** A few dead trees in the desert. They grow from streams of their own. */
export function standDeadTrees({ profile, seed, terrain, places, trees }: PopulationContext): void {
  if (profile.id === 'classic') return;
  const random = positionRandom(seed, 0, 0, DEAD_TREE_PLACES);
  let standing = 0;
  for (let attempt = 0; attempt < DEAD_TREE_TRIES && standing < DEAD_TREES; attempt++) {
    const x = 30 + random() * (terrain.half - 45);
    const z = -30 - random() * (terrain.halfZ - 45);
    const height = terrain.terrainHeight(x, z);
    if (height < 2 || height > 46 || terrain.terrainNormal(x, z).y < 0.87) continue;
    if (terrain.railDistance(x, z) < 14 || !places.isFreeSpot(x, z, 3) || away({ x, z }, places.start) < 28) continue;
    places.reserve({ x, z, r: 3 });
    new Tree(trees, x, z, false, { species: 'dead', random: positionRandom(seed, x, z, DEAD_TREE_SHAPES) });
    standing++;
  }
}

export function scatterProps({ profile, seed, terrain, places, contexts, recording }: PopulationContext): void {
  const spots = placeNatureProps({
    ...surveyOf(terrain, places),
    profile,
    seed,
    start: places.start,
    sites: places.sites.filter(({ id }) => !UNFURNISHED.has(id)),
  });
  const context = contexts.structure();
  for (const spot of spots) recording.recordFactory('NatureProp', { site: spot }, new NatureProp(context, spot));
}
