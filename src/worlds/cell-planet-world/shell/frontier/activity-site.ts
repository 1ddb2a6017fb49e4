/*
 * Holds the progress of one region's fight and sets up what that fight needs. The region's kind
 * decides the setup: a clot to break, a wave that comes for the DNA, or neither. The site only
 * stores its progress: the manager wakes it, takes DNA from it, marks it cleared and fills its
 * reserve, and asks it for a snapshot through state().
 */
import type { Group, Vector3 } from 'three';
import { toTriple } from '../../../../math/vectors';
import { WHOLE_DNA } from '../../../cell-encounters';
import type { WaveSpec } from '../../surface/encounters/waves';
import type { FrontierActivities } from './frontier-activities';
import { ReceptorLook } from './frontier-look';
import { ACTIVITY_PADS, type HomeRegion } from './home-region';
import { InfectionCore } from './infection-core';

type ActivityKind = 'patrol' | 'open' | 'rescue' | 'defend';

/** Who still holds a site. */
export interface ActivityRemaining {
  tanks: number;
  actors: number;
  infected: boolean;
}

const KIND_BY_REGION: Readonly<Record<string, ActivityKind>> = {
  pores: 'defend',
  folds: 'open',
  'vesicle-berth': 'rescue',
};
/** The macrophage's round, as (u, v). */
const WAVE_PATROL = [
  [-26, 65],
  [30, 65],
  [10, 105],
] as const;
/** m from the region's centre. */
const WAVE_WAKES = 180;

/** A region to win back, and the receptor that pays for it. */
export class ActivitySite {
  readonly id: string;
  readonly regionId: string;
  readonly name: string;
  readonly kind: ActivityKind;
  /** Of its receptor. */
  readonly position: Vector3;
  readonly look: ReceptorLook;
  readonly infection: InfectionCore | null;
  readonly wave: WaveSpec | null = null;
  readonly poreId: string | null = null;

  active = false;
  cleared = false;
  /** Its receptor has been broken. */
  destroyed = false;
  faunaRestored = false;
  /** ATP */
  reserve = 0;
  /**
   * Goes down by no more than what is left, so it ends at 0; a defended site cleared at 0 pays 1
   * ATP instead of 3.
   */
  dna = WHOLE_DNA;
  /** Injections taken, and harvests made. */
  hits = 0;
  claims = 0;

  /**
   * Runs while the manager is still being built: its world and kit must be there already, but its
   * site list and enemies are not.
   */
  constructor(
    private readonly manager: FrontierActivities,
    readonly region: HomeRegion,
    readonly index: number,
  ) {
    const { receptor, threat } = ACTIVITY_PADS;
    // A region kind that is not in the table becomes a patrol, with neither clot nor wave.
    const kind = KIND_BY_REGION[region.kind] ?? 'patrol';
    this.id = `activity-${region.id}`;
    this.regionId = region.id;
    this.name = region.name;
    this.kind = kind;
    this.position = region.point(receptor.u, receptor.v);
    this.look = new ReceptorLook(manager.kit, this.id, this.position, kind === 'defend');
    // The clot receives this site half built, so id, kind, position and look are assigned first.
    this.infection = kind === 'open' || kind === 'rescue' ? new InfectionCore(manager, this) : null;
    if (kind !== 'defend') return;
    const directionAt = (u: number, v: number) => manager.world.terrain.upAt(region.point(u, v));
    const pore = { id: `frontier-pore-${region.id}`, normal: directionAt(threat.u, threat.v) };
    manager.kit.pores.add(pore.normal);
    // Damage to DNA arrives with a pore's id, and the manager finds the site by comparing it with
    // this one.
    this.poreId = pore.id;
    this.wave = {
      id: `frontier-wave-${region.id}`,
      normal: region.normal,
      activationRadius: WAVE_WAKES,
      virusCount: 1,
      macro: true,
      pores: [pore],
      patrolNormals: WAVE_PATROL.map(([u, v]) => directionAt(u, v)),
    };
  }

  get group(): Group {
    return this.look.group;
  }

  /**
   * Counts what remains at the moment of the call, which needs the manager's enemies, so it works
   * only once the manager is complete.
   */
  state() {
    const { id, destroyed, regionId, name, kind, active, cleared, reserve, dna, hits, faunaRestored, claims } = this;
    return {
      id,
      destroyed,
      regionId,
      name,
      kind,
      position: toTriple(this.position),
      center: toTriple(this.region.position),
      active,
      cleared,
      rewarded: cleared,
      reserve,
      dna,
      hits,
      faunaRestored,
      claims,
      ...this.manager.remaining(this),
    };
  }
}
