import { Vector3 } from 'three';
import { UP } from '../../../math/axes';
import { aimDirection } from '../../../math/ballistics';
import { angleDifference, clamp, eased } from '../../../math/scalars';

interface OrbitPreset {
  /** rad; 0 is straight behind the round, a quarter turn beside it. */
  yaw: number;
  /** Above the flight line, rad. */
  pitch: number;
}

export const SHOT_ORBIT_PRESETS: readonly Readonly<OrbitPreset>[] = [
  { yaw: 0, pitch: 0.18 },
  { yaw: 0.6, pitch: 0.24 },
  { yaw: Math.PI / 2, pitch: 0.35 },
];

const NEAREST = 5; // m
const FARTHEST = 24;
/** Seconds that the player's hand outlasts its last movement. */
const MANUAL_HOLD = 2;
const LONGEST_FRAME = 0.1; // s
/** The camera goes round with the flight line no faster than that, rad/s. */
const MOST_TURN = 6;

const direction = new Vector3();
const forward = new Vector3();
const side = new Vector3();
const lift = new Vector3();
const arm = new Vector3();
const goal = new Vector3();

/** An orbit round the player's own round in flight: turned and zoomed by hand, swaying by itself when left alone. */
export class ShotOrbit {
  /** Arm length in m; stays from shot to shot. */
  distance = 9;
  targetDistance = 9;
  preset = 0;
  yaw = 0;
  targetYaw = 0;
  pitch = 0;
  targetPitch = 0;
  /** Seconds of this flight. */
  elapsed = 0;
  manualHold = 0;
  auto = false;
  impact?: { offset: Vector3; elapsed: number };
  /** The smoothed flight direction, once there was a frame. */
  flightHeading?: number;
  flightElevation = 0;
  lastOffset?: Vector3;
  /** The arm that obstacles leave, growing back slowly. */
  armLength?: number;

  constructor() {
    this.beginFlight();
  }

  beginFlight(): void {
    const { yaw, pitch } = SHOT_ORBIT_PRESETS[0]!;
    this.preset = 0;
    this.yaw = this.targetYaw = yaw;
    this.pitch = this.targetPitch = pitch;
    this.elapsed = 0;
    this.manualHold = 0;
    this.auto = false;
    this.impact = undefined;
    this.flightHeading = undefined;
    this.flightElevation = 0;
    this.lastOffset = undefined;
    this.armLength = undefined;
  }

  /** Pointer movement in pixels. */
  drag(dx: number, dy: number): void {
    if (!Number.isFinite(dx) || !Number.isFinite(dy) || (dx === 0 && dy === 0)) return;
    this.takeOver();
    this.targetYaw -= 0.008 * dx;
    this.targetPitch = clamp(this.targetPitch - 0.006 * dy, -0.3, 1.2);
  }

  zoom(step: number): void {
    if (!Number.isFinite(step)) return;
    this.takeOver();
    this.targetDistance = clamp(this.targetDistance + step, NEAREST, FARTHEST);
  }

  /** The next view, the short way round. */
  cycle(): void {
    this.takeOver();
    this.preset = (this.preset + 1) % SHOT_ORBIT_PRESETS.length;
    const { yaw, pitch } = SHOT_ORBIT_PRESETS[this.preset]!;
    this.targetYaw = this.yaw + angleDifference(yaw, this.yaw);
    this.targetPitch = pitch;
  }

  /** Once a frame while a round flies; `manual` is true while the player steers the view directly. */
  update(dt: number, { manual = false } = {}): void {
    if (!(dt > 0 && Number.isFinite(dt))) return;
    const time = Math.min(dt, LONGEST_FRAME);
    this.elapsed += time;
    this.manualHold = Math.max(0, this.manualHold - time);
    if (manual && this.auto) this.holdView();
    this.auto = !manual && this.manualHold === 0;

    const { yaw, pitch } = SHOT_ORBIT_PRESETS[this.preset]!;
    if (this.auto) {
      const sway = eased(0.8, this.elapsed);
      const share = eased(2.2, time);
      this.yaw += angleDifference(yaw + 0.28 * Math.sin(0.48 * this.elapsed) * sway, this.yaw) * share;
      this.pitch += (pitch + 0.035 * Math.sin(0.31 * this.elapsed) * sway - this.pitch) * share;
    } else {
      const share = eased(12, time);
      this.yaw += (this.targetYaw - this.yaw) * share;
      this.pitch += (this.targetPitch - this.pitch) * share;
    }
    this.distance += (this.targetDistance - this.distance) * eased(8, time);
  }

