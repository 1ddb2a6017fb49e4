import type { InputState, ViewState } from '../../contracts/control-state';
import type { EngineHost } from '../../contracts/engine-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Feed, RunFlags } from '../../contracts/run-state';
import type { Slots } from '../../contracts/slots';
import type { Sounds } from '../../contracts/sounds';
import type { LaserControl } from '../../contracts/sub-world';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { ShotOrbit } from '../../rendering/cameras/shot-orbit';
import type { WorldLayers } from '../layers/world-layers';
import type { Loadout } from '../state/loadout';
import type { Settings } from '../state/settings-record';

/** What the player's hands may reach: every control takes its pick. */
export interface ControlParts {
  host: EngineHost;
  input: InputState;
  view: ViewState;
  settings: Settings;
  player: PlayerRecord;
  loadout: Loadout;
  run: RunFlags;
  feed: Feed;
  sound: Sounds;
  layers: WorldLayers;
  slots: Slots;
  /** The flat map's own, as are the laser and the shell camera. */
  physics: TankPhysics;
  surfaceLaser: LaserControl;
  shotOrbit: ShotOrbit;
  replaying(): boolean;
}
