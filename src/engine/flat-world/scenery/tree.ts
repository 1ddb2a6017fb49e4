import { type Group, type Mesh, type Quaternion, Vector3 } from 'three';
import { type GameRandom, positionRandom, type RandomStream } from '../../../math/random-streams';
import type { Point3 } from '../../../math/vectors';
import type { HeightAt } from '../../contracts/ground-queries';
import { climateAt, type MapIdentity } from '../ground/climates';
import { TopplingTree, type TreeWorld } from './toppling-tree';
import { buildTreeModel } from './tree-models';
import { pickTreeSpecies, type TreeSpecies } from './tree-species';

/** How trees reach the map that they grow on. */
export interface TreeContext extends TreeWorld {
  profile: MapIdentity;
  seed: number;
  /** The map's own stream: a tree must draw from it exactly what its place in the map asks for. */
  random: GameRandom;
  height: HeightAt;
  /** From now on the tree can be hit. */
  register(tree: Tree): void;
  /** From now on it is stepped. */
  animate(tree: Tree): void;
  /** It is no longer drawn together with the forest. */
  releaseView(tree: Tree): void;
}

/** For a tree that draws nothing from the map's stream. */
export interface TreeOptions {
  species: TreeSpecies;
  random: RandomStream;
}

const SPECIES_SALT = 225943;
const SUNK = 0.3; // m below the ground

/** A tree of the flat map, grown from its place. */
export class Tree extends TopplingTree {
  static readonly className = 'Tree';

  readonly ctx: TreeContext;
  readonly g: Group;
  readonly species: TreeSpecies;
  readonly bq: Quaternion;
  readonly renderParts: Mesh[];
  readonly h: number;
  readonly pos: Vector3;
  readonly radius: number;
  readonly hitR: number;

  constructor(ctx: TreeContext, x: number, z: number, conifer: boolean, options?: TreeOptions) {
    super();
    this.ctx = ctx;
    const { random } = ctx;
    const base = ctx.height(x, z) - SUNK;
    const biome = climateAt(ctx.profile, x, z).id;
    const height = options ? 7 + 5 * options.random() : random.range(7, 14);
    const yaw = 2 * Math.PI * (options ? options.random() : random.next());
    if (!options) skipDraws(random, conifer, ctx.profile.id !== 'classic' && biome === 'arctic');

    const stream = positionRandom(ctx.seed, x, z, SPECIES_SALT);
    const species = options?.species ?? pickTreeSpecies({ biome, height, conifer, random: stream });
    const { g, trunk, width, woodHeight } = buildTreeModel({ species, height, random: stream, biome });
    g.position.set(x, base, z);
    g.rotation.y = yaw;
    ctx.scene.add(g);
    // Rounds ask for the places of its meshes, whether it was drawn yet or not.
    g.updateMatrixWorld(true);

    this.g = g;
    this.species = species;
    this.bq = g.quaternion.clone();
    this.renderParts = [...g.children] as Mesh[];
    this.h = height;
    this.pos = new Vector3(x, base + 0.55 * height, z);
    this.radius = 0.55 * height + 2;
    this.hitR = Math.max(2.4, 0.17 * height);

    const size = { x: 0.75 * width, y: woodHeight, z: 0.75 * width };
    this.takeRoot(trunk, size, { x: 0, y: woodHeight / 2, z: 0 });
    ctx.register(this);
  }

  hitCheck({ x, y, z }: Point3): boolean {
    const { pos, hitR, h } = this;
    return Math.hypot(x - pos.x, z - pos.z) < hitR && y < pos.y + 0.6 * h;
  }

  /** Takes the ground as it is now. Only before it has joined the forest. */
  standOnGround(): void {
    const { g, pos, body, ctx } = this;
    const { x, z } = g.position;
    const lift = ctx.height(x, z) - SUNK - g.position.y;
    g.position.y += lift;
    g.updateMatrixWorld(true);
    pos.y += lift;
    if (!body) return;
    body.position.y += lift;
    body.aabbNeedsUpdate = true;
  }

  /** Takes it off the map without a trace. Only before it has joined the forest. */
  remove(): void {
    this.alive = false;
    this.ctx.physics.remove(this.body);
    this.ctx.scene.remove(this.g);
  }

  protected override altitude({ x, y, z }: Vector3): number {
    return y - this.ctx.height(x, z);
  }

  protected override leaveForest(): void {
    this.ctx.releaseView(this);
  }

  protected override onFall(): void {
    this.ctx.animate(this);
  }
}

/** Values that the map's stream has always spent on a tree: without them everything placed later would move. */
function skipDraws(random: GameRandom, conifer: boolean, isArctic: boolean): void {
  const count = (isArctic ? 0 : 1) + (conifer ? 0 : 12);
  for (let draw = 0; draw < count; draw++) random.next();
}
