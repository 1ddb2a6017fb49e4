import type {
  AmmoId,
  MapId,
  OperationId,
  PlayMode,
  QualityLevel,
  RoundSkinId,
  SkinId,
  TankClassId,
} from '../../catalogues/ids';
import type { RoundSpec } from '../../catalogues/round-spec';
import type { TankSpec } from '../../catalogues/tank-spec';
import type { Triple } from '../../math/vectors';
import type { LayerName } from './sub-world';
import type { TankHitResult, TankModule } from './tank-hit';

/** A tank's combat state as plain data. */
export interface CombatInspection {
  id: string;
  model: string;
  modules: Record<TankModule, number>;
  ammoCookoff: boolean;
  repair: number;
  repairs: number;
  lastHit?: TankHitResult;
  [detail: string]: unknown;
}

export interface CrawlState {
  requested: boolean;
  active: boolean;
  contact: boolean;
  slope: number;
  recovering: boolean;
  recoverySpeed: number;
  collisionResponse: boolean;
  mass: number;
  normalMass: number;
  massScale: number;
  /** Seconds left of the run and of the recharge, and the length of a run. */
  remaining: number;
  cooldown: number;
  duration: number;
  speedLimit: number;
}

export interface TrackState {
  left: number;
  right: number;
  progress: number;
  requested: boolean;
  damaged: boolean;
  repairs: number;
}

export interface ReplayState {
  available: boolean;
  active: boolean;
}

export interface LaserState {
  phase: string;
  /** 0 to 1. */
  chargeProgress: number;
  /** s */
  cooldown: number;
  held: boolean;
  [detail: string]: unknown;
}

export interface WorldLayerState {
  active: LayerName;
  surfaceVisible: boolean;
  lowerLoaded: boolean;
  cellLoaded: boolean;
  planetLoaded: boolean;
  globeLoaded: boolean;
  surfaceSteps: number;
  lowerSteps: number;
  cellSteps: number;
  planetSteps: number;
  globeSteps: number;
  error?: string;
}

/** What the ground does to the player's tank. */
export interface SoilState {
  name: string;
  /** Depth of water or mud, m. */
  depth: number;
  /** Seconds spent in deep water. */
  water: number;
  /** Mud on the tracks, 0 to 15. */
  mud: number;
  /** Seconds without getting away. */
  stalled: number;
  /** 0 to 1. */
  flood: number;
  [detail: string]: unknown;
}

export interface OperationReport {
  /** The operation that the end screen offers next. */
  next: OperationId;
}

/** Everything that the page, diagnostics and inspection read of a running game. */
export interface GameState {
  loadout: { model: TankClassId; skin: SkinId; roundSkin: RoundSkinId };
  specification: TankSpec;
  combat: CombatInspection;
  ammo: RoundSpec;
  hpMax: number;
  hp: number;
  worldSize: number;
  worldDepth: number;
  soil: SoilState;
  followEnabled: boolean;
  following: boolean;
  winchCooldown: number;
  started: boolean;
  paused: boolean;
  ended: boolean;
  mode: PlayMode;
  wave: number;
  score: number;
  enemies: number;
  seed: number;
  quality: QualityLevel;
  driving: { throttle: number; steer: number };
  reload: number;
  heavy: number;
  power: number;
  position: Triple;
  yaw: number;
  aim: number;
  elevation: number;
  stats: { shots: number; hits: number; kills: number; started: number };
  physics: { bodies: number; debris: number; contacts: number; tankVelocity: Triple; up: number };
  world: MapId;
  contentProfile: MapId;
  airlift?: Record<string, unknown>;
  worldLayer: WorldLayerState;
  laser: LaserState;
  godMode: boolean;
  autoRecovery: boolean;
  crawl: CrawlState;
  missions?: object;
  firstMinute?: object;
  shellOrbit?: Record<string, unknown>;
  operation?: OperationReport;
  tracks: TrackState;
  replay: ReplayState;
}

/** The page's only way to drive and read the game. No member throws; refused actions answer their "no". */
export interface KorvantGame {
  banter(): Record<string, unknown>;
  pause(): void;
  resume(): void;
  state(): GameState;
  readonly touchMode: boolean;
  recover(): boolean;
  repair(): boolean;
  replay(): boolean;
  closeReplay(): void;
  key(code: string, down: boolean): void;
  aim(dx: number, dy: number): void;
  /** What the active further world answers. */
  fire(heavy?: boolean): unknown;
  laser(held: boolean): boolean;
  cancelLaser(reason?: string): true;
  move(throttle?: number, steer?: number): void;
  zoom(on: boolean): void;
  camera(): void;
  trajectory(): void;
  cycleAmmo(): AmmoId;
  cycleSkin(): SkinId;
  cycleRoundSkin(): RoundSkinId;
  winch(): boolean;
  /** Undefined for a round that can't be chosen. */
  ammo(id: AmmoId): AmmoId | undefined;
  follow(): boolean;
  power(value?: number): number;
  quality(value?: unknown): QualityLevel;
  godMode(on?: boolean): boolean;
  crawl(on?: boolean): boolean;
  diagnostics(): Record<string, unknown>;
  sensitivity(value: number): void;
  volume(value: number): void;
}