  /** Where the camera stands while the round flies. */
  position(round: Vector3, velocity: Vector3, out: Vector3, dt = 0): Vector3 {
    this.turnWithFlight(velocity, dt);
    const heading = this.flightHeading ?? 0;
    aimDirection(heading, this.flightElevation, forward);
    side.set(Math.cos(heading), 0, -Math.sin(heading));
    lift.crossVectors(forward, side).normalize();
    const flat = this.distance * Math.cos(this.pitch);
    out
      .copy(round)
      .addScaledVector(forward, -Math.cos(this.yaw) * flat)
      .addScaledVector(side, Math.sin(this.yaw) * flat)
      .addScaledVector(lift, Math.sin(this.pitch) * this.distance);
    this.rememberOffset(out, round);
    return out;
  }

  /** Told where the camera ended up after obstacles shortened its arm; lets the arm grow back slowly. */
  capture(round: Vector3, camera: Vector3, dt = 0): void {
    arm.subVectors(camera, round);
    const length = arm.length();
    if (dt > 0 && this.armLength !== undefined && length > this.armLength) {
      this.armLength += (length - this.armLength) * eased(7, Math.min(dt, LONGEST_FRAME));
      if (length > 1e-6) camera.copy(round).addScaledVector(arm, this.armLength / length);
    } else this.armLength = length;
    this.rememberOffset(camera, round);
  }

  /** Where the camera stands after the impact: it swings out until the blast fits the frame. */
  impactPosition(point: Vector3, flight: Vector3, radius: number, dt: number, out: Vector3): Vector3 {
    if (!this.impact) {
      if (!this.lastOffset) this.position(point, flight, out);
      this.impact = { offset: (this.lastOffset ?? new Vector3()).clone(), elapsed: 0 };
    }
    const { impact } = this;
    impact.elapsed += clamp(dt, 0, LONGEST_FRAME);
    direction.set(flight.x, 0, flight.z);
    if (direction.length() < 0.1) direction.set(0, 0, 1);
    direction.normalize();
    side.crossVectors(UP, direction).normalize();
    const far = Math.max(18, 1.5 * radius);
    const angle = clamp(angleDifference(this.yaw, 0), -1.2, 1.2);
    goal
      .copy(direction)
      .multiplyScalar(-Math.cos(angle) * far)
      .addScaledVector(side, Math.sin(angle) * far)
      .addScaledVector(UP, 0.5 * far);
    return out.copy(impact.offset).lerp(goal, eased(4.5, impact.elapsed)).add(point);
  }

  state(): Record<string, number | boolean> {
    const { yaw, pitch, distance, preset, targetYaw, targetPitch, targetDistance, auto, manualHold } = this;
    return { yaw, pitch, distance, preset, targetYaw, targetPitch, targetDistance, auto, manualHold };
  }

  /** The player's hand continues from where the sway has left the view. */
  private takeOver(): void {
    if (this.auto) this.holdView();
    this.manualHold = MANUAL_HOLD;
    this.auto = false;
  }

  private holdView(): void {
    this.targetYaw = this.yaw;
    this.targetPitch = this.pitch;
  }

  private turnWithFlight(velocity: Vector3, dt: number): void {
    direction.copy(velocity);
    if (direction.length() < 0.1) direction.set(0, 0, 1);
    direction.normalize();
    const flat = Math.hypot(direction.x, direction.z);
    const known = this.flightHeading;
    const heading = flat > 0.01 ? Math.atan2(direction.x, direction.z) : (known ?? 0);
    const elevation = Math.atan2(direction.y, flat);
    if (dt > 0 && known !== undefined) {
      const time = Math.min(dt, LONGEST_FRAME);
      const most = MOST_TURN * time;
      const share = eased(10, time);
      this.flightHeading = known + clamp(angleDifference(heading, known) * share, -most, most);
      this.flightElevation += clamp((elevation - this.flightElevation) * share, -most, most);
    } else {
      this.flightHeading = heading;
      this.flightElevation = elevation;
    }
  }

  private rememberOffset(camera: Vector3, round: Vector3): void {
    this.lastOffset ??= new Vector3();
    this.lastOffset.subVectors(camera, round);
  }
}
