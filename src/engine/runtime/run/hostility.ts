import type { OperationId, PlayMode } from '../../../catalogues/ids';
import type { SpawnProtection } from '../../combat/tank/spawn-protection';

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
