import { Vector3 } from 'three';
import { ballisticElevation } from '../../../math/ballistics';
import { angleDifference, clamp } from '../../../math/scalars';
import { aimTurret } from '../../../models/tanks/aim-turret';
import type { ParticleOptions } from '../../contracts/effects';
import type { ModuleFactors } from '../../contracts/tank-hit';
import { ENEMY_GUN, ENEMY_SIGHT, gunSpread, isReadyToFire, reloadTime, soundEnemyGun } from './enemy-crew';
import type { EnemyTank } from './enemy-tank';

const SHELL_SIZE = 0.42;

const muzzle = new Vector3();
const direction = new Vector3();
const flash: ParticleOptions = { dg: 3.4 };
const smoke: ParticleOptions = { gr: -0.3, dg: 1, grow: 2.4, add: false, fd: 1.5, wd: 1 };

/** Brings turret and gun round to where the player is, or was, and fires when all is ready. */
export function aimGun(tank: EnemyTank, factors: ModuleFactors, dt: number): void {
  const { battle } = tank.world;
  const { player, random, protection } = battle;
  const target = tank.see ? player.pos : tank.lkp;
  const dx = target.x - tank.pos.x;
  const dz = target.z - tank.pos.z;
  const away = Math.hypot(dx, dz);
  // Who has never seen anybody keeps the gun ahead.
  const bearing = tank.everSaw ? Math.atan2(dx, dz) - tank.yaw : 0;
  const off = angleDifference(bearing, tank.ty);
  const most = ENEMY_GUN.turn * factors.turret * dt;
  tank.ty += clamp(off, -most, most);

  // Reckoned from the ground, not from the muzzle: on the level most shells just miss overhead. A platoon that allowed
  // for the height of its guns would end every battle in its second wave.
  const elevation = ballisticElevation(away, target.y - tank.pos.y + ENEMY_SIGHT.aimed, ENEMY_GUN.speed);
  if (elevation !== undefined) tank.elev += (elevation - tank.elev) * ENEMY_GUN.raise * dt;
  tank.rec = Math.max(0, tank.rec - 4 * dt);
  aimTurret(tank.t, tank.yaw + tank.ty, tank.elev);
  tank.t.recoil.position.z = -ENEMY_GUN.recoil * tank.rec;

  tank.cool -= dt / factors.reload;
  if (elevation === undefined || !isReadyToFire(tank, away, off) || !player.alive || protection.remaining > 0) return;
  tank.fire();
  tank.cool = reloadTime(tank, away, random);
}

export function fireGun(tank: EnemyTank): void {
  const { world, t, arc, pos } = tank;
  const { random, spawnSimpleShot, sound, player } = world.battle;
  t.g.updateWorldMatrix(true, true);
  t.muzzleTip.getWorldPosition(muzzle);
  direction.set(0, 0, 1).transformDirection(t.pivot.matrixWorld);
  flashAtMuzzle(tank);
  const spread = gunSpread(tank);
  direction.x += random.range(-spread, spread);
  direction.y += random.range(-spread, spread) * 0.7;
  direction.z += random.range(-spread, spread);
  spawnSimpleShot(muzzle, direction.setLength(ENEMY_GUN.speed), 'e', arc.dmg, arc.R, SHELL_SIZE);
  tank.rec = 1;
  soundEnemyGun(sound, pos.distanceTo(player.pos));
}

/** Seven flames along the barrel, three puffs that stay. */
function flashAtMuzzle({ world }: EnemyTank): void {
  const { random, effects } = world.battle;
  for (let index = 0; index < 10; index++) {
    const isSmoke = index >= 7;
    const speed = isSmoke ? random.range(2, 8) : random.range(5, 26);
    const vx = direction.x * speed + random.range(-2.5, 2.5);
    const vy = direction.y * speed + random.range(-1, 2.5);
    const vz = direction.z * speed + random.range(-2.5, 2.5);
    const { x, y, z } = muzzle;
    if (isSmoke) {
      const size = random.range(1.6, 3);
      effects.spawnParticle(x, y, z, vx, vy, vz, 0.6, 0.58, 0.54, 0.42, size, random.range(0.8, 1.8), smoke);
    } else {
      const green = random.range(0.6, 0.85);
      effects.spawnParticle(
        x,
        y,
        z,
        vx,
        vy,
        vz,
        1,
        green,
        0.3,
        1,
        random.range(2, 4.6),
        random.range(0.12, 0.3),
        flash,
      );
    }
  }
}
