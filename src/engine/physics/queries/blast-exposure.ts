import { AABB, type Body, type Heightfield, type Quaternion, Shape, Vec3 } from 'cannon-es';
import { clamp } from '../../../math/scalars';
import { SlabRay } from '../../../math/slab-ray';
import type { Point3 } from '../../../math/vectors';
import type { BlastTarget, ExposureMap } from '../../contracts/game-entity';
import type { PhysicsHost } from '../../contracts/physics-host';
import { walkField } from '../collision/field-surface';
import { GROUP, packedShapes, type ShapePack } from '../collision/shape-pack';
import { upAt } from '../local-up';
import { vec } from '../vectors';
import { Crossing, crossShape } from './shape-crossing';

/** Where the side rays pass, as a share of the target's extent. */
const SPREAD = 0.65;
const EXTENT = 0.6; // m
/** What touches an end of a ray shields nothing, m. */
const ENDS = 0.035;
const SHORTEST = 0.03; // m

/** One body that may stand in the way, with the blast's centre in its frame. */
interface Obstacle {
  body: Body;
  transmission: number;
  pack: ShapePack;
  centre: Vec3;
  inverse: Quaternion;
}

const up = new Vec3();
const side = new Vec3();
const ray = new Vec3();
const step = new Vec3();
const crossing = new Crossing();
const slabs = new SlabRay();
const around = new AABB();

/** How exposed a point is to a blast, 0..1: rays to it and past both its sides, weakened by every shape they cross. */
export function blastExposure(
  host: PhysicsHost,
  from: Point3,
  to: Point3,
  options: { body?: Body; shape?: Shape; extent?: number } = {},
): number {
  const target = { ...options, key: options, position: to };
  return blastExposures(host, from, [target]).get(target.key) ?? 1;
}

/** All targets of one explosion: what may stand in the way is gathered once. */
export function blastExposures(host: PhysicsHost, centre: Point3, targets: readonly BlastTarget[]): ExposureMap {
  const exposures = new Map<object, number>();
  const obstacles = gatherObstacles(host, centre, targets);
  for (const target of targets) exposures.set(target.key, exposureOf(host, centre, target, obstacles));
  return exposures;
}

function gatherObstacles(host: PhysicsHost, centre: Point3, targets: readonly BlastTarget[]): Obstacle[] {
  const { lowerBound, upperBound } = around;
  lowerBound.set(centre.x, centre.y, centre.z);
  upperBound.copy(lowerBound);
  for (const { position, extent = EXTENT } of targets) {
    const reach = SPREAD * extent;
    lowerBound.x = Math.min(lowerBound.x, position.x - reach);
    lowerBound.y = Math.min(lowerBound.y, position.y - reach);
    lowerBound.z = Math.min(lowerBound.z, position.z - reach);
    upperBound.x = Math.max(upperBound.x, position.x + reach);
    upperBound.y = Math.max(upperBound.y, position.y + reach);
    upperBound.z = Math.max(upperBound.z, position.z + reach);
  }
  const found = host.bodiesWithin?.(around) ?? host.world.broadphase.aabbQuery(host.world, around, []);
  return found
    .filter((body) => body.collisionResponse && body.shapes.length > 0)
    .map((body) => {
      const inverse = body.quaternion.conjugate();
      const local = inverse.vmult(vec(centre).vsub(body.position));
      return { body, transmission: transmissionOf(host, body), pack: packedShapes(body), centre: local, inverse };
    });
}

function transmissionOf(host: PhysicsHost, body: Body): number {
  if (body.blastTransmission !== undefined) return body.blastTransmission;
  if (body === host.ground || host.isTerrainBody?.(body)) return 0.025;
  return body.mass > 0 ? 0.3 : 0.12;
}

function exposureOf(host: PhysicsHost, centre: Point3, target: BlastTarget, obstacles: readonly Obstacle[]): number {
  const { position, extent = EXTENT } = target;
  const x = position.x - centre.x;
  const y = position.y - centre.y;
  const z = position.z - centre.z;
  ray.set(x, y, z);
  // Across the line of sight and level, whatever "level" means at the place.
  upAt(host, position, up).cross(ray, side);
  if (side.lengthSquared() < 1e-12) up.tangents(side, step);
  side.normalize();
  let exposure = 0.5 * shareThrough(obstacles, target);
  for (const offset of [-SPREAD * extent, SPREAD * extent]) {
    ray.set(x + side.x * offset, y + side.y * offset, z + side.z * offset);
    exposure += 0.25 * shareThrough(obstacles, target);
  }
  return clamp(exposure, 0, 1);
}

/** The share of the blast that comes through along `ray`. */
function shareThrough(obstacles: readonly Obstacle[], target: BlastTarget): number {
  const length = ray.length();
  if (length < SHORTEST) return 1;
  const first = ENDS / length;
  let share = 1;
  for (let index = 0; index < obstacles.length; index++) {
    const obstacle = obstacles[index]!;
    if (obstacle.body === target.body && !target.shape) continue;
    const crossed = shapesCrossed(obstacle, target.shape, first, 1 - first);
    if (crossed > 0) share *= obstacle.transmission ** crossed;
  }
  return share;
}

/** How many shapes of a body have a face between the two shares of `ray`. */
function shapesCrossed(obstacle: Obstacle, own: Shape | undefined, first: number, last: number): number {
  const { body, centre, pack } = obstacle;
  const { bounds, exact, groups, whole } = pack;
  const { shapes } = body;
  obstacle.inverse.vmult(ray, step);
  slabs.aim(centre, step);
  if (!slabs.meet(whole, 0, 0, 1)) return 0;
  let crossed = 0;
  for (let index = 0; index < shapes.length; index++) {
    if (index % GROUP === 0 && !slabs.meet(groups, (6 * index) / GROUP, 0, 1)) {
      index += GROUP - 1;
      continue;
    }
    if (!slabs.meet(bounds, 6 * index, first, last)) continue;
    const { enter, leave } = slabs;
    const shape = shapes[index]!;
    if (shape === own || !shape.collisionResponse) continue;
    if (exact[index] === 1 ? enter >= first || leave <= last : crossesExactly(obstacle, shape, index, first, last)) {
      crossed++;
    }
  }
  return crossed;
}

function crossesExactly({ body, centre }: Obstacle, shape: Shape, index: number, first: number, last: number): boolean {
  if (shape.type === Shape.types.HEIGHTFIELD) {
    let met = false;
    walkField(shape as Heightfield, centre, step, ({ share }) => {
      met = share >= first && share <= last;
      return met || share > last;
    });
    return met;
  }
  const offset = body.shapeOffsets[index]!;
  const orientation = body.shapeOrientations[index]!;
  if (!crossShape(shape, offset, orientation, centre, step, crossing)) return false;
  const { enter, leave } = crossing;
  return (enter >= first && enter <= last) || (leave >= first && leave <= last);
}
