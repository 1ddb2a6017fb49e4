import { type Body, type Heightfield, Quaternion, RaycastResult, Shape, Vec3 } from 'cannon-es';
import { SlabRay } from '../../../math/slab-ray';
import { type FieldCrossing, walkField } from '../collision/field-surface';
import { packedShapes } from '../collision/shape-pack';
import { Crossing, crossShape } from './shape-crossing';

export interface RayFilter {
  skipBackfaces?: boolean;
  /** False sees bodies and shapes that let everything through. */
  checkCollisionResponse?: boolean;
  collisionFilterMask?: number;
  collisionFilterGroup?: number;
}

/** `all` hands every hit to the callback in one reused record; the others keep one hit. */
export type RayMode = 'closest' | 'any' | 'all';

const inverse = new Quaternion();
const start = new Vec3();
const step = new Vec3();
const local = new Vec3();
const localStep = new Vec3();
const slabs = new SlabRay();
const crossing = new Crossing();
const normal = new Vec3();
const point = new Vec3();

/** Casts rays against lists of bodies; one at a time, so a callback must not cast another. */
export class RayCaster {
  private readonly from = new Vec3();
  private readonly along = new Vec3();
  private readonly own = new RaycastResult();
  private result = this.own;
  private mode: RayMode = 'closest';
  private skipBackfaces = false;
  private callback: ((hit: RaycastResult) => void) | undefined;
  private body: Body | undefined;
  private shape: Shape | undefined;
  private orientation: Quaternion | undefined;
  private length = Number.NaN;
  /** Share of the ray up to the face at hand, and up to the hit that is kept. */
  private share = Number.NaN;
  private nearest = Number.NaN;
  private done = false;

  cast(
    bodies: readonly Body[],
    from: Vec3,
    to: Vec3,
    filter: RayFilter,
    mode: RayMode,
    result: RaycastResult | undefined,
    callback?: (hit: RaycastResult) => void,
  ): boolean {
    const { checkCollisionResponse = true, collisionFilterMask = -1, collisionFilterGroup = -1 } = filter;
    this.result = result ?? this.own;
    this.result.reset();
    this.from.copy(from);
    to.vsub(from, this.along);
    this.length = this.along.length();
    this.mode = mode;
    this.skipBackfaces = filter.skipBackfaces ?? false;
    this.callback = callback;
    this.nearest = Number.POSITIVE_INFINITY;
    this.done = false;
    if (this.length === 0) return false;
    for (let index = 0; index < bodies.length && !this.done; index++) {
      const body = bodies[index]!;
      if (checkCollisionResponse && !body.collisionResponse) continue;
      if ((collisionFilterGroup & body.collisionFilterMask) === 0) continue;
      if ((body.collisionFilterGroup & collisionFilterMask) === 0) continue;
      this.castBody(body, checkCollisionResponse);
    }
    const { hasHit } = this.result;
    this.callback = undefined;
    return hasHit;
  }

  private castBody(body: Body, checkCollisionResponse: boolean): void {
    const { shapes, shapeOffsets, shapeOrientations } = body;
    body.quaternion.conjugate(inverse);
    this.from.vsub(body.position, start);
    inverse.vmult(start, start);
    inverse.vmult(this.along, step);
    const bounds = shapes.length > 1 ? packedShapes(body).bounds : undefined;
    if (bounds) slabs.aim(start, step);
    this.body = body;
    for (let index = 0; index < shapes.length && !this.done; index++) {
      if (bounds && !slabs.meet(bounds, 6 * index, 0, 1)) continue;
      const shape = shapes[index]!;
      if (checkCollisionResponse && !shape.collisionResponse) continue;
      this.shape = shape;
      this.orientation = shapeOrientations[index]!;
      this.castShape(shape, shapeOffsets[index]!, this.orientation);
    }
  }

  private castShape(shape: Shape, offset: Vec3, orientation: Quaternion): void {
    if (shape.type === Shape.types.HEIGHTFIELD) {
      orientation.conjugate(inverse);
      start.vsub(offset, local);
      inverse.vmult(local, local);
      inverse.vmult(step, localStep);
      walkField(shape as Heightfield, local, localStep, this.meetGround);
    } else if (crossShape(shape, offset, orientation, start, step, crossing)) {
      normal.set(crossing.enterX, crossing.enterY, crossing.enterZ);
      this.share = crossing.enter;
      this.meet();
      if (this.done) return;
      normal.set(crossing.leaveX, crossing.leaveY, crossing.leaveZ);
      this.share = crossing.leave;
      this.meet();
    }
  }

  private readonly meetGround = ({ share, nx, ny, nz }: FieldCrossing): boolean => {
    normal.set(nx, ny, nz);
    this.share = share;
    return this.meet();
  };

  /** One face met at `share`, its `normal` in the shape's frame. True when no further face of this shape matters. */
  private meet(): boolean {
    const { share } = this;
    if (share < 0 || share > 1 || !this.body || !this.shape || !this.orientation) return false;
    if (this.mode === 'closest' && share >= this.nearest) return true;
    this.orientation.vmult(normal, normal);
    this.body.quaternion.vmult(normal, normal);
    if (this.skipBackfaces && normal.dot(this.along) > 0) return false;
    this.from.addScaledVector(share, this.along, point);
    const { result } = this;
    result.rayFromWorld.copy(this.from);
    this.from.vadd(this.along, result.rayToWorld);
    result.hitNormalWorld.copy(normal);
    result.hitPointWorld.copy(point);
    result.shape = this.shape;
    result.body = this.body;
    result.distance = share * this.length;
    result.hasHit = true;
    this.nearest = share;
    if (this.mode === 'all') this.callback?.(result);
    this.done = this.mode === 'any' || result.shouldStop;
    return this.done || this.mode === 'closest';
  }
}
