import type { MapId, PlayMode } from '../../../catalogues/ids';
import { roundSpec } from '../../../catalogues/round-spec';
import { type Triple, toTriple } from '../../../math/vectors';
import { combatSnapshot } from '../../combat/damage/tank-combat';
import type { BattleRegistry } from '../../contracts/battle-context';
import type { InputState, ViewState } from '../../contracts/control-state';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type {
  CrawlState,
  GameState,
  OperationReport,
  ReplayState,
  SoilState,
  TrackState,
} from '../../contracts/korvant-game';
import type { PlayerRecord } from '../../contracts/player-record';
import type { RunFlags, RunScore } from '../../contracts/run-state';
import type { Slots } from '../../contracts/slots';
import type { ShotView } from '../../contracts/sub-world';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { GearControl } from '../control/gear-control';
import type { GodMode } from '../control/god-mode';
import type { LaserTrigger } from '../control/laser-trigger';
import type { QualitySetting } from '../frame/quality-setting';
import type { CrawlCarrier } from '../layers/carry-state';
import type { WorldLayers } from '../layers/world-layers';
import type { Loadout } from './loadout';

/** Whatever tells of itself in plain data. */
interface Reporting<Report = object> {
  state(): Report;
}

export interface GameStateParts {
  mode: PlayMode;
  /** The map as selected, and the flat map whose content it has. */
  selectedWorld: { readonly id: MapId };
  contentProfile: { readonly id: MapId };
  seed(): number;
  player: PlayerRecord;
  loadout: Loadout;
  input: InputState;
  view: ViewState;
  run: RunFlags;
  score: RunScore;
  registry: BattleRegistry;
  terrain: Pick<FlatTerrain, 'half' | 'halfZ'>;
  soil: SoilState;
  quality: QualitySetting;
  debris: { readonly items: { readonly length: number } };
  layers: WorldLayers;
  gear: GearControl;
  crawl: CrawlCarrier;
  laser: LaserTrigger;
  godMode: GodMode;
  tracks: Reporting<TrackState>;
  replay: Reporting<ReplayState>;
  shotOrbit: ShotView;
  wave(): number;
  slots: Slots;
  /** Each absent where the mode has none. */
  missions?: Reporting;
  firstMinute?: Reporting;
  operation?: Reporting<OperationReport>;
}

/** Answers with plain data what page, diagnostics and inspection want to know of the game. */
export function readGameState(parts: GameStateParts): GameState {
  const { player, loadout, input, view, run, layers, gear } = parts;
  const world = layers.current;
  const physics = parts.crawl.into(gear.physics);
  return {
    loadout: { model: loadout.model, skin: loadout.skin, roundSkin: loadout.roundSkin },
    specification: { ...loadout.spec },
    combat: combatSnapshot(player),
    ammo: roundSpec(loadout.ammo, loadout.model, player.power, loadout.skin),
    hpMax: player.hpMax,
    hp: player.hp,
    ...worldExtent(parts),
    soil: { ...(world?.soil ?? parts.soil) },
    followEnabled: view.followEnabled,
    following: view.following,
    winchCooldown: gear.winchCooldown,
    started: run.started,
    paused: run.paused,
    ended: run.ended,
    mode: parts.mode,
    wave: parts.wave(),
    score: Math.round(parts.score.score),
    enemies: world?.counts().enemies ?? countAlive(parts.registry.enemyTanks),
    seed: parts.seed(),
    quality: parts.quality.level,
    driving: { ...input.stick },
    reload: player.reload,
    heavy: player.heavy,
    power: player.power,
    position: toTriple(player.pos),
    yaw: player.yaw,
    aim: player.ty,
    elevation: player.elev,
    stats: { ...parts.score.stats },
    physics: physicsReport(physics, world?.counts().debris ?? parts.debris.items.length),
    world: parts.selectedWorld.id,
    contentProfile: parts.contentProfile.id,
    airlift: parts.slots.carrier?.state?.() ?? undefined,
    worldLayer: layers.state(),
    laser: parts.laser.current.state(),
    godMode: parts.godMode.on,
    autoRecovery: !parts.godMode.on,
    crawl: crawlReport(physics),
    missions: parts.missions?.state(),
    firstMinute: parts.firstMinute?.state(),
    shellOrbit: (world?.shotCamera ?? parts.shotOrbit).state(),
    operation: parts.operation?.state(),
    tracks: parts.tracks.state(),
    replay: parts.replay.state(),
  };
}

function countAlive(actors: readonly { readonly alive: boolean }[] = []): number {
  return actors.filter((actor) => actor.alive).length;
}

function worldExtent({ terrain, layers }: GameStateParts): Pick<GameState, 'worldSize' | 'worldDepth'> {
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
