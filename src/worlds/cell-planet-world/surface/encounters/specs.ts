import { TIMINGS } from '../../../cell-encounters';
import type { RingLook } from './warning-ring';

export type BioActorKind = 'driller' | 'macrophage';

export type BioActorPhase =
  | 'staged'
  | 'drift'
  | 'attach'
  | 'idle'
  | 'warning'
  | 'inject'
  | 'patrol'
  | 'notice'
  | 'pursue'
  | 'closing'
  | 'captured'
  | 'recover'
  | 'stagger'
  | 'dead';

export interface BioActorSpec {
  readonly hp: number;
  /** Of the rig. */
  readonly scale: number;
  /** m round its root: nothing of it lies outside. */
  readonly radius: number;
  /** Only reported: a cleared shore pays for all. */
  readonly reward: number;
  /** m above the ground: at the start, and of its lowest point when it stands. */
  readonly altitude: number;
  readonly clearance: number;
  /** m from its middle to where it bears on the ground. */
  readonly stance: number;
  /** s */
  readonly warningTime: number;
  readonly ring: RingLook;
  readonly attackType: 'inject' | 'capture';
}

export const BIO_ACTOR_SPECS: Readonly<Record<BioActorKind, BioActorSpec>> = {
  driller: {
    hp: 100,
    scale: 2.7,
    radius: 13,
    reward: 180,
    altitude: 4.8,
    clearance: 0.004,
    stance: 4,
    warningTime: TIMINGS.drillerWarning,
    // On top of the pore's rim, which would hide it otherwise.
    ring: { radius: 4.8, colour: 0xf0967d, lift: 0.66 },
    attackType: 'inject',
  },
  macrophage: {
    hp: 220,
    scale: 3,
    radius: 15,
    reward: 320,
    altitude: 0,
    clearance: 0.008,
    stance: 7,
    warningTime: TIMINGS.macrophageWarning,
    ring: { radius: 4.1, colour: 0xe5b65f, lift: 0.08 },
    attackType: 'capture',
  },
};

/** The id under which a wave's DNA hub is a prop. */
export function hubPropId(waveId: string): string {
  return `physical-dna-${waveId}`;
}
