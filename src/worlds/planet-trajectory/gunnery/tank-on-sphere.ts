import type { Body } from 'cannon-es';
import { Vector3 } from 'three';
import type { PlayerRecord } from '../../../engine/contracts/player-record';
import type { SurfaceFrame } from '../../../engine/contracts/spherical-surface';
import { ROOT_OFFSET, transferYaw } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';
import type { TankRig } from '../../../models/tanks/tank-rig';
import { emptyFrame, surfaceFrame } from '../ground/frames';

interface TankCarrier {
  readonly tank: Body;
  readonly center: Readonly<Point3>;
  syncTank(rig: TankRig): void;
}

const nose = new Vector3();
const chassis = new Vector3();

/** The player's record on a sphere: the heading lives in the body, and the turret's yaw counts from the hull's frame. */
export class TankOnSphere {
  private aimFrame = emptyFrame();
  private spareFrame = emptyFrame();
  private synced = false;

  constructor(
    private readonly physics: TankCarrier,
    private readonly player: PlayerRecord,
  ) {}

  /** Radial up at the chassis, and its nose levelled. */
  frame(out?: SurfaceFrame): SurfaceFrame {
    const { tank, center } = this.physics;
    return surfaceFrame(tank.position, nose.set(0, 0, 1).applyQuaternion(tank.quaternion), center, out);
  }

  /** The same of the model: in a frame it stands between two steps. */
  modelFrame(out: SurfaceFrame): SurfaceFrame {
    const { position, quaternion } = this.player.t.g;
    chassis.set(0, ROOT_OFFSET, 0).applyQuaternion(quaternion).add(position);
    return surfaceFrame(chassis, nose.set(0, 0, 1).applyQuaternion(quaternion), this.physics.center, out);
  }

  /** Model and record take over the body's pose. The turret keeps its heading while hull and horizon turn under it. */
  syncTank(): void {
    const { physics, player } = this;
    physics.syncTank(player.t);
    player.pos.copy(player.t.g.position);
    const frame = this.frame(this.spareFrame);
    if (this.synced) player.ty = transferYaw(player.ty, this.aimFrame, frame);
    this.spareFrame = this.aimFrame;
    this.aimFrame = frame;
    this.synced = true;
    player.sp = nose.set(0, 0, 1).applyQuaternion(physics.tank.quaternion).dot(physics.tank.velocity);
    player.yaw = 0;
  }

  /** After the tank was put somewhere else: the turret's yaw then holds as it is. */
  forgetHeading(): void {
    this.synced = false;
  }
}
