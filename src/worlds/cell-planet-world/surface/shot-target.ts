import type { Body } from 'cannon-es';
import type { Mesh, Object3D, Vector3 } from 'three';
import type { TankCombat, TankHitInput, TankHitResult } from '../../../engine/contracts/tank-hit';
import type { Point3 } from '../../../math/vectors';

/** Where a segment first crosses a target's own meshes. */
export interface TargetContact {
  point: Vector3;
  /** 0..1 along the segment. */
  fraction: number;
  normal?: Vector3;
  /** The mesh or its name. */
  mesh?: Mesh | string;
  part?: string;
  partId?: string;
  weak?: boolean;
  instanceId?: number;
}

export interface ContactHit<Target extends ShotTarget = ShotTarget> extends TargetContact {
  hit: Target;
}

/** How a hit came about, with its contact where there was one. */
export interface HitDetails extends Partial<TargetContact> {
  source?: TankHitInput['source'];
  hitId?: string;
  /** The blast's id. */
  burstId?: string;
  ammo?: TankHitInput['ammo'];
  /** Of travel. */
  direction?: Readonly<Point3>;
  velocity?: Readonly<Point3>;
  splash?: boolean;
}

/** Everything on the planet that a shell, a blast or the laser can damage. */
export interface ShotTarget {
  readonly id: string;
  readonly kind: string;
  readonly alive: boolean;
  readonly hp: number;
  readonly maxHp: number;
  /** The middle, and the rough extent in m, for cheap tests. */
  readonly pos: Vector3;
  readonly radius: number;
  readonly contactRadius?: number;

  /** It resolves armour by itself, and reports its own hits. */
  readonly combat?: TankCombat;
  readonly hitLabel?: string;
  readonly label?: string;
  readonly name?: string;
  readonly g?: Object3D;
  readonly root?: Object3D;
  readonly mesh?: Mesh;
  readonly meshes?: readonly Mesh[];
  readonly wave?: { readonly active: boolean };
  readonly body?: Body | null;
  readonly cellId?: string;
  readonly ownerId?: string;
  readonly phase?: string;

  /** A vector that the caller may keep. */
  aimPoint(): Vector3;
  /** Faces count from both sides. `ignore` holds targets, ids or meshes to pass through. */
  segmentContact(from: Vector3, to: Vector3, ignore?: ReadonlySet<unknown> | null): TargetContact | null;
  /** False when it is refused. Many targets only note the hit here, and apply it in their next update. */
  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean | TankHitResult;
  state(): object;
}

/** The nearest contact among these targets; the first of them wins a tie. */
export function nearestContact<Target extends ShotTarget>(
  targets: readonly Target[],
  from: Vector3,
  to: Vector3,
  ignore?: ReadonlySet<unknown> | null,
): ContactHit<Target> | null {
  let nearest: ContactHit<Target> | null = null;
  for (let index = 0; index < targets.length; index++) {
    const hit = targets[index]!;
    const contact = hit.segmentContact(from, to, ignore);
    if (contact && (!nearest || contact.fraction < nearest.fraction)) nearest = { ...contact, hit };
  }
  return nearest;
}
