import type { PageHost } from '../../../contracts/page-host';
import type { SetPieces } from '../../../contracts/set-pieces';
import type { OperationState } from '../../../operations/operation-runner';

/** Seconds that a torpedo swims before it reaches a shore, at the most. */
const TORPEDO_RUN = 9;

export function showOperation(page: PageHost, title: string, clock: string, hint: string, danger = false): void {
  page.text('operation-title', title);
  page.text('operation-clock', clock);
  page.text('operation-hint', hint);
  page.className('operation-panel', 'danger', danger);
}

const seconds = (left: number): string => `${Math.ceil(left)} с`;

/** The operation's own clock, or that of a torpedo that is on its way. */
export function showTimedOperation(page: PageHost, state: OperationState, arcade: SetPieces): void {
  const { id, title, hint, phase, remaining, reason } = state;
  const card = id === 'fishing' && phase === 'active' ? arcade.hud() : null;
  const [torpedo] = arcade.torpedoes;
  if (card?.tone === 'danger' && torpedo) {
    showOperation(page, card.title, seconds(torpedo.fuse ?? TORPEDO_RUN - torpedo.age), card.hint, true);
  } else {
    showOperation(page, title, seconds(remaining), phase === 'active' ? hint : reason || hint);
  }
}
