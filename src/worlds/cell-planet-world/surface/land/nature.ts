import { Group, type InstancedMesh, type Mesh, type Object3D, Quaternion, type Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { positionRandom } from '../../../../math/random-streams';
import { toTriple } from '../../../../math/vectors';
import type { PlanetTopography } from '../../../planet-trajectory';
import type { BarePlanet } from '../bare-planet';
import type { CellInteractables } from '../props/cell-interactables';
import type { InteractableEntry } from '../props/interactable-entry';
import { makeClouds } from './clouds';
import { NatureBatches } from './nature-batches';
import { NatureModels } from './nature-models';
import { NatureSites, type Site } from './nature-sites';
import { makeRiver } from './river-ribbon';

interface NatureWorld extends BarePlanet {
  readonly interactables: Pick<CellInteractables, 'register'>;
}

const TREE = { kind: 'planet-tree', hp: 70 };
const ROCK = { kind: 'planet-rock', hp: 95 };
const CACTUS = { kind: 'planet-cactus', hp: 42 };
const SPIRE = { kind: 'planet-rock', hp: 120 };
const REEDS = { kind: 'planet-reeds', hp: 18 };
/** m: no piece reaches farther from its prop's foot. */
const EXTENT = { height: 10, radius: 4 };
const STREAM_SALT = 456483;
/** rad/s, and the ring's nod in rad. */
const CLOUD_RING = { turn: 0.012, nodRate: 0.055, nod: 0.035 };

/** The compact planet's groves, rocks, desert, reeds, river and clouds. All that stands is a prop of the registry. */
export class CellPlanetNature {
  readonly root = new Group();
  readonly cloudRoot = new Group();
  readonly entries: InteractableEntry[] = [];
  readonly river: Mesh;
  readonly clouds: InstancedMesh;
  private readonly batches = new NatureBatches();
  private readonly riverTime = { value: 0 };
  private readonly topography: PlanetTopography;
  private readonly counts: Record<'trees' | 'rocks' | 'cacti' | 'desertSpires' | 'reedBeds', number>;

  /** Nothing is planted near the `clearings`. */
  constructor(
    private readonly world: NatureWorld,
    clearings: readonly Vector3[] = [],
  ) {
    const { ctx, scene, terrain, locations, interactables } = world;
    const { topography } = terrain;
    if (!topography) throw new Error('CellPlanetNature requires the topography of a compact planet');
    this.topography = topography;
    const random = positionRandom(ctx.seed, 0, 0, STREAM_SALT);
    const sites = new NatureSites(terrain, locations, random, clearings);
    const models = new NatureModels(random);
    const desert = topography.biomes.find(({ id }) => id === 'desert')!.normal;
    this.counts = {
      trees: this.plant(sites.trees(topography.groves), TREE, (site) => models.tree(site)),
      rocks: this.plant(sites.rocks(), ROCK, () => models.rock()),
      cacti: this.plant(sites.cacti(desert), CACTUS, () => models.cactus()),
      desertSpires: this.plant(sites.spires(desert), SPIRE, () => models.spire()),
      reedBeds: this.plant(sites.reedBeds(), REEDS, () => models.reedBed()),
    };
    this.batches.build(this.root);
    for (const entry of this.entries) interactables.register(entry);

    this.river = makeRiver(locations, topography, this.riverTime);
    this.clouds = makeClouds(terrain.radius, random);
    this.root.name = 'miniature-forests';
    this.cloudRoot.name = 'moving-planet-clouds';
    scene.add(this.root, this.river, this.cloudRoot.add(this.clouds));
    this.update();
  }

  /** Once for each frame. It goes by the physics' clock, so a pause stops wind and water. */
  update(): void {
    const { ctx, physics } = this.world;
    const time = physics.elapsed;
    this.cloudRoot.rotation.set(0, CLOUD_RING.turn * time, CLOUD_RING.nod * Math.sin(CLOUD_RING.nodRate * time));
    this.riverTime.value = time;
    // Every tree in view is near here: with the fewest leaves its crown would show as a block.
    this.batches.leaves.update(time, ctx.quality() || 1);
  }

  state() {
    return {
      ...this.counts,
      biomes: this.topography.biomes.map(({ id, name, normal, radius }) => ({
        id,
        name,
        normal: toTriple(normal),
        radius,
      })),
      batches: this.batches.size,
      river: true,
      cloudPuffs: this.clouds.count,
      cloudAngle: this.cloudRoot.rotation.y,
      allTreesDestructible: true,
    };
  }

  /** Gives the number that was planted. */
  private plant<S extends Site>(sites: Iterable<S>, prop: typeof TREE, build: (site: S) => Object3D): number {
    const before = this.entries.length;
    for (const site of sites) {
      const model = build(site);
      model.position.copy(site.point);
      model.quaternion.premultiply(new Quaternion().setFromUnitVectors(UP, this.world.terrain.normalAt(site.point)));
      const { position, quaternion } = model;
      const bindings = this.batches.add(model, prop === TREE);
      this.entries.push({ id: site.id, ...prop, ...EXTENT, position, quaternion, staticGeometry: true, bindings });
    }
    return this.entries.length - before;
  }
}
