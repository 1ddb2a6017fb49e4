import { roundSpec } from '../../../catalogues/round-spec';
import { type Triple, toTriple } from '../../../math/vectors';
import { combatSnapshot } from '../../combat/damage/tank-combat';
import type { CrawlState, GameState } from '../../contracts/korvant-game';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { FlatGame } from '../start/flat-game';

/** Answers with plain data what page, diagnostics and inspection want to know of the game. */
export function readGameState(game: FlatGame): GameState {
  const { session, player, loadout, input, view, run, score, layers, gear, godMode, combat, slots } = game;
  const world = layers.current;
  const physics = game.crawl.into(gear.physics);
  return {
    loadout: { model: loadout.model, skin: loadout.skin, roundSkin: loadout.roundSkin },
    specification: { ...loadout.spec },
    combat: combatSnapshot(player),
    ammo: roundSpec(loadout.ammo, loadout.model, player.power, loadout.skin),
    hpMax: player.hpMax,
    hp: player.hp,
    ...worldExtent(game),
    soil: { ...(world?.soil ?? game.soil) },
    followEnabled: view.followEnabled,
    following: view.following,
    winchCooldown: gear.winchCooldown,
    started: run.started,
    paused: run.paused,
    ended: run.ended,
    mode: session.mode,
    wave: (slots.waves ?? game.waves).wave,
    score: Math.round(score.score),
    enemies: world?.counts().enemies ?? countAlive(game.registry.enemyTanks),
    seed: session.seed,
    quality: game.quality.level,
    driving: { ...input.stick },
    reload: player.reload,
    heavy: player.heavy,
    power: player.power,
    position: toTriple(player.pos),
    yaw: player.yaw,
    aim: player.ty,
    elevation: player.elev,
    stats: { ...score.stats },
    physics: physicsReport(physics, world?.counts().debris ?? combat.debrisPool.items.length),
    world: session.selectedWorld.id,
    contentProfile: session.contentProfile.id,
    airlift: slots.carrier?.state?.() ?? undefined,
    worldLayer: layers.state(),
    laser: game.laser.current.state(),
    godMode: godMode.on,
    autoRecovery: !godMode.on,
    crawl: crawlReport(physics),
    missions: game.missions.worlds?.state(),
    firstMinute: game.firstMinute?.director.state(),
    shellOrbit: (world?.shotCamera ?? game.shotOrbit).state(),
    operation: game.operations?.runner.state(),
    tracks: combat.trackDamage.state(),
    replay: game.replays.state(),
  };
}

function countAlive(actors: readonly { readonly alive: boolean }[] = []): number {
  return actors.filter((actor) => actor.alive).length;
}

function worldExtent({ terrain, layers }: FlatGame): Pick<GameState, 'worldSize' | 'worldDepth'> {
  const { spherical, heightfield } = layers;
  if (spherical) return { worldSize: 2 * spherical.radius, worldDepth: 2 * spherical.radius };
  if (heightfield) return { worldSize: heightfield.grid.width, worldDepth: heightfield.grid.depth };
  return { worldSize: 2 * terrain.half, worldDepth: 2 * terrain.halfZ };
}

function physicsReport(physics: TankPhysics, debris: number): GameState['physics'] {
  const { world, tank } = physics;
  const tankVelocity: Triple = tank ? toTriple(tank.velocity) : [0, 0, 0];
  return {
    bodies: world.bodies.length,
    debris,
    contacts: world.contacts.length,
    tankVelocity,
    up: uprightness(physics),
  };
}

/** 1 for a tank on its tracks, −1 for one on its roof. */
function uprightness(physics: TankPhysics): number {
  const { tank } = physics;
  if (!tank) return 1;
  const { x, y, z, w } = tank.quaternion;
  // The hull's up axis in the world.
  const up = { x: 2 * (x * y - w * z), y: 1 - 2 * (x * x + z * z), z: 2 * (y * z + w * x) };
  const { x: ux, y: uy, z: uz } = physics.upAt?.(tank.position) ?? { x: 0, y: 1, z: 0 };
  return up.x * ux + up.y * uy + up.z * uz;
}

function crawlReport(physics: TankPhysics): CrawlState {
  const { tank, normalTankMass } = physics;
  const mass = tank?.mass ?? normalTankMass;
  return {
    requested: physics.crawlRequested,
    active: physics.lowGear,
    contact: physics.crawlContact,
    slope: physics.crawlSlope ?? 0,
    recovering: physics.recoveryActive,
    recoverySpeed: physics.recoverySpeed ?? 0,
    collisionResponse: tank?.collisionResponse ?? true,
    mass,
    normalMass: normalTankMass,
    massScale: mass / normalTankMass,
    ...physics.recoveryCharge.state(),
    speedLimit: physics.recoveryLimit,
  };
}
