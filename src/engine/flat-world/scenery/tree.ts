import type { Body } from 'cannon-es';
import { type BufferGeometry, Group, type Material, Mesh, type Object3D, Quaternion, Vector3 } from 'three';
import type { GameRandom, RandomStream } from '../../../math/random-streams';
import { positionRandom } from '../../../math/random-streams';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { copyPoint } from '../../../math/vectors';
import type { Detach } from '../../contracts/debris';
import type { WorldEffects } from '../../contracts/effects';
import type { EntityContact, GameEntity, HittablePart, PartImpact } from '../../contracts/game-entity';
import type { HeightAt } from '../../contracts/ground-queries';
import type { BodyKit } from '../../contracts/physics-host';
import { climateAt, type MapIdentity } from '../ground/climates';
import { segmentHitMeshes } from './mesh-segment-hits';
import { buildTreeModel } from './tree-models';
import { pickTreeSpecies, type TreeSpecies } from './tree-species';

/** How trees reach the map that they grow on. */
export interface TreeContext {
  profile: MapIdentity;
  seed: number;
  /** The map's own stream: a tree must draw from it exactly what its place in the map asks for. */
  random: GameRandom;
  scene: Object3D;
  physics: BodyKit;
  height: HeightAt;
  /** From now on the tree can be hit. */
  register(tree: Tree): void;
  /** From now on it is stepped. */
  animate(tree: Tree): void;
  /** It is no longer drawn together with the forest. */
  releaseView(tree: Tree): void;
  detach: Detach;
  effects: Pick<WorldEffects, 'spawnParticle'>;
  /** The sound of breaking wood. */
  crack(at: Vector3): void;
}

/** For a tree that draws nothing from the map's stream. */
export interface TreeOptions {
  species: TreeSpecies;
  random: RandomStream;
}

const SPECIES_SALT = 225943;
const SUNK = 0.3; // m below the ground
const HP = 52;
const FALLING_HP = 34;
/** Faster, the more it leans: rad/s² for a lean of a quarter turn, and for an upright tree. */
const TOPPLING = 3.4;
const FIRST_PUSH = 0.7;
const FIRST_SPEED = 0.55; // rad/s
/** A tree that leans this far has met the ground, rad. */
const FALLEN = 1.42;

const lean = new Quaternion();

/** Stands until something fells it, topples away from the blow and goes to pieces on the ground. */
export class Tree implements GameEntity {
  static readonly className = 'Tree';

  readonly ctx: TreeContext;
  readonly kind = 'tree';
  readonly g: Group;
  readonly species: TreeSpecies;
  /** Its attitude while it stands. */
  readonly bq: Quaternion;
  /** Only while it stands. */
  body?: Body;
  /** The trunk, for whatever drives or falls against it. */
  readonly parts = new Map<number, HittablePart>();
  readonly renderParts: Mesh[];
  /** Keeps the meshes in place while the forest draws them. */
  readonly hiddenParts = new Group();
  /** Height, m. */
  readonly h: number;
  readonly pos: Vector3;
  readonly radius: number;
  readonly hitR: number;
  hp = HP;
  alive = true;
  falling = false;
  /** What it turns about on its way down, how far it leans (rad) and how fast (rad/s). */
  axis?: Vector3;
  ang = 0;
  av = 0;

  constructor(ctx: TreeContext, x: number, z: number, conifer: boolean, options?: TreeOptions) {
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

    const body = ctx.physics.compound(g.position, g.quaternion);
    body.gameEntity = this;
    body.blastTransmission = 0.85;
    body.regionRadius = 45;
    // The camera would leap in and out at every trunk that passes behind the tank.
    body.cameraObstacle = false;
    const size = { x: 0.75 * width, y: woodHeight, z: 0.75 * width };
    const shape = ctx.physics.block(body, size, { x: 0, y: woodHeight / 2, z: 0 });
    this.body = body;
    this.parts.set(0, { id: 0, m: trunk, shape, hp: HP, tag: 'trunk', crushable: true });
    ctx.register(this);
  }

  hitCheck({ x, y, z }: Point3): boolean {
    const { pos, hitR, h } = this;
    return Math.hypot(x - pos.x, z - pos.z) < hitR && y < pos.y + 0.6 * h;
  }

  /** The forest takes over the drawing; the meshes stay where they are, for rounds to meet. */
  poolParts(meshes: readonly Mesh[]): void {
    const { hiddenParts, g } = this;
    hiddenParts.position.copy(g.position);
    hiddenParts.quaternion.copy(g.quaternion);
    hiddenParts.add(...meshes);
    hiddenParts.updateMatrixWorld(true);
  }

  segmentContact(a: Vector3, b: Vector3): EntityContact | undefined {
    if (this.falling) this.g.updateWorldMatrix(true, true);
    return segmentHitMeshes(a, b, this.renderParts, this.falling);
  }

  solidContact(a: Vector3, b: Vector3): EntityContact | undefined {
    const trunk = this.parts.get(0);
    return trunk && segmentHitMeshes(a, b, [trunk.m]);
  }

