import { clamp } from '../../../math/scalars';
import type { InputState } from '../../contracts/control-state';
import type { GameState, KorvantGame } from '../../contracts/korvant-game';
import type { PlayerRecord } from '../../contracts/player-record';
import type { RunFlags } from '../../contracts/run-state';
import type { QualityControl } from '../frame/quality-control';
import type { QualitySetting } from '../frame/quality-setting';
import type { Settings } from '../state/settings-record';
import type { GearControl } from './gear-control';
import type { GodMode } from './god-mode';
import type { LaserTrigger } from './laser-trigger';
import type { LoadoutControl } from './loadout-control';
import type { PlayerAim } from './player-aim';
import type { ViewControl } from './view-control';

interface PublicGameParts {
  touchMode: boolean;
  run: RunFlags & { pause(): void; resume(): void };
  player: PlayerRecord;
  input: InputState;
  settings: Settings;
  quality: QualitySetting;

  aim: PlayerAim;
  gun: { fire(heavy: boolean): unknown };
  laser: LaserTrigger;
  gear: GearControl;
  view: ViewControl;
  loadoutControl: LoadoutControl;
  qualityControl: QualityControl;
  godMode: GodMode;
  tracks: { requested: boolean };

  replaying(): boolean;
  openReplay(): boolean;
  closeReplay(): void;
  recover(): boolean;
  state(): GameState;
  banter(): Record<string, unknown>;
  diagnostics(): Record<string, unknown>;
}

const share = (value: number): number => (Number.isFinite(value) ? clamp(value, -1, 1) : 0);

/** The page's only way to drive and read the game. */
export function createPublicGame(parts: PublicGameParts): KorvantGame {
  const { run, player, input, aim, gun, laser, gear, view, loadoutControl, tracks, replaying } = parts;
  return {
    banter: () => parts.banter(),
    pause: () => run.pause(),
    resume: () => run.resume(),
    state: () => parts.state(),
    touchMode: parts.touchMode,
    recover: () => parts.recover(),
    repair() {
      if (run.paused || !player.alive || replaying()) return false;
      tracks.requested = !tracks.requested;
      return tracks.requested;
    },
    replay: () => parts.openReplay(),
    closeReplay: () => parts.closeReplay(),
    key(code, down) {
      // A key that was held when a replay began must still be let go.
      if (!down || !replaying()) input.keys[code] = Boolean(down);
    },
    aim: (dx, dy) => aim.aim(dx, dy),
    fire: (heavy = false) => gun.fire(heavy),
    laser: (held) => laser.hold(Boolean(held)),
    cancelLaser: (reason) => laser.cancel(reason),
    move(throttle = 0, steer = 0) {
      input.stick.throttle = replaying() ? 0 : share(throttle);
      input.stick.steer = replaying() ? 0 : share(steer);
    },
    zoom: (on) => view.zoom(Boolean(on)),
    camera: () => view.cycleCamera(),
    trajectory: () => view.toggleTrajectory(),
    cycleAmmo: () => loadoutControl.cycleAmmo(),
    cycleSkin: () => loadoutControl.cycleSkin(),
    cycleRoundSkin: () => loadoutControl.cycleRoundSkin(),
    winch: () => gear.winch(),
    ammo: (id) => loadoutControl.selectAmmo(id),
    follow: () => view.toggleFollow(),
    power: (value) => (value === undefined ? player.power : aim.setPower(value)),
    quality: (value) => (value === undefined ? parts.quality.level : parts.qualityControl.choose(value)),
    godMode: (on) => (on === undefined ? parts.godMode.on : parts.godMode.set(Boolean(on))),
    crawl: (on) => (on === undefined ? gear.physics.crawlRequested : gear.setCrawl(Boolean(on))),
    diagnostics: () => parts.diagnostics(),
    sensitivity: (value) => parts.settings.setSensitivity(value),
    volume: (value) => parts.settings.setVolume(value),
  };
}
