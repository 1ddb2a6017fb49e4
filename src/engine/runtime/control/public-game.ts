import { clamp } from '../../../math/scalars';
import type { KorvantGame } from '../../contracts/korvant-game';
import type { FlatGame } from '../start/flat-game';
import { readGameState } from '../state/game-state';

const share = (value: number): number => (Number.isFinite(value) ? clamp(value, -1, 1) : 0);

/** The page's only way to drive and read the game. */
export function createPublicGame(game: FlatGame): KorvantGame {
  const { run, player, input, aim, gun, laser, gear, settings, quality, godMode, combat } = game;
  const { viewControl, loadoutControl, qualityControl, replays } = game;
  const { trackDamage, explosions, obstacleTracker, debrisPool } = combat;
  return {
    banter: () => game.banter.state(),
    pause: () => run.pause(),
    resume: () => run.resume(),
    state: () => readGameState(game),
    touchMode: game.session.touchMode,
    recover: () => game.recovery.recover(),
    repair() {
      if (run.paused || !player.alive || replays.active) return false;
      trackDamage.requested = !trackDamage.requested;
      return trackDamage.requested;
    },
    replay: () => replays.open(),
    closeReplay: () => replays.close(),
    key(code, down) {
      // A key that was held when a replay began must still be let go.
      if (!down || !replays.active) input.keys[code] = Boolean(down);
    },
    aim: (dx, dy) => aim.aim(dx, dy),
    fire: (heavy = false) => gun.fire(heavy),
    laser: (held) => laser.hold(Boolean(held)),
    cancelLaser: (reason) => laser.cancel(reason),
    move(throttle = 0, steer = 0) {
      input.stick.throttle = replays.active ? 0 : share(throttle);
      input.stick.steer = replays.active ? 0 : share(steer);
    },
    zoom: (on) => viewControl.zoom(Boolean(on)),
    camera: () => viewControl.cycleCamera(),
    trajectory: () => viewControl.toggleTrajectory(),
    cycleAmmo: () => loadoutControl.cycleAmmo(),
    cycleSkin: () => loadoutControl.cycleSkin(),
    cycleRoundSkin: () => loadoutControl.cycleRoundSkin(),
    winch: () => gear.winch(),
    ammo: (id) => loadoutControl.selectAmmo(id),
    follow: () => viewControl.toggleFollow(),
    power: (value) => (value === undefined ? player.power : aim.setPower(value)),
    quality: (value) => (value === undefined ? quality.level : qualityControl.choose(value)),
    godMode: (on) => (on === undefined ? godMode.on : godMode.set(Boolean(on))),
    crawl: (on) => (on === undefined ? gear.physics.crawlRequested : gear.setCrawl(Boolean(on))),
    diagnostics: () => ({
      ...game.journal.state(),
      explosions: explosions.queue.state(),
      obstacles: obstacleTracker.state(),
      fragments: debrisPool.state(),
    }),
    sensitivity: (value) => settings.setSensitivity(value),
    volume: (value) => settings.setVolume(value),
  };
}
