import type { Mesh, Vector3 } from 'three';
import type { EnemyTierIndex } from '../../../catalogues/enemy-tiers';
import type { ValueNoise } from '../../../math/noise';
import type { GameplayRandom } from '../../../math/random-streams';
import type { DrawingKit } from '../../../models/kit/mesh-kit';
import type { RoundModels } from '../../../models/rounds/round-model';
import type { TankModels } from '../../../models/tanks/tank-models';
import type { TankPaint } from '../../../models/tanks/tank-paint';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { RuntimeJournal } from '../../../store/runtime-journal';
import type { Bomber } from '../../combat/enemies/bomber';
import type { BurntWrecks } from '../../combat/enemies/burnt-wrecks';
import type { EnemyBanter } from '../../combat/enemies/enemy-banter';
import type { EnemyTank } from '../../combat/enemies/enemy-tank';
import type { AimMarks } from '../../combat/gun/aim-marks';
import type { AimPreview } from '../../combat/gun/aim-preview';
import type { Crosshair } from '../../combat/gun/crosshair';
import type { NuclearLaser } from '../../combat/laser/nuclear-laser';
import type { SurfaceCombat } from '../../combat/surface-combat';
import type { GroundExposure } from '../../combat/tank/ground-exposure';
import type { SpawnProtection } from '../../combat/tank/spawn-protection';
import type { TankDriver } from '../../combat/tank/tank-driver';
import type { TerrainPhysics } from '../../combat/tank/terrain-physics';
import type { BattleContext } from '../../contracts/battle-context';
import type { InputState, ViewState } from '../../contracts/control-state';
import type { ExplosionEffect } from '../../contracts/effects';
import type { EngineHost } from '../../contracts/engine-host';
import type { GroundFrame } from '../../contracts/ground-frame';
import type { KorvantGame, SoilState } from '../../contracts/korvant-game';
import type { OriginalWorldSnapshot } from '../../contracts/original-world';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Slots } from '../../contracts/slots';
import type { CombatEffects } from '../../effects/combat-effects';
import type { Plumes } from '../../effects/plumes';
import type { SurfaceEffects } from '../../effects/surface-effects';
import type { GroundLook } from '../../flat-world/ground/drawing/ground-grain';
import type { LandscapeMicrodetails } from '../../flat-world/ground/drawing/landscape-microdetails';
import type { Meadow } from '../../flat-world/ground/drawing/meadow';
import type { TerrainTiles } from '../../flat-world/ground/drawing/terrain-tiles';
import type { FlatLand } from '../../flat-world/ground/flat-land';
import type { WaterSurface } from '../../flat-world/ground/water/water-surface';
import type { BuildingView } from '../../flat-world/scenery/building-view';
import type { FarShadows } from '../../flat-world/scenery/far-shadows';
import type { Foliage } from '../../flat-world/scenery/foliage';
import type { ForestBatcher } from '../../flat-world/scenery/forest-batcher';
import type { LandFlora } from '../../flat-world/scenery/land-flora/land-flora';
import type { SightGap } from '../../flat-world/scenery/sight-gap';
import type { ContractBoard } from '../../flat-world/sites/contract-board';
import type { OpenGround } from '../../flat-world/sites/open-ground';
import type { WorldBoundary } from '../../flat-world/sites/world-boundary';
import type { WorldPlaces } from '../../flat-world/sites/world-places';
import type { ShellCamera } from '../../rendering/cameras/shell-camera';
import type { ShotOrbit } from '../../rendering/cameras/shot-orbit';
import type { ReplayRecorder } from '../../rendering/replay/replay-recorder';
import type { SceneDrawer } from '../../rendering/scene-drawer';
import type { StepStages } from '../../stepping/step-stages';
import type { Airship } from '../../structures/aircraft/airship';
import type { ChickenCoop } from '../../structures/flock/chicken-coop';
import type { UnderworldGate } from '../../structures/set-pieces/gate/underworld-gate';
import type { BlobShadows } from '../../structures/set-pieces/kit/blob-shadows';
import type { ArcadeWorld } from '../../structures/set-pieces/set-piece-director';
import type { PhysicsYard } from '../../structures/set-pieces/yard/physics-yard';
import type { YardTasks } from '../../structures/set-pieces/yard/yard-tasks';
import type { AimLock } from '../control/aim-lock';
import type { GearControl } from '../control/gear-control';
import type { GodMode } from '../control/god-mode';
import type { LaserTrigger } from '../control/laser-trigger';
import type { LoadoutControl } from '../control/loadout-control';
import type { PlayerAim } from '../control/player-aim';
import type { PlayerGun } from '../control/player-gun';
import type { ViewControl } from '../control/view-control';
import type { SurfaceCulling } from '../frame/drawing/surface-culling';
import type { SurfaceStage } from '../frame/drawing/surface-stage';
import type { FrameLoop } from '../frame/frame-loop';
import type { FrameState } from '../frame/frame-state';
import type { QualityControl } from '../frame/quality-control';
import type { QualitySetting } from '../frame/quality-setting';
import type { SlowDeviceMonitor } from '../frame/slow-device-monitor';
import type { GameHud } from '../hud/game-hud';
import type { SurfaceApocalypseHost } from '../layers/apocalypse-host';
import type { CrawlCarrier } from '../layers/carry-state';
import type { HelicopterReturn } from '../layers/helicopter-return';
import type { WorldLayers } from '../layers/world-layers';
import type { WorldTravel } from '../layers/world-travel';
import type { FirstMinute } from '../missions/first-minute';
import type { LaunchPort, PocketPort } from '../missions/launch-port';
import type { MissionWatch } from '../missions/mission-watch';
import type { Operations } from '../missions/operations';
import type { ContractPanel } from '../missions/panels/contract-panel';
import type { YardTaskPanel } from '../missions/panels/yard-task-panel';
import type { Replays } from '../replay/replays';
import type { CampaignWaves } from '../run/campaign-waves';
import type { RunLifecycle } from '../run/run-lifecycle';
import type { TankPlacement } from '../run/tank-placement';
import type { TankRecovery } from '../run/tank-recovery';
import type { SoundSynth } from '../sound/sound-synth';
import type { BattleFeed } from '../state/battle-feed';
import type { Loadout } from '../state/loadout';
import type { Scoreboard } from '../state/scoreboard';
import type { Settings } from '../state/settings-record';
import type { StructureContexts } from '../state/structure-contexts';
import type { SurfaceRegistry } from '../state/surface-registry';
import type { WorldRecording } from '../state/world-recording';
import type { Session } from './session';

