import type { RoundModels } from '../../../models/rounds/round-model';
import type { BattleContext } from '../../contracts/battle-context';
import type { ViewState } from '../../contracts/control-state';
import type { ShotEffects } from '../../contracts/effects';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { ChainImpacts } from '../blasts/chain-impacts';
import type { HitReport } from '../damage/hit-report';
import type { PlayerDamage } from '../damage/player-damage';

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
