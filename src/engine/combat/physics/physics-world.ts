import {
  AABB,
  type ArrayCollisionMatrix,
  type Body,
  ContactMaterial,
  Material,
  type Ray,
  type RaycastResult,
  Vec3,
  World,
} from 'cannon-es';
import { GRAVITY } from '../../../math/ballistics';
import { BodySweep } from './body-sweep';
import { ContactFinder } from './contact-finder';
import { ContactPairs } from './contact-pairs';
import { ContactSolver } from './contact-solver';
import { RayCaster, type RayMode } from './ray-caster';

type RayOptions = Parameters<Ray['intersectWorld']>[1];
type RayCallback = (hit: RaycastResult) => void;

const rayBox = new AABB();

/**
 * The rigid-body world of the game: the engine's, with its own search for pairs, contacts, solver and rays. Nothing
 * global is patched, so several worlds live side by side.
 */
export class PhysicsWorld extends World {
  private readonly caster = new RayCaster();
  private readonly found: Body[] = [];

  constructor({ gravity = new Vec3(0, -GRAVITY, 0), allowSleep = true, iterations = 8 } = {}) {
    super({ gravity, allowSleep, broadphase: new BodySweep(), solver: new ContactSolver(iterations) });
    this.narrowphase = new ContactFinder(this);
    this.collisionMatrix = new ContactPairs() as unknown as ArrayCollisionMatrix;
    this.collisionMatrixPrevious = new ContactPairs() as unknown as ArrayCollisionMatrix;
  }

  override raycastAll(from: Vec3, to: Vec3, options: RayOptions = {}, callback?: RayCallback): boolean {
    return this.cast(from, to, options, 'all', undefined, callback);
  }

  override raycastAny(from: Vec3, to: Vec3, options: RayOptions = {}, result?: RaycastResult): boolean {
    return this.cast(from, to, options, 'any', result);
  }

  override raycastClosest(from: Vec3, to: Vec3, options: RayOptions = {}, result?: RaycastResult): boolean {
    return this.cast(from, to, options, 'closest', result);
  }

  private cast(
    from: Vec3,
    to: Vec3,
    options: RayOptions,
    mode: RayMode,
    result: RaycastResult | undefined,
    callback?: RayCallback,
  ): boolean {
    rayBox.lowerBound.set(Math.min(from.x, to.x), Math.min(from.y, to.y), Math.min(from.z, to.z));
    rayBox.upperBound.set(Math.max(from.x, to.x), Math.max(from.y, to.y), Math.max(from.z, to.z));
    this.found.length = 0;
    this.broadphase.aabbQuery(this, rayBox, this.found);
    return this.caster.cast(this.found, from, to, options, mode, result, callback);
  }
}

/** The two materials that props and house debris are made of. */
export interface GameMaterials {
  stone: Material;
  masonry: Material;
}

export function addGameMaterials(world: World): GameMaterials {
  const stone = new Material('rolling-stone');
  const masonry = new Material('loose-masonry');
  const ground = world.defaultMaterial;
  const pairs: [Material, Material, number, number][] = [
    [stone, ground, 0.35, 0.04],
    [stone, stone, 0.3, 0.04],
    [masonry, ground, 0.08, 0.02],
    [masonry, masonry, 0.08, 0.02],
  ];
  for (const [a, b, friction, restitution] of pairs) {
    world.addContactMaterial(new ContactMaterial(a, b, { friction, restitution }));
  }
  return { stone, masonry };
}