/**
 * Everything that the flat game is made of, one instance each for the page's life, in the order in which it comes to
 * exist. What a map or a mode may lack is optional.
 */
export interface FlatGame {
  host: EngineHost;
  session: Session;
  slots: Slots;
  recording: WorldRecording;
  protection: SpawnProtection;
  hostile(): boolean;
  firstMinute?: FirstMinute;
  score: Scoreboard;
  shotOrbit: ShotOrbit;
  replay: ReplayRecorder;
  loadout: Loadout;
  input: InputState;
  view: ViewState;
  quality: QualitySetting;
  frame: FrameState;
  exposure: GroundExposure;
  /** Under the player's tank, written anew on every step. */
  soil: SoilState;
  slowDevice: SlowDeviceMonitor;
  random: GameplayRandom;
  journal: RuntimeJournal;
  noise: ValueNoise;

  layers: WorldLayers;
  stage: SurfaceStage;
  kit: DrawingKit;
  tankPaint: TankPaint;
  tankModels: TankModels;
  roundModels: RoundModels;
  makeTankRig(hull: number, turret: number, dark: number, model?: string, skin?: string): TankRig;

  places: WorldPlaces;
  terrain: FlatLand;
  physics: TerrainPhysics;
  water: WaterSurface;
  waterPlane: Mesh;
  /** Soft shadows under the tank and whatever is loose in the yard. */
  shadows: BlobShadows;

