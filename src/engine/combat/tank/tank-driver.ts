import type { Body } from 'cannon-es';
import { type Object3D, Quaternion } from 'three';
import { UP } from '../../../math/axes';
import type { Point3 } from '../../../math/vectors';
import { aimTurret } from '../../../models/tanks/aim-turret';
import type { DriveControls } from '../../contracts/control-state';
import type { HeightAt } from '../../contracts/ground-queries';
import type { CommonWorldContext } from '../../contracts/world-context';
import { restBody, takePose } from './tank-pose';
import { type TankCrew, TankUpkeep } from './tank-upkeep';
import type { TerrainPhysics } from './terrain-physics';

/** What the tracks feel of the ground. */
interface DrivenSoil {
  readonly grip?: number;
  /** Horizontal drag per second. */
  readonly drag?: number;
  /** Of the water, m. */
  readonly depth: number;
  /** Seconds without getting away. */
  readonly stalled: number;
}

type DriverContext = TankCrew & Pick<CommonWorldContext, 'spec' | 'resetControls'>;

/** From the ground to the chassis of a tank that is set down, m: it drops the last hand's breadth. */
const SET_DOWN_HEIGHT = 2.1;
/** Static bodies this near a tank that is set down must be there before its first step, m. */
const SET_DOWN_REACH = 65;

const attitude = new Quaternion();

/** The player's tank in a world on a height field: its chassis, and the record and model that follow it. */
export class TankDriver {
  readonly tank: Body;
  private readonly upkeep: TankUpkeep;

  /** `start` is the point on the ground under the tank. */
  constructor(
    private readonly ctx: DriverContext,
    private readonly physics: TerrainPhysics,
    start: Point3,
    { yaw = 0, settleAim }: { yaw?: number; settleAim?: ConstructorParameters<typeof TankUpkeep>[1] } = {},
  ) {
    this.upkeep = new TankUpkeep(ctx, settleAim);
    this.tank = physics.createTank(start, ctx.spec);
    const { x, y, z } = this.tank.position;
    restBody(this.tank, x, y, z, attitude.setFromAxisAngle(UP, yaw));
  }

  /** Takes the one model of the player's tank out of whatever world has had it. */
  bringInto(scene: Object3D): void {
    const { g } = this.ctx.player.t;
    scene.add(g);
    g.visible = true;
    g.scale.setScalar(1);
  }

  /** Before the physics step: tracks and repairs. `water` is its depth round the tank, m. */
  tendTracks(dt: number, water: number): void {
    this.upkeep.tendTracks(dt, this.physics, water);
  }

  /** The driver's hands, before the physics step. */
  drive({ throttle, steer, brake }: Readonly<DriveControls>, soil: DrivenSoil, ground: HeightAt, dt: number): void {
    const { ctx, physics } = this;
    const factors = ctx.factors();
    const push = throttle * factors.drive;
    physics.drive(push, steer * ctx.spec.turn * factors.turn, brake, soil, dt);
    physics.groundAssist(ground, push, soil.stalled);
  }

  /** After the physics step. The turret keeps its heading in the world. */
  syncTank(): void {
    takePose(this.ctx.player, this.tank);
  }

  /** Wheels, gun and timers, and a model that follows the player's record. */
  update(dt: number): void {
    const { player } = this.ctx;
    aimTurret(player.t, player.yaw + player.ty, player.elev);
    this.upkeep.update(dt);
  }

  /** Puts the tank at rest on a point of the ground, with the hands off the controls. */
  setDown(place: Point3, yaw: number): void {
    const { physics } = this;
    this.ctx.resetControls();
    physics.steerInput = 0;
    physics.trackYaw = 0;
    restBody(this.tank, place.x, place.y + SET_DOWN_HEIGHT, place.z, attitude.setFromAxisAngle(UP, yaw));
    physics.regions.ensure(this.tank.position, SET_DOWN_REACH);
    this.syncTank();
  }
}
