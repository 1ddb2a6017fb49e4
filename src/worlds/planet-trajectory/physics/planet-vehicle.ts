/*
 * Links the drive to the ground through the wheels. Before each step's forces, the drive reads the
 * wheel contacts and the support velocity, then sets engine force, brake and wanted yaw. The
 * suspension update settles the spring forces, and the friction update takes these as track loads,
 * so it has to come second.
 */
import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import {
  addWheels,
  driveRecovery,
  type GroundUpOptions,
  groundUpAssist,
  keepKeel,
  pointVelocity,
  SteadyVehicle,
} from '../../../engine/library';
import { copyPoint } from '../../../math/vectors';
import { isGroundBody } from '../colliders/planet-broadphase';
import type { PlanetPhysics } from './planet-physics';
import { TrackFriction } from './track-friction';

const radial = new Vector3();
const carried = new Vec3();

/** The player's tank on a sphere: four sprung rays and the soles carry it, and it grips as tracks do. */
export class PlanetVehicle extends SteadyVehicle {
  readonly tracks: TrackFriction;
  /** False until the tracks have felt their first load. */
  hasRun = false;
  private readonly localUp = new Vec3();
  private readonly assist: GroundUpOptions;

  constructor(
    private readonly physics: PlanetPhysics,
    chassisBody: Body,
  ) {
    super(chassisBody);
    addWheels(this, physics.spec, physics.soleLocalY);
    // Must follow `addWheels`: the tracks size their contacts from the wheel count, two per wheel,
    // so an empty list would leave them without grip.
    this.tracks = new TrackFriction(chassisBody, this.wheelInfos);
    this.assist = {
      body: chassisBody,
      wheels: this.wheelInfos,
      groundUp: this.localUp,
      isTerrainBody: isGroundBody,
      throttle: 0,
      requireLoaded: true,
    };
  }

  override updateSuspension(dt: number): void {
    const { physics, chassisBody, wheelInfos, assist, localUp } = this;
    super.updateSuspension(dt);
    // The low gear's escape and the righting hold the hull themselves.
    if (physics.recoveryActive) for (const wheel of wheelInfos) wheel.suspensionForce = 0;
    if (physics.recoveryActive || physics.recoveryTime > 0) return;
    // `assist.groundUp` is this same vector, so the copy also updates the assist.
    copyPoint(physics.upAt(chassisBody.position, radial), localUp);
    assist.throttle = physics.controls.throttle;
    assist.brake = physics.controls.brake;
    groundUpAssist(assist);
    keepKeel(chassisBody, wheelInfos, localUp);
  }

  override updateFriction(dt: number): void {
    const { physics, tracks } = this;
    // From now on the drive smooths the measured track load instead of starting from its field
    // estimate.
    this.hasRun = true;
    // While the escape drives the hull, clearing drops the old loads, so the track load reads
    // zero.
    if (driveRecovery(physics, dt)) tracks.clear();
    else tracks.apply(physics.terrainColliders.soleContacts, physics.commandYaw, dt);
  }

  wheelsInContact(): number {
    let count = 0;
    for (const { isInContact } of this.wheelInfos) if (isInContact) count++;
    return count;
  }

  /** The mean velocity of what the wheels stand on. */
  supportVelocity(out: Vector3): Vector3 {
    out.set(0, 0, 0);
    for (const { isInContact, raycastResult } of this.wheelInfos) {
      if (isInContact && raycastResult.body)
        out.add(pointVelocity(raycastResult.body, raycastResult.hitPointWorld, carried));
    }
    // Wheels in contact without a body count as still: two on a platform at 4 m/s and two such
    // give 2 m/s. The floor of 1 keeps an airborne tank at zero instead of NaN.
    return out.divideScalar(Math.max(1, this.wheelsInContact()));
  }
}
