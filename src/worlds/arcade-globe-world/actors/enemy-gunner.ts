import { Quaternion, Vector3 } from 'three';
import type { ModuleFactors } from '../../../engine/contracts/tank-hit';
import {
  ENEMY_GUN,
  ENEMY_SIGHT,
  gunSpread,
  isReadyToFire,
  noteSighting,
  reloadTime,
  rememberPlayer,
  timeToNextLook,
} from '../../../engine/library';
import { angleDifference, clamp } from '../../../math/scalars';
import { surfaceFrame } from '../../planet-trajectory';
import { solveBallisticPitch } from './ballistic-pitch';
import type { CrewedTank } from './crewed-tank';

const eye = new Vector3();
const target = new Vector3();
const muzzle = new Vector3();
const aim = new Vector3();
const intoHull = new Quaternion();

/** A few times a second; in between it goes by what it saw last. */
export function lookForPlayer(tank: CrewedTank, dt: number): void {
  const { ctx, random } = tank;
  const player = ctx.playerEntity();
  tank.pT -= dt;
  if (tank.pT <= 0) {
    tank.pT = timeToNextLook(random);
    above(ctx, tank.pos, ENEMY_SIGHT.eye, eye);
    // The eye lies inside the tank's own turret.
    const sees =
      player.alive && ctx.hostile() && ctx.sight(eye, above(ctx, player.pos, ENEMY_SIGHT.seen, target), tank);
    noteSighting(tank, sees, random);
    tank.t.muzzleTip.getWorldPosition(muzzle);
    above(ctx, player.pos, ENEMY_SIGHT.aimed, target);
    tank.sol = sees ? solveBallisticPitch(muzzle, target, ENEMY_GUN.speed, ctx.physics) : null;
  }
  rememberPlayer(tank, player.pos, dt);
}

function above({ surface }: CrewedTank['ctx'], point: Vector3, height: number, out: Vector3): Vector3 {
  return surface.upAt(point, out).multiplyScalar(height).add(point);
}

/** Brings turret and gun round, and fires when all is ready; the player's last known place is so many metres away. */
export function workGun(tank: CrewedTank, away: number, factors: ModuleFactors, dt: number): void {
  const { ctx, t: rig, sol, lkp, pos } = tank;
  if (sol) aim.copy(sol.direction);
  else aim.subVectors(lkp, pos);
  const { x, y, z } = aim.applyQuaternion(intoHull.copy(rig.g.quaternion).invert());
  // Who has never seen anybody keeps the gun ahead.
  const bearing = tank.everSaw ? Math.atan2(x, z) : 0;
  const most = ENEMY_GUN.turn * factors.turret * dt;
  tank.ty += clamp(angleDifference(bearing, tank.ty), -most, most);
  if (sol) tank.elev += (Math.atan2(y, Math.hypot(x, z)) - tank.elev) * Math.min(1, ENEMY_GUN.raise * dt);
  tank.rec = Math.max(0, tank.rec - 4 * dt);
  tank.cool -= dt / factors.reload;
  poseGun(tank);
  if (!sol || !ctx.playerEntity().alive || !isReadyToFire(tank, away, angleDifference(bearing, tank.ty))) return;
  tank.fire();
  tank.cool = reloadTime(tank, away, tank.random);
}

export function poseGun({ t: rig, ty, elev, rec }: CrewedTank): void {
  rig.turret.rotation.y = ty;
  rig.pivot.rotation.x = -elev;
  rig.recoil.position.z = -ENEMY_GUN.recoil * rec;
}

export function fireGun(tank: CrewedTank): void {
  const { ctx, t: rig, arc, random } = tank;
  rig.muzzleTip.getWorldPosition(muzzle);
  rig.pivot.getWorldDirection(aim);
  ctx.fireAndDust.muzzle(muzzle, aim);
  ctx.enemyGunSound(muzzle);
  const { up, right } = surfaceFrame(muzzle, aim, ctx.surface.center);
  const spread = gunSpread(tank);
  aim.addScaledVector(right, random.range(-spread, spread)).addScaledVector(up, 0.7 * random.range(-spread, spread));
  const velocity = aim.setLength(ENEMY_GUN.speed);
  ctx.projectile({ position: muzzle, velocity, owner: 'e', damage: arc.dmg, radius: arc.R, ignoreEntity: tank });
  tank.rec = 1;
}
