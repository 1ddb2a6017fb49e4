import { Vector3 } from 'three';
import type { SurfaceFrame } from '../../../../engine/contracts/spherical-surface';
import { levelled } from '../../../../math/attitude';
import { flatLength, smoothBetween } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { PulledKind } from '../../../planet-trajectory';
import { emptyPumpPhase, PUMP_TUNING, pumpPhase } from './pump-cycle';

interface PullingPump {
  readonly pos: Vector3;
  readonly frame: SurfaceFrame;
  /** Of the planet. */
  readonly center: Readonly<Point3>;
  readonly offset: number;
  readonly boostCycle: number | null;
}

/** m in the pump's frame: up to here the field has its full strength. */
const FULL = { height: 9, radius: 5, jetWidth: 3.5, jetLength: 42 };
const DEEPEST = -0.75;
/** The shells' channel opens between these distances behind the pump, m. */
const JET_MOUTH = { from: -9, full: -3 };
/** m/s²; `hold` is for each m/s away from the middle. */
const INHALE = { draw: 2.2, hold: 0.08, strongestHold: 1.2, lift: 0.7 };

const offset = new Vector3();
const radial = new Vector3();
const level = new Vector3();
const breath = emptyPumpPhase();

function channelGain(across: number, ahead: number): number {
  const inWidth = 1 - smoothBetween(FULL.jetWidth, PUMP_TUNING.jetWidth, Math.abs(across));
  const inLength = 1 - smoothBetween(FULL.jetLength, PUMP_TUNING.jetLength, ahead);
  return inWidth * smoothBetween(JET_MOUTH.from, JET_MOUTH.full, ahead) * inLength;
}

/** Adds what a living pump does to something at a time, m/s². */
export function addPumpPull(
  pump: PullingPump,
  position: Readonly<Point3>,
  velocity: Readonly<Point3>,
  time: number,
  kind: PulledKind,
  sum: Vector3,
): Vector3 {
  const { up, right, forward } = pump.frame;
  const height = offset.subVectors(position, pump.pos).dot(up);
  if (height < DEEPEST || height >= PUMP_TUNING.height) return sum;
  const isShell = kind === 'projectile';
  const across = offset.dot(right);
  const ahead = offset.dot(forward);
  const core = 1 - smoothBetween(FULL.radius, PUMP_TUNING.radius, flatLength(across, ahead));
  const inHeight = 1 - smoothBetween(FULL.height, PUMP_TUNING.height, height);
  const reach = Math.max(core, isShell ? channelGain(across, ahead) : 0) * inHeight;
  if (reach <= 0) return sum;

  const { phase, progress, envelope, cycle } = pumpPhase(time, pump.offset, breath);
  radial.subVectors(position, pump.center).normalize();
  if (phase === 'inhale') {
    const inward = levelled(level.copy(offset).negate(), radial);
    if (inward.lengthSq() > 1e-10) inward.normalize();
    const hold = Math.min(INHALE.strongestHold, INHALE.hold * Math.max(0, -inward.dot(velocity)));
    sum.addScaledVector(inward, (INHALE.draw * Math.sin(Math.PI * progress) + hold) * core);
    sum.addScaledVector(radial, INHALE.lift * core);
  } else if (phase === 'eject') {
    const strength = envelope * reach * (pump.boostCycle === cycle ? PUMP_TUNING.boost : 1);
    const jet = levelled(level.copy(forward), radial).normalize();
    sum.addScaledVector(radial, strength * (isShell ? PUMP_TUNING.projectileRadial : PUMP_TUNING.tankRadial));
    sum.addScaledVector(jet, strength * (isShell ? PUMP_TUNING.projectileTangent : PUMP_TUNING.tankTangent));
  }
  return sum;
}
