import { ammoCycle } from '../../../catalogues/ammunition';
import type { AmmoId, RoundSkinId, SkinId } from '../../../catalogues/ids';
import { RoundSkinTable } from '../../../catalogues/round-skins';
import { roundSpec } from '../../../catalogues/round-spec';
import { SkinTable } from '../../../catalogues/skins';
import { tankSpec } from '../../../catalogues/tank-spec';
import { PLAYER_COLOURS } from '../../../models/tanks/tank-models';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { FlatGame } from '../start/flat-game';
import type { Loadout } from '../state/loadout';

/** Changes rounds and paint during play, and remembers the choice. */
export class LoadoutControl {
  constructor(
    private readonly game: Pick<
      FlatGame,
      'feed' | 'host' | 'loadout' | 'makeTankRig' | 'player' | 'replays' | 'run' | 'view'
    >,
  ) {}

  /** Undefined for a round that the player can't choose. */
  selectAmmo(id: AmmoId): AmmoId | undefined {
    const { loadout, view, replays } = this.game;
    if (replays.active) return loadout.ammo;
    if (!ammoCycle.includes(id)) return undefined;
    loadout.ammo = id;
    view.aimDirty = true;
    this.remember('ammo', id);
    return id;
  }

  cycleAmmo(): AmmoId {
    const { loadout, player, feed, replays } = this.game;
    if (replays.active) return loadout.ammo;
    this.selectAmmo(after(ammoCycle, loadout.ammo));
    feed.message(roundSpec(loadout.ammo, loadout.model, player.power, loadout.skin).name.toUpperCase());
    return loadout.ammo;
  }

  cycleSkin(): SkinId {
    const { loadout, player, run, feed, replays } = this.game;
    if (!player.alive || run.ended || replays.active) return loadout.skin;
    const skin = after(Object.keys(SkinTable) as SkinId[], loadout.skin);
    player.t = exchangeRig(player.t, this.game.makeTankRig(...PLAYER_COLOURS, loadout.model, skin));
    loadout.skin = skin;
    Object.assign(loadout.spec, tankSpec(loadout.model, skin));
    player.hpMax = loadout.spec.hp;
    player.hp = Math.min(player.hp, player.hpMax);
    this.remember('skin', skin);
    feed.message(SkinTable[skin].name.toUpperCase());
    return skin;
  }

  cycleRoundSkin(): RoundSkinId {
    const { loadout, feed, replays } = this.game;
    if (replays.active) return loadout.roundSkin;
    const skin = after(Object.keys(RoundSkinTable) as RoundSkinId[], loadout.roundSkin);
    loadout.roundSkin = skin;
    this.remember('roundSkin', skin);
    feed.message(RoundSkinTable[skin].name.toUpperCase());
    return skin;
  }

  private remember<Field extends 'ammo' | 'skin' | 'roundSkin'>(field: Field, value: Loadout[Field]): void {
    const { config, storage, send, rememberInAddress } = this.game.host;
    storage.setItem(`tank_${field}`, value);
    Object.assign(config, { [field]: value });
    rememberInAddress(field, value);
    send('korvant:loadout');
  }
}

function after<Id>(ids: readonly Id[], id: Id): Id {
  return ids[(ids.indexOf(id) + 1) % ids.length]!;
}

/** The new tank takes the old one's place in its scene, its pose and its aim. */
function exchangeRig(old: TankRig, next: TankRig): TankRig {
  next.turret.rotation.copy(old.turret.rotation);
  next.pivot.rotation.copy(old.pivot.rotation);
  for (const [index, wheel] of next.wheels.entries()) {
    const worn = old.wheels[index];
    if (worn) wheel.rotation.copy(worn.rotation);
  }
  const group = old.g;
  group.clear();
  group.add(...next.g.children);
  next.g = group;
  old.dispose();
  return next;
}
