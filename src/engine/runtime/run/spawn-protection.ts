import { Vector3 } from 'three';
import type { OperationId, PlayMode } from '../../../catalogues/ids';
import type { Point3 } from '../../../math/vectors';

/** Leaving this far behind the place where the tank was put down ends the protection, m. */
const REACH = 12;

/** The seconds in which nobody attacks a tank that was just put down. */
export class SpawnProtection {
  remaining = 0;
  /** Where the tank was put down; without it only the time counts. */
  position?: Vector3;

  arm(seconds: number): void {
    this.remaining = seconds;
  }

  /** The player took up the fight. */
  clear(): void {
    this.remaining = 0;
  }

  anchorAt(place: Point3 | undefined): void {
    this.position = place && new Vector3(place.x, place.y, place.z);
  }

  step(dt: number, player: Vector3): void {
    this.remaining = Math.max(0, this.remaining - dt);
    if (this.position && player.distanceTo(this.position) > REACH) this.remaining = 0;
  }
}

const peacefulOperations: readonly (OperationId | undefined)[] = [
  'descent',
  'cave-light',
  'cell-stranger',
  'cell-orbit',
];

/** Whether enemies and armed landmarks may attack now. */
export function createHostility(
  { mode, operation, firstMinute }: { mode: PlayMode; operation?: OperationId; firstMinute: boolean },
  protection: SpawnProtection,
): () => boolean {
  const isPeaceful =
    firstMinute ||
    mode === 'sandbox' ||
    mode === 'tasks' ||
    (mode === 'operations' && peacefulOperations.includes(operation));
  return () => !isPeaceful && protection.remaining <= 0;
}
