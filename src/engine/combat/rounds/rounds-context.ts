import type { Vector3 } from 'three';
import type { RoundModels } from '../../../models/rounds/round-model';
import type { BattleContext } from '../../contracts/battle-context';
import type { ViewState } from '../../contracts/control-state';
import type { ShotEffects } from '../../contracts/effects';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { ContactHit, GameEntity } from '../../contracts/game-entity';
import type { ChainImpacts } from '../blasts/chain-impacts';
import type { HitReport } from '../damage/hit-report';
import type { PlayerDamage } from '../damage/player-damage';
import type { TestedShot } from './shot-contact';
import type { ShotEvent, ShotRecord } from './shot-record';
import type { StrikeWorld } from './strike-world';

/** What rounds over the flat map need. */
export interface RoundsContext {
  battle: Pick<
    BattleContext,
    | 'scene'
    | 'physics'
    | 'ground'
    | 'feed'
    | 'effects'
    | 'sound'
    | 'replay'
    | 'registry'
    | 'player'
    | 'score'
    | 'touchMode'
    | 'explode'
  >;
  terrain: Pick<FlatTerrain, 'half' | 'halfZ'>;
  view: ViewState;
  loadout: { readonly model: string; readonly skin: string; readonly roundSkin: string };
  models: RoundModels;
  shotEffects: ShotEffects;
  hitReport: HitReport;
  playerDamage: PlayerDamage;
  chains: ChainImpacts;
}

/** What one round may ask of those that fly with it. */
export interface FlyingRounds {
  readonly ctx: RoundsContext;
  readonly strikes: StrikeWorld;
  surfaceShotContact(
    a: Vector3,
    b: Vector3,
    shot: TestedShot,
    entities?: readonly GameEntity[],
  ): ContactHit | undefined;
  /** Takes the round out of the air, the scene and the physics. */
  remove(shot: ShotRecord): void;
  openCluster(shot: ShotRecord, point: Vector3, reason: 'contact' | 'air'): void;
  logShotEvent(event: ShotEvent): void;
  logPearBurst(point: Vector3, shot: ShotRecord): void;
}
