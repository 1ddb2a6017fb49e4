import { clamp, smoothRamp } from '../../../math/scalars';

/** Four weights, 0..1 each. `recover` fades the other three, so a full recovery is the rest shape. */
export interface AttackWeights {
  prepare: number;
  attack: number;
  hit: number;
  recover: number;
}

export interface AttackPose extends AttackWeights {
  /** s on the owner's clock. */
  time: number;
  phase: string;
}

/** s */
const TIMELINE_END = 8;
const PHASE_ENDS = [
  [0.4, 'Наблюдение'],
  [2.4, 'Подготовка'],
  [3.6, 'Атака'],
  [4.5, 'Реакция'],
] as const;

/** The S-curve of x between a and b. */
export function smoothRange(x: number, a: number, b: number): number {
  return smoothRamp((x - a) / (b - a));
}

/** One whole attack by a bare clock, for whoever has no phases of his own. */
export function attackTimeline(clock: number): AttackPose {
  const time = clamp(clock, 0, TIMELINE_END);
  return {
    time,
    prepare: smoothRange(time, 0.4, 2.4),
    attack: smoothRange(time, 2.4, 3.35),
    hit: smoothRange(time, 3.6, 4.05),
    recover: smoothRange(time, 4.5, 6.7),
    phase: PHASE_ENDS.find(([end]) => time < end)?.[1] ?? 'Восстановление',
  };
}
