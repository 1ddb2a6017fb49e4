import { ammoCycle } from '../../../catalogues/ammunition';
import type { AmmoId, RoundSkinId, SkinId, TankClassId } from '../../../catalogues/ids';
import { RoundSkinTable } from '../../../catalogues/round-skins';
import { SkinTable } from '../../../catalogues/skins';
import { TankClassTable } from '../../../catalogues/tank-classes';
import { type TankSpec, tankSpec } from '../../../catalogues/tank-spec';
import type { KorvantConfig } from '../../../store/start-selection';

/** What the player drives and fires. */
export interface Loadout {
  readonly model: TankClassId;
  skin: SkinId;
  roundSkin: RoundSkinId;
  ammo: AmmoId;
  /** The same record for the page's life: a new skin changes it in place. */
  readonly spec: TankSpec;
}

function known<Id extends string>(table: Readonly<Record<Id, unknown>>, id: Id | undefined, fallback: Id): Id {
  return id !== undefined && Object.hasOwn(table, id) ? id : fallback;
}

export function createLoadout(config: Partial<KorvantConfig>): Loadout {
  const model = known(TankClassTable, config.model, 'worker');
  const skin = known(SkinTable, config.skin, 'army');
  return {
    model,
    skin,
    roundSkin: known(RoundSkinTable, config.roundSkin, 'factory'),
    ammo: config.ammo && ammoCycle.includes(config.ammo) ? config.ammo : 'ap',
    spec: tankSpec(model, skin),
  };
}