  sound: SoundSynth;
  settings: Settings;
  effects: SurfaceEffects;
  groundFrame: GroundFrame;
  plumes: Plumes;
  shotEffects: CombatEffects;
  explosionEffect: ExplosionEffect;
  registry: SurfaceRegistry;
  feed: BattleFeed;

  run: RunLifecycle;
  battle: BattleContext;
  combat: SurfaceCombat;
  player: PlayerRecord;
  aimMarks: AimMarks;

  banter: EnemyBanter;
  /** Nothing hides the one point from the other. */
  lineOfSight(from: Vector3, to: Vector3): boolean;
  spawnEnemy(x: number, z: number, tier: EnemyTierIndex, skin?: string): EnemyTank;
  burntWrecks: BurntWrecks;
  callBomber(): Bomber;
  dropSupplyCrate(): void;

  contexts: StructureContexts;
  coop: ChickenCoop;
  boundary: WorldBoundary;
  airship: Airship;
  gate?: UnderworldGate;
  /** Firm ground before the gate. */
  descentApproach?: Vector3;
  trees: ForestBatcher;
  sightGap: SightGap;
  props: ForestBatcher;
  buildings: BuildingView;
  groundLook: GroundLook;
  tiles: TerrainTiles;
  farShadows: FarShadows;
  foliage: Foliage;
  microdetails: LandscapeMicrodetails;
  yard?: PhysicsYard;
  yardTasks?: YardTasks;
  yardTaskPanel?: YardTaskPanel;
  pocketPort?: PocketPort;
  frontierPort?: LaunchPort;

  driver: TankDriver;
  placement: TankPlacement;
  recovery: TankRecovery;
  arcade: ArcadeWorld;

  lock: AimLock;
  crawl: CrawlCarrier;
  gear: GearControl;
  laser: LaserTrigger;
  surfaceLaser: NuclearLaser;
  resetInput(): void;
  aim: PlayerAim;
  gun: PlayerGun;
  aimPreview: AimPreview;
  crosshair: Crosshair;
  viewControl: ViewControl;
  loadoutControl: LoadoutControl;
  godMode: GodMode;

  waves: CampaignWaves;
  operations?: Operations;
  missions: MissionWatch;
  contracts: ContractBoard;
  contractPanel: ContractPanel;
  replays: Replays;
  /** The flat map as plain data, when a globe is made from it. */
  originalWorld?: OriginalWorldSnapshot;

  hud: GameHud;
  travel: WorldTravel;
  helicopter: HelicopterReturn;
  apocalypse: SurfaceApocalypseHost;
  surfaceStep: StepStages;

  openGround: OpenGround;
  meadow: Meadow;
  flora: LandFlora;
  drawer: SceneDrawer;
  culling: SurfaceCulling;
  qualityControl: QualityControl;
  shellCamera: ShellCamera;
  frameLoop: FrameLoop;
  publicGame: KorvantGame;
  /** The whole start has run. */
  ready: boolean;
}

/** The record that the start fills part by part. Parts may name each other in functions before they exist. */
export function emptyGame(host: EngineHost): FlatGame {
  const parts: Partial<FlatGame> = {
    host,
    pocketPort: undefined,
    frontierPort: undefined,
    gate: undefined,
    descentApproach: undefined,
    originalWorld: undefined,
    yard: undefined,
    yardTasks: undefined,
    yardTaskPanel: undefined,
    slots: {},
    ready: false,
  };
  return Object.setPrototypeOf(parts, notBuiltYet);
}

/** Whoever asks for a part too early learns which one is missing. As a prototype, it slows no other look-up down. */
const notBuiltYet = new Proxy(
  {},
  {
    get(_, name) {
      throw new Error(`${String(name)} is not built yet`);
    },
  },
);
