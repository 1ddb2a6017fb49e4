import type { Vector3 } from 'three';
import { CombatEffects } from '../../combat/blasts/combat-effects';
import { createExplosionEffect } from '../../combat/blasts/explosion-effect';
import { combatState } from '../../combat/damage/tank-combat';
import { AimMarks } from '../../combat/rounds/aim-marks';
import { createSurfaceCombat } from '../../combat/surface-combat';
import type { BattleContext } from '../../contracts/battle-context';
import { GroundMarks } from '../../flat-world/ground/drawing/ground-marks';
import { SoundSynth } from '../effects/sound-synth';
import { SurfaceEffects } from '../effects/surface-effects';
import { BattleFeed } from '../state/battle-feed';
import { createPlayer } from '../state/player-record';
import { Settings } from '../state/settings-record';
import { StructureContexts } from '../state/structure-contexts';
import { SurfaceRegistry } from '../state/surface-registry';
import type { FlatGame } from './flat-game';

/** What tells the player of the battle: sound, pictures, score and feed. */
export function composeFeedback(game: FlatGame): void {
  const { host, stage, terrain, random, view } = game;
  const { scene } = stage;
  game.sound = new SoundSynth(host.createAudio, () => random.next());
  game.settings = new Settings(host, (share) => game.sound.setVolume(share));
  const height = (x: number, z: number): number => terrain.heightWithDeck(x, z);
  const marks = new GroundMarks(scene, height);
  terrain.followers.marks = marks;
  game.effects = new SurfaceEffects({
    scene,
    random,
    view,
    marks,
    height,
    press: (x, z) => game.meadow.press(x, z),
  });
  game.shotEffects = new CombatEffects(scene);
  game.explosionEffect = createExplosionEffect({
    effects: game.effects,
    random,
    terrain,
    flashLight: stage.flashLight,
  });
  game.registry = new SurfaceRegistry(terrain.half, terrain.halfZ);
  terrain.followers.entities = game.registry.entities;
  game.feed = new BattleFeed(host, game.score);
}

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
    godMode: () => host.config.godMode === true,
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

  const rig = game.makeTankRig(0x4e6b3f, 0x577346, 0x2c3a26, loadout.model, loadout.skin);
  game.player = createPlayer({
    hull: loadout.spec.hp,
    rig,
    combat: combatState,
    damage: game.combat.playerDamage.damage,
  });
  battle.player = game.player;
  scene.add(rig.g);
  game.aimMarks = new AimMarks(scene);
}

/** How everything that will stand, drive and fly on the map reaches it. */
export function composeContexts(game: FlatGame): void {
  const { host, session, battle, terrain, kit, combat } = game;
  game.contexts = new StructureContexts({
    battle,
    terrain,
    forms: host.forms,
    meshKit: kit.meshKit,
    profile: session.contentProfile,
    lineOfSight: (from, to) => game.lineOfSight(from, to),
    fireDamage: combat.fireDamage,
    trafficMayShoot: () => session.mode === 'contracts' || game.waves.wave >= 2,
    trainNear: (point, distance) =>
      game.arcade.train?.cars.some((car) => car.alive && car.pos.distanceTo(point as Vector3) < distance) === true,
  });
}
