import { clamp } from '../../math/scalars';
import type { FlatGame } from '../runtime/start/flat-game';

/** The run, its score and what is to be done in it. */
export function runMembers(game: FlatGame) {
  const { run, player, score, registry, session, waves, contracts, contractPanel } = game;
  return {
    getState: () => ({
      started: run.started,
      paused: run.paused,
      ended: run.ended,
      wave: waves.wave,
      score: Math.round(score.score),
      hp: player.hp,
      enemies: registry.enemyTanks.filter((tank) => tank.alive).length,
      seed: session.seed,
      stats: { ...score.stats },
    }),

    /** What leads the player: the descent's story, the last hits that were told, and where the sign points. */
    director: () => ({
      story: game.operations?.runner.state().story,
      hits: game.combat.hitReport.state(),
      target: game.missions.routeCard?.marker.target,
    }),

    operation: () => game.operations?.runner.state(),
    tasks: () => game.yardTasks?.state() ?? null,
    contracts: () => contracts.state(),
    contractNext: () => contractPanel.focusContract(true),

    finish: () => run.finishRun(true, 'DEBUG'),

    /** The map that stands stays as it is. */
    setSeed(seed: number) {
      session.seed = seed >>> 0 || 1;
      game.random.reseed(session.seed);
    },

    /** In a campaign the next wave begins a moment later. */
    setWave(wave: number) {
      waves.wave = clamp(Math.trunc(wave), 0, 7);
      waves.betweenWaves = true;
      waves.waveCountdown = 0.1;
    },
  };
}
