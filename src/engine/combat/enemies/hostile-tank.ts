import { Vector3 } from 'three';
import { applyEnemyPattern } from '../../../catalogues/enemy-pattern';
import type { EnemyTier } from '../../../catalogues/enemy-tiers';
import type { PatternEntry } from '../../../catalogues/skins';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { TankCombat } from '../../contracts/tank-hit';
import { type TankContact, tankMeshContact } from '../damage/tank-mesh-contact';
import { type ExposedSurface, type ExposureReading, GroundExposure } from '../tank/ground-exposure';

/** What a hostile tank knows, wants and suffers, on whatever ground it drives. `enemy-crew.ts` holds its rules. */
export abstract class HostileTank {
  readonly kind = 'enemy';
  readonly radius = 6;
  readonly hitR = 4.4;
  readonly contactRadius = 10;
  /** The tier's numbers as the pattern has changed them. */
  readonly arc: EnemyTier & { readonly pattern: PatternEntry };
  readonly hpMax: number;
  readonly maxSp: number;
  /** rad/s */
  readonly turn: number;
  /** The distance that it likes to fight from, m. */
  readonly keep: number;
  readonly exposure = new GroundExposure(true);
  abstract readonly t: TankRig;
  abstract readonly combat: TankCombat;
  abstract readonly pos: Vector3;

  alive = true;
  hp: number;
  age = 0;
  /** Along the heading, m/s. */
  sp = 0;
  wheelPhase = 0;
  soil: Pick<ExposureReading, 'grip' | 'sink' | 'mud'> = { grip: 1, sink: 0, mud: 0 };
  /** Turret and gun, rad; recoil 0..1. */
  ty = 0;
  elev = 0.1;
  rec = 0;
  /** Seconds until the gun is loaded, until it looks again, and until it may fire at what it has seen. */
  cool = 0;
  pT = 0;
  acq = 0;
  supp = 0;
  /** The player is in sight. */
  see = false;
  everSaw = false;
  /** Where it last knew the player, and how many seconds it will still go by that. */
  readonly lkp = new Vector3();
  lkpT = 0;

  constructor(
    tier: EnemyTier,
    readonly skin: string,
  ) {
    this.arc = applyEnemyPattern(tier, skin);
    this.hp = this.hpMax = this.arc.hp;
    this.maxSp = this.arc.sp;
    this.turn = this.arc.turn;
    this.keep = this.arc.keep;
  }

  abstract destroy(): void;

  hitCheck(point: Vector3): boolean {
    return point.distanceTo(this.pos) <= this.hitR + 1;
  }

  segmentContact(from: Vector3, to: Vector3): TankContact | undefined {
    return tankMeshContact(this, from, to);
  }

  /** Mud holds it, and deep water takes its hit points. */
  protected feelGround(surface: ExposedSurface, dt: number): void {
    const reading = this.exposure.update(dt, surface, Math.abs(this.sp), 1, this.arc.pattern.mud);
    this.soil = reading;
    this.hp -= reading.damage;
  }
}
