import type { Vector3 } from 'three';
import type { Impact } from '../../../cell-encounters';

/** The rules of one kind of actor. */
export interface Behaviour {
  /** Where its attack lands, once it knows: the direction, and the point of the ground. */
  readonly attackNormal: Vector3 | null;
  readonly attackTarget: Vector3 | null;
  /** s until it may attack again after a stagger. */
  readonly staggerCooldown: number;
  /** Its wave has woken. */
  activate(): void;
  step(dt: number): void;
  isInterruptedBy(impact: Impact): boolean;
  /** s; null while no attack is coming. */
  timeToImpact(): number | null;
  /** The attack under way would reach the tank where it is now. */
  threatensPlayer(): boolean;
}
