import { PLAYER_COLOURS } from '../../../models/tanks/tank-models';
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
  const { host, input, view, run, layers, player, loadout, feed, physics, combat, shotOrbit } = game;
  const replaying = (): boolean => game.replays.active;
  game.lock = new AimLock({ canvas: host.canvas, input, run, layers, replaying });
  game.crawl = new CrawlCarrier(physics);
  game.gear = new GearControl({ host, player, run, feed, layers, physics, crawl: game.crawl, replaying });
  game.laser = new LaserTrigger({
    input,
    view,
    player,
    run,
    layers,
    surfaceLaser: game.surfaceLaser,
    replaying,
  });
  game.resetInput = createResetInput({
    host,
    input,
    view,
    layers,
    physics,
    cancelLaser: (reason) => game.laser.cancel(reason),
  });
  game.aim = new PlayerAim({
    host,
    player,
    loadout,
    settings: game.settings,
    view,
    run,
    layers,
    shotOrbit,
    slots: game.slots,
    replaying,
  });
  game.gun = new PlayerGun({
    host,
    battle: game.battle,
    aim: game.aim,
    loadout,
    layers,
    view,
    projectiles: combat.projectiles,
    models: game.roundModels,
    plumes: game.plumes,
    emitter: game.effects.emitter,
    shotEffects: game.shotEffects,
    shotOrbit,
    flashLight: game.stage.flashLight,
    protection: game.protection,
    tracks: combat.trackDamage,
    taskShot: () => game.yardTasks?.shot(),
    replaying,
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
  game.viewControl = new ViewControl({ host, input, view, layers, shotOrbit, replaying });
  game.loadoutControl = new LoadoutControl({
    host,
    loadout,
    player,
    view,
    run,
    feed,
    makeRig: (skin) => game.makeTankRig(...PLAYER_COLOURS, loadout.model, skin),
    replaying,
  });
  game.godMode = new GodMode({ host, player, tracks: combat.trackDamage });
}
