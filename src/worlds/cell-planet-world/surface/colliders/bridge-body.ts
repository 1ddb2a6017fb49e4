import { Body, type World } from 'cannon-es';
import { type CollideEvent, MarkedBody } from '../../../../engine/library';
import { copyPoint, copyRotation, type Rotation } from '../../../../math/vectors';
import { PoseMotion } from '../pose-motion';
import type { ColliderDescriptor } from './collider-descriptor';
import { reshape } from './collider-shapes';

const UNTURNED: Readonly<Rotation> = { x: 0, y: 0, z: 0, w: 1 };

/** The body of one collider descriptor, and what is needed to keep it in step. */
export class BridgeBody {
  readonly body: Body;
  /** The last sync in which it was on offer. */
  offeredAt = 0;
  private revision?: number;
  private onCollide: ColliderDescriptor['onCollide'];
  private readonly motion?: PoseMotion;

  constructor({ mass = 0, kinematic }: ColliderDescriptor) {
    const type = kinematic ? Body.KINEMATIC : mass > 0 ? Body.DYNAMIC : Body.STATIC;
    this.body = new MarkedBody({ mass, type, collisionFilterGroup: 1, collisionFilterMask: -1 });
    if (kinematic) this.motion = new PoseMotion();
  }

  /** `time` is the physics clock, s. */
  apply(descriptor: ColliderDescriptor, world: World, time: number): void {
    const { body, motion } = this;
    const { revision = 0, onCollide } = descriptor;
    const isRevised = revision !== this.revision;
    if (isRevised) reshape(body, descriptor);
    this.revision = revision;
    if (isRevised || motion) {
      copyPoint(descriptor.position, body.position);
      copyRotation(descriptor.quaternion ?? UNTURNED, body.quaternion);
      body.updateInertiaWorld(true);
      body.updateAABB();
      // Last: the broad phase keeps its own copy of the bounds, and goes by this flag.
      body.aabbNeedsUpdate = true;
      world.broadphase.dirty = true;
    }
    if (motion) {
      motion.follow(body.position, body.quaternion, time);
      copyPoint(descriptor.velocity ?? motion.velocity, body.velocity);
      copyPoint(descriptor.angularVelocity ?? motion.angularVelocity, body.angularVelocity);
    }
    body.cellOrganelle = descriptor;
    body.cellRaycastUsesVisualMesh = descriptor.visualRaycast === true;
    if (onCollide && !this.onCollide) body.addEventListener('collide', this.collided);
    if (!onCollide && this.onCollide) body.removeEventListener('collide', this.collided);
    this.onCollide = onCollide;
  }

  private readonly collided = (event: CollideEvent): void => this.onCollide?.(event, this.body);
}
