import { Vector3 } from 'three';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { PlayerRecord } from '../../contracts/player-record';
import type { TankCombat } from '../../contracts/tank-hit';

interface PlayerParts {
  /** Hull points of the chosen tank. */
  hull: number;
  rig: TankRig;
  /** Makes the tank's inner state once the rest of the record stands. */
  combat(player: PlayerRecord): TankCombat;
  damage: PlayerRecord['damage'];
}

export function createPlayer({ hull, rig, combat, damage }: PlayerParts): PlayerRecord {
  const player = {
    pos: new Vector3(),
    yaw: 0,
    ty: 0,
    elev: 0.12,
    hp: hull,
    hpMax: hull,
    alive: true,
    sp: 0,
    reload: 0,
    reloadMax: 1.15,
    heavy: 0,
    heavyMax: 9,
    rec: 0,
    power: 0.75,
    rapidT: 0,
    shieldT: 0,
    doubleT: 0,
    wheelPhase: 0,
    settle: 1,
    previousTurretYaw: 0,
    t: rig,
    damage,
  } as PlayerRecord;
  player.combat = combat(player);
  return player;
}
