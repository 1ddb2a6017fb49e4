import type { FlatGame } from './flat-game';

export function composeStandIns(game: FlatGame): void {
  game.fractureActor = () => undefined;
  game.makeAirlift = () => {
    throw new Error('This build has no helicopter');
  };
}
