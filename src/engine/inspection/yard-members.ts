import type { FlatGame } from '../runtime/start/flat-game';

/** N·s along z: rolls the barrel down its lane. */
const PUSH = { x: 0, y: 0, z: 4500 };

/** The physics yard and what its tasks are about. */
export function yardMembers(game: FlatGame) {
  const { yard, yardTasks, physics, battle } = game;
  return {
    yard: () => yard?.snapshot(),
    breakSupport: (index = 0) => yard?.breakSupport(index),

    pushBarrel() {
      if (yard) physics.impulse(yard.barrel.body, yard.barrel.body.position, PUSH);
    },

    /** Counts as one of the task's shots. */
    blastYardStack() {
      const [crate] = yard?.stack ?? [];
      if (!crate) return;
      yardTasks?.shot();
      battle.explode(crate.pos, 12, 220, 1);
    },
  };
}
