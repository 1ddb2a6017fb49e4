import { Vector3 } from 'three';
import { smoothRamp } from '../../../math/scalars';
import type { ViewPose } from './camera-pose';
import type { FlightFrame } from './flight-frame';
import type { ShotFraming } from './presets';

/** What the player's hand has done to the view. */
interface Handling {
  readonly yaw: number;
  readonly pitch: number;
  readonly zoomScale: number;
}

/** rad/s */
const CIRCLING = 0.28;

const along = new Vector3();
const side = new Vector3();

/** Behind a shell; returns the length of the arm. A steep flight pulls the camera out to the side. */
export function frameFlight(
  at: Vector3,
  speed: number,
  frame: FlightFrame,
  framing: ShotFraming,
  { yaw, pitch, zoomScale }: Handling,
  out: ViewPose,
): number {
  const { up } = frame;
  const distance = (framing.distance + Math.min(6, 0.035 * speed)) * zoomScale;
  const steepness = smoothRamp((Math.abs(frame.velocity.dot(up)) - 0.78) / 0.22);
  along.copy(frame.velocity).applyAxisAngle(up, -yaw);
  if (side.crossVectors(up, along).lengthSq() < 1e-8) side.copy(frame.right);
  along.applyAxisAngle(side.normalize(), pitch).normalize();
  out.position
    .copy(at)
    .addScaledVector(along, -distance)
    .addScaledVector(side, distance * (framing.side + 0.48 * steepness))
    .addScaledVector(up, framing.height * zoomScale);
  out.look.copy(at).addScaledVector(along, 1.2);
  out.fov = framing.fov;
  return distance;
}

/** Slowly round the hit, `time` seconds after it. */
export function frameImpact(at: Vector3, time: number, frame: FlightFrame, hand: Handling, out: ViewPose): void {
  const { yaw, pitch, zoomScale } = hand;
  along.copy(frame.forward).applyAxisAngle(frame.up, CIRCLING * time - yaw);
  out.position
    .copy(at)
    .addScaledVector(along, -12 * Math.cos(pitch) * zoomScale)
    .addScaledVector(frame.right, 4 * zoomScale)
    .addScaledVector(frame.up, (6.5 + 12 * Math.sin(pitch)) * zoomScale);
  out.look.copy(at).addScaledVector(frame.up, 0.8);
  out.fov = 48;
}

/** Above and behind a falling load. */
export function frameCargo(at: Vector3, frame: FlightFrame, framing: ShotFraming, hand: Handling, out: ViewPose): void {
  const { yaw, pitch, zoomScale } = hand;
  const arm = (framing.id === 'near' ? 12 : 18) * zoomScale;
  along.copy(frame.forward).applyAxisAngle(frame.up, -yaw);
  out.position
    .copy(at)
    .addScaledVector(along, -arm * Math.cos(pitch))
    .addScaledVector(frame.right, arm * (framing.id === 'side' ? 1.1 : 0.4))
    .addScaledVector(frame.up, (9 + arm * Math.sin(pitch)) * zoomScale);
  out.look.copy(at).addScaledVector(frame.up, 0.8);
  out.fov = 50;
}
