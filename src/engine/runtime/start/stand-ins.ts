import type { FlatGame } from './flat-game';

export function composeStandIns(game: FlatGame): void {
  game.fractureActor = () => undefined;
}
