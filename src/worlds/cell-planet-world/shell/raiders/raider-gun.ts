import { Quaternion, Vector3 } from 'three';
import { angleDifference, clamp, flatLength } from '../../../../math/scalars';
import type { TankRig } from '../../../../models/tanks/tank-rig';
import type { PlanetPhysics } from '../../../planet-trajectory';
import { type BallisticShot, solveBallisticShot } from './ballistic-shot';
import { ALIGNED, RAIDER_SHELL } from './raider-figures';

/** How far the barrel is thrown back, m, and how fast it returns, 1/s. */
const RECOIL = { way: 0.55, ease: 12 };

/** Share of its error that it makes good in a step. The muzzle swings along: before a close target, all is too much. */
const CORRECTION = 0.5;

const wanted = new Vector3();
const toTank = new Quaternion();

/** Lays turret and barrel on the point that was locked. */
export class RaiderGun {
  lockedTarget: Vector3 | null = null;
  solution: BallisticShot | null = null;
  aligned = false;
  private readonly tip = new Vector3();

  constructor(
    private readonly rig: TankRig,
    private readonly field: Pick<PlanetPhysics, 'mu' | 'center'>,
  ) {}

  /** In the world; the same vector each time. */
  get muzzle(): Vector3 {
    return this.rig.muzzleTip.getWorldPosition(this.tip);
  }

  lock(target: Vector3): void {
    this.lockedTarget = target.clone();
    this.lay(0);
  }

  /** Turret and barrel each turn by no more than `most` rad. */
  lay(most: number): void {
    const { lockedTarget, field } = this;
    const { g, turret, pivot } = this.rig;
    const kept = this.solution ?? undefined;
    const shot =
      lockedTarget && solveBallisticShot(this.muzzle, lockedTarget, RAIDER_SHELL.speed, field.mu, field.center, kept);
    if (!shot) return;
    this.solution = shot;
    const { x, y, z } = wanted.copy(shot.velocity).applyQuaternion(toTank.copy(g.quaternion).invert());
    const pitch = -Math.atan2(y, flatLength(x, z));
    const yawError = angleDifference(Math.atan2(x, z), turret.rotation.y);
    turret.rotation.y += clamp(CORRECTION * yawError, -most, most);
    pivot.rotation.x += clamp(CORRECTION * (pitch - pivot.rotation.x), -most, most);
    this.aligned = Math.abs(yawError) < ALIGNED.gun && Math.abs(pitch - pivot.rotation.x) < ALIGNED.gun;
  }

  /** The shell's velocity: it goes where the barrel points, not quite where it should. */
  discharge(): Vector3 {
    const { pivot, recoil } = this.rig;
    recoil.position.z = -RECOIL.way;
    return pivot.getWorldDirection(new Vector3()).multiplyScalar(this.solution?.speed ?? RAIDER_SHELL.speed);
  }

  easeRecoil(dt: number): void {
    this.rig.recoil.position.z *= Math.exp(-RECOIL.ease * dt);
  }
}
