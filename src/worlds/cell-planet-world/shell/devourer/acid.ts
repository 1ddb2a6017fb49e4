import { Vector3 } from 'three';
import type { PlanetGround } from '../../../planet-trajectory';
import { LYSOSOME } from './devourer-figures';
import type { Lysosome } from './devourer-part';

export interface LysosomePhase {
  phase: 'quiet' | 'warning' | 'acid' | 'rest';
  /** s until the next acid. */
  timeToBurst: number | null;
}

interface AcidWorld {
  readonly terrain: Pick<PlanetGround, 'segmentContact'>;
  readonly props: { contact(from: Vector3, to: Vector3): { readonly fraction: number } | null };
}

/** s; each lysosome runs `stagger` behind the one before it. */
const RHYTHM = { warning: 2.2, acid: 2.6, period: 7.2, stagger: 1.3 };
/** Hull points in every tick of so many s. What is due beyond `mostTicks` waits for the next update. */
export const ACID = { damage: 0.5, tick: 0.25, mostTicks: 64, reason: 'КИСЛОТА ВНУТРИ МАКРОФАГА' };
/** The spray starts outside the lysosome's own collider, m. */
const SKIN = LYSOSOME.radius + 0.12;
const SPRAY_RADIUS = 0.025;
/** What is met later on the way than this share does not screen. */
const AT_THE_TARGET = 0.995;

const nozzle = new Vector3();

/** Turns acid on and off while the tank is walled in. */
export class AcidRhythm {
  /** When the walls closed; null while nobody is held. */
  private started: number | null = null;
  private lastTick = 0;

  constructor(
    private readonly world: AcidWorld,
    private readonly lysosomes: readonly Lysosome[],
  ) {}

  start(time: number): void {
    this.started = this.lastTick = time;
  }

  stop(): void {
    this.started = null;
  }

  phaseOf({ alive, index }: Lysosome, time: number): LysosomePhase {
    if (!alive || this.started === null) return { phase: 'quiet', timeToBurst: null };
    const age = time - this.started - RHYTHM.stagger * index;
    const local = age < 0 ? age : age % RHYTHM.period;
    if (local < RHYTHM.warning) return { phase: 'warning', timeToBurst: RHYTHM.warning - local };
    if (local < RHYTHM.warning + RHYTHM.acid) return { phase: 'acid', timeToBurst: 0 };
    return { phase: 'rest', timeToBurst: RHYTHM.period - local + RHYTHM.warning };
  }

  /** Calls `burn` for each lysosome that hurts the hull, in every tick that is due. */
  damageAcid(time: number, hull: Vector3, burn: (source: Lysosome) => void): void {
    for (let ticks = 0; ticks < ACID.mostTicks && this.lastTick + ACID.tick <= time + 1e-8; ticks++) {
      this.lastTick += ACID.tick;
      for (const part of this.lysosomes) {
        if (this.phaseOf(part, this.lastTick).phase === 'acid' && this.reaches(part, hull)) burn(part);
      }
    }
  }

  /** The first lysosome that sprays a point, or is about to. */
  dangerAt(point: Vector3, time: number) {
    for (const part of this.lysosomes) {
      const { phase, timeToBurst } = this.phaseOf(part, time);
      if ((phase !== 'warning' && phase !== 'acid') || !this.reaches(part, point)) continue;
      return { id: part.id, phase, timeToBurst, radius: LYSOSOME.zoneRadius, damagePerSecond: ACID.damage / ACID.tick };
    }
    return null;
  }

  private reaches({ pos }: Lysosome, point: Vector3): boolean {
    const { props, terrain } = this.world;
    const distance = nozzle.subVectors(point, pos).length();
    if (distance > LYSOSOME.zoneRadius) return false;
    if (distance <= SKIN) return true;
    nozzle.setLength(SKIN).add(pos);
    const isScreened = (props.contact(nozzle, point)?.fraction ?? 1) < AT_THE_TARGET;
    return !isScreened && !terrain.segmentContact(nozzle, point, SPRAY_RADIUS);
  }
}
