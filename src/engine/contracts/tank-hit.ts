import type { Object3D } from 'three';
import type { Armour, TankModule } from '../../catalogues/armour';
import type { AmmoId, TankClassId } from '../../catalogues/ids';
import type { Point3, Triple } from '../../math/vectors';

export type { TankModule };
export type ArmourZone = keyof Armour;
export type HitStatus = 'damage' | 'ricochet' | 'blocked' | 'penetration' | 'duplicate';

/** Ids of what can strike armour; the cluster's charges and the laser are no rounds of the catalogue. */
type PiercingId = AmmoId | 'clusterlet' | 'nuclear-laser' | (string & {});

/** What a hit on a tank carries. Only the source "direct" is resolved against the armour. */
export interface TankHitInput {
  damage?: number;
  /** A repeated id is ignored. */
  hitId?: string;
  replay?: boolean;
  source?: 'direct' | 'blast' | 'environment' | 'impact' | (string & {});
  point?: Point3 | Triple;
  normal?: Point3 | Triple;
  direction?: Point3 | Triple;
  velocity?: Point3 | Triple;
  /** m/s, when there is no velocity. */
  speed?: number;
  ammo?: PiercingId | { id?: PiercingId; velocity?: number };
}

export interface TankHitResult {
  duplicate: boolean;
  hitId: string;
  damage: number;
  status: HitStatus;
  modules: { name: TankModule; before: number; after: number }[];
  secondaryExplosion?: { radius: number; damage: number };
  source: string;
  zone?: ArmourZone;
  /** Whole degrees off the normal; 0 is head-on. */
  angle?: number;
  armor?: number;
  effectiveArmor?: number;
  penetration?: number;
  normal?: Triple;
  point?: Triple;
  /** Outgoing direction of a ricochet. */
  reflection?: Triple;
  missingContact?: boolean;
  destroyed?: boolean;
}

/** A tank's inner state: module health and what was already applied. */
export interface TankCombat {
  id: string;
  version: 1;
  model: TankClassId;
  /** Unit forward axis in the rig's frame. */
  forward: Triple;
  /** 0..100 each. */
  modules: Record<TankModule, number>;
  ammoCookoff: boolean;
  repair: number;
  repairs: number;
  serial: number;
  seen: Set<string>;
  lastHit?: TankHitResult;
  effectTime: number;
}

/** What the armour model needs of a tank's drawn model. */
export interface CombatRig {
  g: Object3D;
  muzzleTip?: Object3D;
  recoil?: Object3D;
  /** The disc under the tank: no part of its armour. */
  contact?: Object3D;
  model?: string;
}

/** Any tank of any world: its combat record is made on first use. */
export interface CombatTank {
  t?: CombatRig;
  tank?: CombatRig;
  model?: string;
  alive?: boolean;
  combat?: TankCombat;
}

/** How a tank's modules slow it down, 1 when whole. */
export interface ModuleFactors {
  drive: number;
  turn: number;
  turret: number;
  reload: number;
}
