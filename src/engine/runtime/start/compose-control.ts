import { AimPreview } from '../../combat/gun/aim-preview';
import { Crosshair } from '../../combat/gun/crosshair';
import { AimLock } from '../control/aim-lock';
import { GearControl } from '../control/gear-control';
import { GodMode } from '../control/god-mode';
import { LaserTrigger } from '../control/laser-trigger';
import { LoadoutControl } from '../control/loadout-control';
import { PlayerAim } from '../control/player-aim';
import { PlayerGun } from '../control/player-gun';
import { createResetInput } from '../control/reset-input';
import { ViewControl } from '../control/view-control';
import { CrawlCarrier } from '../layers/carry-state';
import type { FlatGame } from './flat-game';

/** What turns the player's hands into what the tank does. */
export function composeControl(game: FlatGame): void {
  const { host, view, layers, loadout, combat, shotOrbit } = game;
  game.lock = new AimLock(game);
  game.crawl = new CrawlCarrier(game.physics);
  game.gear = new GearControl(game);
  game.laser = new LaserTrigger(game);
  game.resetInput = createResetInput(game);
  const aiming = { host, view, layers, loadout, shotOrbit, replaying: () => game.replays.active };
  game.aim = new PlayerAim({
    ...aiming,
    player: game.player,
    settings: game.settings,
    run: game.run,
    slots: game.slots,
  });
  game.gun = new PlayerGun({
    ...aiming,
    battle: game.battle,
    aim: game.aim,
    projectiles: combat.projectiles,
    models: game.roundModels,
    plumes: game.plumes,
    emitter: game.effects.emitter,
    shotEffects: game.shotEffects,
    flashLight: game.stage.flashLight,
    protection: game.protection,
    tracks: combat.trackDamage,
    taskShot: () => game.yardTasks?.shot(),
  });
  game.aimPreview = new AimPreview({
    battle: game.battle,
    terrain: game.terrain,
    rounds: combat.projectiles,
    marks: game.aimMarks,
    view,
    layers,
    launch: () => game.gun.launch(),
    aimSpread: () => game.aim.spread(),
    laserIsCharging: () => game.laser.current.phase === 'charging',
  });
  game.crosshair = new Crosshair({
    page: host.page,
    camera: game.stage.camera,
    marks: game.aimMarks,
    layers,
    laser: () => game.laser.current,
    laserLaunch: () => game.gun.laserLaunch(),
  });
  game.viewControl = new ViewControl(game);
  game.loadoutControl = new LoadoutControl(game);
  game.godMode = new GodMode(game);
}