  blast(centre: Point3, radius: number, damage: number): void {
    const { pos } = this;
    const away = Math.hypot(pos.x - centre.x, pos.y - centre.y, pos.z - centre.z);
    if (away > radius) return;
    this.hurt(damage * (1 - away / radius) * 1.5, pos.clone().sub(centre as Vector3));
  }

  /** Answers whether it broke. */
  impact({ damage, direction }: Pick<PartImpact, 'damage' | 'direction'>): number {
    return this.alive && this.hurt(damage, copyPoint(direction, new Vector3())) ? 1 : 0;
  }

  /** Goes down towards a direction; a tree that falls already goes on as it does. */
  fall(direction: Readonly<Vector3>): void {
    if (this.falling || !this.alive) return;
    this.leaveGround();
    this.falling = true;
    this.hp = FALLING_HP;
    const way = new Vector3(direction.x, 0, direction.z);
    if (way.lengthSq() < 0.01) way.set(1, 0, 0);
    this.axis = new Vector3(way.z, 0, -way.x).normalize();
    this.ang = 0;
    this.av = FIRST_SPEED;
    this.ctx.animate(this);
    this.ctx.crack(this.pos);
    this.throwChips();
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

  update(dt: number): boolean {
    if (!this.falling || !this.alive || !this.axis) return true;
    this.av += dt * (TOPPLING * Math.sin(clamp(this.ang, 0.1, Math.PI / 2)) + FIRST_PUSH);
    this.ang += this.av * dt;
    this.g.quaternion.copy(this.bq).premultiply(lean.setFromAxisAngle(this.axis, this.ang));
    if (this.ang > FALLEN) this.shatter();
    return this.alive;
  }

  /** The trunk breaks in two, and everything lies on the ground. */
  shatter(): void {
    if (!this.alive) return;
    this.alive = false;
    this.leaveGround();
    const { ctx, g } = this;
    const { random } = ctx;
    this.splitTrunk();
    for (const mesh of [...g.children]) {
      const velocity = { x: random.range(-4, 4), y: random.range(0.5, 4.5), z: random.range(-4, 4) };
      ctx.detach(mesh, velocity, 4);
    }
    this.throwLeaves();
    ctx.crack(this.pos);
    ctx.scene.remove(g);
  }

  /** True when this blow felled or shattered it. */
  private hurt(damage: number, direction: Vector3): boolean {
    this.hp -= damage;
    if (this.hp > 0) return false;
    if (this.falling) this.shatter();
    else this.fall(direction);
    return true;
  }

  private leaveGround(): void {
    this.ctx.physics.remove(this.body);
    this.body = undefined;
    this.parts.clear();
    this.ctx.releaseView(this);
  }

  private splitTrunk(): void {
    const { random } = this.ctx;
    const trunk = this.g.children[0] as Mesh<BufferGeometry, Material>;
    const quarter = trunk.scale.y / 4;
    const centre = trunk.position.y;
    trunk.scale.y /= 2;
    trunk.position.y = centre - quarter;
    const top = new Mesh(trunk.geometry, trunk.material);
    top.scale.copy(trunk.scale);
    top.position.set(random.range(-0.3, 0.3), centre + quarter, random.range(-0.3, 0.3));
    top.rotation.z = random.range(-0.2, 0.2);
    Object.assign(top.userData, trunk.userData);
    top.castShadow = true;
    this.g.add(top);
  }

  private throwChips(): void {
    const { random, effects } = this.ctx;
    const { x, y, z } = this.pos;
    for (let chip = 0; chip < 10; chip++) {
      const [vx, vy, vz] = [random.range(-2, 2), random.range(0, 3), random.range(-2, 2)];
      const size = random.range(0.3, 0.8);
      const look = { gr: 14, add: false };
      effects.spawnParticle(x, y - 0.4 * this.h, z, vx, vy, vz, 0.55, 0.42, 0.3, 0.8, size, 0.8, look);
    }
  }

  /** Where the crown came down. */
  private throwLeaves(): void {
    const { random, effects } = this.ctx;
    const crown = new Vector3(0, 0.75 * this.h, 0).applyQuaternion(this.g.quaternion).add(this.g.position);
    for (let leaf = 0; leaf < 22; leaf++) {
      const x = crown.x + random.range(-3, 3);
      const y = crown.y + random.range(-2, 2);
      const z = crown.z + random.range(-3, 3);
      const [vx, vy, vz] = [random.range(-3, 3), random.range(0, 3), random.range(-3, 3)];
      const [size, life] = [random.range(0.4, 1), random.range(1.2, 2.6)];
      const look = { gr: 5, dg: 1.3, add: false };
      effects.spawnParticle(x, y, z, vx, vy, vz, 0.32, 0.5, 0.2, 0.85, size, life, look);
    }
  }
}

/** Values that the map's stream has always spent on a tree: without them everything placed later would move. */
function skipDraws(random: GameRandom, conifer: boolean, isArctic: boolean): void {
  const count = (isArctic ? 0 : 1) + (conifer ? 0 : 12);
  for (let draw = 0; draw < count; draw++) random.next();
}
