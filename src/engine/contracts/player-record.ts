import type { Vector3 } from 'three';
import type { TankRig } from '../../models/tanks/tank-rig';
import type { TankCombat, TankHitInput, TankHitResult } from './tank-hit';

/** The player's tank: one record for the page's life, shared by reference with every world. */
export interface PlayerRecord {
  /** The point under the chassis, 1.8 m down its own up axis. */
  readonly pos: Vector3;
  /** Hull heading, rad. */
  yaw: number;
  /** Turret yaw relative to the hull, rad. */
  ty: number;
  /** Gun elevation, rad. */
  elev: number;
  hp: number;
  hpMax: number;
  alive: boolean;
  /** Signed speed along the heading, m/s. */
  sp: number;
  /** Seconds until the next normal and heavy shot, and how long the last ones took to load. */
  reload: number;
  reloadMax: number;
  heavy: number;
  heavyMax: number;
  /** Recoil 0..1. */
  rec: number;
  /** Shot charge 0.25..1. */
  power: number;
  /** Seconds left of the supplies. */
  rapidT: number;
  shieldT: number;
  doubleT: number;
  wheelPhase: number;
  /** Steadiness of the aim 0..1. */
  settle: number;
  previousTurretYaw: number;
  t: TankRig;
  combat: TankCombat;
  damage(amount: number, reason: string, hit?: TankHitInput): TankHitResult | undefined;
}
