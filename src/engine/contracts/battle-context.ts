import type { Object3D, Scene, Vector3 } from 'three';
import type { PatternEntry } from '../../catalogues/skins';
import type { TankSpec } from '../../catalogues/tank-spec';
import type { GameRandom } from '../../math/random-streams';
import type { Point3 } from '../../math/vectors';
import type { TankRig } from '../../models/tanks/tank-rig';
import type { RuntimeJournal } from '../../store/runtime-journal';
import type { Detach } from './debris';
import type { WorldEffects } from './effects';
import type { GameEntity, Updatable } from './game-entity';
import type { GroundQueries } from './ground-queries';
import type { BodyKit } from './physics-host';
import type { PlayerRecord } from './player-record';
import type { ReplayMarks } from './replay-marks';
import type { Feed, RunFlags, RunScore } from './run-state';
import type { Sounds } from './sounds';
import type { Explode } from './structure-context';
import type { TankCombat } from './tank-hit';

/** A fire or a column of smoke that stands for a while. */
export interface Hazard {
  p: Vector3;
  /** Seconds left. */
  t: number;
  /** Puff size. */
  s: number;
  /** It burns what stands in it. */
  hazard: boolean;
  roundFire?: boolean;
  duration?: number;
  damageScale?: number;
  /** Seconds since its last puff. */
  sincePuff?: number;
}

/** An enemy tank as waves, guards, sight and reports see it. */
export interface EnemyTankEntity extends GameEntity {
  readonly kind: 'enemy';
  readonly t: TankRig;
  combat?: TankCombat;
  hp: number;
  /** Suppression, at most 3. */
  supp: number;
  /** Seconds until it may fire at what it has seen. */
  acq: number;
  /** Its tier as the animal pattern that it wears has changed it. */
  readonly arc: { readonly pattern: PatternEntry };
  guard?: { id: string; position: Point3 };
  contractName?: string;
  destroy(): void;
}

/** What can be hit and what is stepped on the flat map. Constructors add; only the flat step prunes. */
export interface BattleRegistry {
  readonly entities: GameEntity[];
  readonly updatables: Updatable[];
  readonly enemyTanks: EnemyTankEntity[];
  readonly hazards: Hazard[];
  readonly wrecks: Object3D[];
  /** Entities whose reach touches a disc, in the order of the list. */
  near(point: Point3, radius: number, out: GameEntity[]): GameEntity[];
}

export type ShotOwner = 'p' | 'e' | 'b';

/** A shell without a round of the catalogue: enemies, bombs, guns of set pieces. Absent at the budget's limit. */
export type SpawnSimpleShot = (
  origin: Point3,
  velocity: Point3,
  owner: ShotOwner,
  damage: number,
  radius: number,
  size: number,
  /** Not to be met by this shell. */
  ignore?: GameEntity,
) => { burns?: boolean } | undefined;

/** What fights on the flat map share. */
export interface BattleContext {
  scene: Scene | Object3D;
  physics: BodyKit;
  ground: GroundQueries;
  feed: Feed;
  effects: WorldEffects;
  sound: Sounds;
  replay: ReplayMarks;
  registry: BattleRegistry;
  player: PlayerRecord;
  playerSpec: TankSpec;
  score: RunScore;
  run: RunFlags;
  random: GameRandom;
  journal: RuntimeJournal;
  touchMode: boolean;
  godMode(): boolean;
  hostile(): boolean;
  /** Seconds in which nobody attacks a tank that was just put down. */
  protection: { readonly remaining: number };
  explode: Explode;
  detach: Detach;
  spawnSimpleShot: SpawnSimpleShot;
}
