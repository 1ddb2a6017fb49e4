import type { Vector3 } from 'three';
import { smoothRamp } from '../../../../math/scalars';
import { toTriple } from '../../../../math/vectors';
import { type Impact, INJECTION_DAMAGE, stepDrillerCycle, TIMINGS } from '../../../cell-encounters';
import type { Behaviour } from './behaviour';
import type { PlanetBioActor } from './planet-bio-actor';
import type { Pore } from './waves';

/** s from the wave's waking to the first injection, and more for each further pore. */
const FIRST_INJECTION = { after: 16, perPore: 3 };
/** rad/s, rad, m/s and m. */
const DRIFT = { turnRate: 2.4, facing: 0.3, speed: 2.4, arrived: 0.04 };
/** s */
const SETTLING = 1.4;

/** A virus: it drifts to its pore, settles on it and injects the hub's DNA. */
export class Driller implements Behaviour {
  readonly attackNormal: Vector3;
  readonly attackTarget: Vector3;
  readonly staggerCooldown = TIMINGS.drillerRest;
  /** On the manager's clock, s. */
  private firstInjection = 0;
  private attachAltitude = 0;

  constructor(
    private readonly actor: PlanetBioActor,
    private readonly pore: Pore,
  ) {
    this.attackNormal = pore.normal;
    this.attackTarget = pore.position;
  }

  activate(): void {
    const { actor } = this;
    this.firstInjection = actor.manager.time + FIRST_INJECTION.after + FIRST_INJECTION.perPore * actor.index;
    actor.transition('drift');
  }

  step(dt: number): void {
    const { actor } = this;
    if (actor.phase === 'drift') this.drift(dt);
    else if (actor.phase === 'attach') this.settle();
    else this.work();
  }

  isInterruptedBy({ weak }: Impact): boolean {
    return weak && this.actor.phase === 'warning';
  }

  timeToImpact(): number | null {
    const { phase, phaseTime, cooldown, manager } = this.actor;
    if (phase === 'warning') return Math.max(0, TIMINGS.drillerWarning - phaseTime);
    if (phase === 'idle') return Math.max(0, cooldown + TIMINGS.drillerWarning);
    return phase === 'drift' || phase === 'attach' ? Math.max(0, this.firstInjection - manager.time) : null;
  }

  threatensPlayer(): boolean {
    return false;
  }

  private drift(dt: number): void {
    const { actor, pore } = this;
    const { walker } = actor;
    if (walker.turnTo(pore.normal, dt, DRIFT.turnRate) < DRIFT.facing) walker.walk(DRIFT.speed, dt, pore.normal);
    if (walker.arcTo(pore.normal) >= DRIFT.arrived) return;
    this.attachAltitude = actor.altitude;
    actor.transition('attach');
    actor.emit('attached-start', { poreId: pore.id });
  }

  private settle(): void {
    const { actor } = this;
    actor.altitude = this.attachAltitude * (1 - smoothRamp(actor.phaseTime / SETTLING));
    if (actor.phaseTime < SETTLING) return;
    actor.cooldown = Math.max(0, this.firstInjection - actor.manager.time - TIMINGS.drillerWarning);
    actor.transition('idle');
    actor.emit('attached', { poreId: this.pore.id });
  }

  private work(): void {
    const { actor } = this;
    const { id: poreId, position } = this.pore;
    const begun = stepDrillerCycle(actor);
    if (begun === 'warning')
      actor.emit('warning', { duration: TIMINGS.drillerWarning, poreId, target: toTriple(position) });
    if (begun !== 'inject') return;
    actor.attacks++;
    actor.manager.injections++;
    actor.manager.options.damageDna?.(INJECTION_DAMAGE, poreId, actor.id);
    actor.emit('injected', { damage: INJECTION_DAMAGE, poreId, position: toTriple(position) });
  }
}
