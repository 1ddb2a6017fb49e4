import { PLAYER_COLOURS } from '../../../models/tanks/tank-models';
import { combatState } from '../../combat/damage/tank-combat';
import { AimMarks } from '../../combat/gun/aim-marks';
import { createSurfaceLaser } from '../../combat/laser/surface-laser';
import { createSurfaceCombat } from '../../combat/surface-combat';
import type { BattleContext } from '../../contracts/battle-context';
import { createPlayer } from '../state/player-record';
import type { FlatGame } from './flat-game';

/** The player's tank, everything that can be hit, and the combat between them. */
export function composeBattle(game: FlatGame): void {
  const { host, session, stage, terrain, physics, random, view, loadout } = game;
  const { scene } = stage;

  const battle = {
    scene,
    physics,
    ground: terrain,
    feed: game.feed,
    effects: game.effects,
    sound: game.sound,
    replay: game.replay,
    registry: game.registry,
    playerSpec: loadout.spec,
    score: game.score,
    run: game.run,
    random,
    journal: game.journal,
    touchMode: session.touchMode,
    // A won tutorial waits for its tower to fall, and must not be lost meanwhile.
    godMode: () => host.config.godMode === true || game.firstMinute?.director.won === true,
    hostile: game.hostile,
    protection: game.protection,
  } as Omit<BattleContext, 'player' | 'explode' | 'detach' | 'spawnSimpleShot'> as BattleContext;
  game.battle = battle;
  game.combat = createSurfaceCombat(battle, {
    terrain,
    page: host.page,
    input: game.input,
    view,
    loadout,
    models: game.roundModels,
    shotEffects: game.shotEffects,
    explosionEffect: game.explosionEffect,
    cloneTankPaint: (paint) => game.tankPaint.cloneFleetMaterial(paint),
    currentWorld: () => game.layers.current,
    destroyPlayerTank: (reason) => game.run.destroyPlayerTank(reason),
    isActionOn: () => !game.operations || game.operations.runner.phase === 'active',
  });

  const rig = game.makeTankRig(...PLAYER_COLOURS, loadout.model, loadout.skin);
  game.player = createPlayer({
    hull: loadout.spec.hp,
    rig,
    combat: combatState,
    damage: game.combat.playerDamage.damage,
  });
  battle.player = game.player;
  scene.add(rig.g);
  game.aimMarks = new AimMarks(scene);
  // Before the map, whose shaders count the lamps: one more, and all are compiled anew.
  game.surfaceLaser = createSurfaceLaser({
    battle,
    view,
    hitReport: game.combat.hitReport,
    laserLaunch: () => game.gun.laserLaunch(),
    quality: () => game.quality.level,
  });
}
