import { PLAYER_COLOURS } from '../../../models/tanks/tank-models';
import { AimPreview } from '../../combat/gun/aim-preview';
import { Crosshair } from '../../combat/gun/crosshair';
import { AimLock } from '../control/aim-lock';
import type { ControlParts } from '../control/control-parts';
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
  const { host, view, layers, player, loadout, combat } = game;
  const controls: ControlParts = {
    host,
    input: game.input,
    view,
    settings: game.settings,
    player,
    loadout,
    run: game.run,
    feed: game.feed,
    sound: game.sound,
    layers,
    slots: game.slots,
    physics: game.physics,
    surfaceLaser: game.surfaceLaser,
    shotOrbit: game.shotOrbit,
    replaying: () => game.replays.active,
  };
  game.controls = controls;
  game.lock = new AimLock(controls);
  game.crawl = new CrawlCarrier(game.physics);
  game.gear = new GearControl({ ...controls, crawl: game.crawl });
  game.laser = new LaserTrigger(controls);
  game.resetInput = createResetInput({ ...controls, cancelLaser: (reason) => game.laser.cancel(reason) });
  game.aim = new PlayerAim(controls);
  game.gun = new PlayerGun({
    ...controls,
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
  game.viewControl = new ViewControl(controls);
  game.loadoutControl = new LoadoutControl({
    ...controls,
    makeRig: (skin) => game.makeTankRig(...PLAYER_COLOURS, loadout.model, skin),
  });
  game.godMode = new GodMode({ host, player, tracks: combat.trackDamage });
}
