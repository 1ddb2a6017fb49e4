/** Times in s, lengths in m, accelerations in m/s². */
export const PUMP_TUNING = Object.freeze({
  period: 12,
  inhale: 3,
  swell: 2,
  eject: 1.25,
  rest: 5.75,
  radius: 9,
  height: 14,
  jetLength: 55,
  jetWidth: 6,
  tankRadial: 40,
  tankTangent: 18,
  projectileRadial: 4,
  projectileTangent: 65,
  /** Of a charged ejection. */
  boost: 1.18,
});

export type PumpPhaseName = 'inhale' | 'swell' | 'eject' | 'rest';

export interface PumpPhase {
  phase: PumpPhaseName;
  /** 0..1 through the phase. */
  progress: number;
  cycle: number;
  /** s into the cycle, and until the next ejection begins. */
  local: number;
  timeToEject: number;
  /** The strength of the ejection, 0..1. */
  envelope: number;
}

const { period, inhale, swell, eject } = PUMP_TUNING;
const STARTS: Readonly<Record<PumpPhaseName, number>> = {
  inhale: 0,
  swell: inhale,
  eject: inhale + swell,
  rest: inhale + swell + eject,
};

export function emptyPumpPhase(): PumpPhase {
  return { phase: 'rest', progress: 0, cycle: 0, local: 0, timeToEject: 0, envelope: 0 };
}

function phaseAt(local: number): PumpPhaseName {
  if (local < STARTS.swell) return 'inhale';
  if (local < STARTS.eject) return 'swell';
  return local < STARTS.rest ? 'eject' : 'rest';
}

export function pumpPhase(time: number, offset = 0, out = emptyPumpPhase()): PumpPhase {
  out.cycle = Math.floor((time + offset) / period);
  out.local = time + offset - period * out.cycle;
  out.phase = phaseAt(out.local);
  out.progress = (out.local - STARTS[out.phase]) / PUMP_TUNING[out.phase];
  out.timeToEject = Math.max(0, STARTS.eject + (out.phase === 'rest' ? period : 0) - out.local);
  out.envelope = out.phase === 'eject' ? Math.sin(Math.PI * out.progress) : 0;
  return out;
}
