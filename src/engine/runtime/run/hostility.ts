import type { OperationId } from '../../../catalogues/ids';
import type { FlatGame } from '../start/flat-game';

const peacefulOperations: readonly (OperationId | undefined)[] = [
  'descent',
  'cave-light',
  'cell-stranger',
  'cell-orbit',
];

/** Whether enemies and armed landmarks may attack now. */
export function createHostility({ host, session, protection }: FlatGame): () => boolean {
  const { mode } = session;
  const { operation, firstMinute } = host.config;
  const isPeaceful =
    firstMinute === true ||
    mode === 'sandbox' ||
    mode === 'tasks' ||
    (mode === 'operations' && peacefulOperations.includes(operation));
  return () => !isPeaceful && protection.remaining <= 0;
}
