import { clamp } from '../../math/scalars';
import type { FlatGame } from '../runtime/start/flat-game';

/** The run, its score and its fighters. */
export function runMembers(game: FlatGame) {
  const { run, player, score, registry, session, waves } = game;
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

    damagePlayer: (amount = 1000) => player.damage(amount, 'ПРОВЕРКА АВАРИИ'),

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
