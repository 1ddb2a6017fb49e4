import { RunLifecycle } from '../run/run-lifecycle';
import { blowUpTank } from '../run/tank-wreck';
import type { FlatGame } from './flat-game';

/** Beginning, pause and end of the run; combat and controls read its flags. */
export function composeRun(game: FlatGame): void {
  const { host, session, score, feed, protection, sound, physics, layers } = game;
  game.run = new RunLifecycle({
    mode: session.mode,
    map: session.selectedWorld.id,
    seed: () => session.seed,
    host,
    get player() {
      return game.player;
    },
    score,
    feed,
    protection,
    sound,
    volume: () => game.settings.vol / 100,
    resetInput: () => game.resetInput(),
    lockPointer: () => game.lock.request(),
    unlockPointer: () => game.lock.release(),
    replayActive: () => game.replays.active,
    replay: game.replay,
    hasReplay: () => game.replays.available,
    surfacePhysics: physics,
    currentWorld: () => layers.current,
    enterGlobe: () => void game.travel.enterArcadeGlobe(),
    isOnSurface: () => layers.active === 'surface',
    beginOperation: () => game.operations?.start(),
    operation: () => game.operations?.runner,
    blowUpTank: () => blowUpTank({ ...game.battle, physics }),
    wave: () => (game.slots.waves ?? game.waves).wave,
    arcade: () => game.arcade.counters,
    tasksDone: () => game.yardTasks?.completed.length ?? 0,
    tracksDamaged: () => game.combat.trackDamage.state().damaged,
  });
}
