import { Matrix4, Quaternion, Vector3 } from 'three';
import { angleDifference, clamp, eased, flatLength } from '../../../math/scalars';
import type { ParticleOptions } from '../../contracts/effects';
import type { ModuleFactors } from '../../contracts/tank-hit';
import { brakingWay, ENEMY_BODY, LONGEST_SHOT, rollWheels, speedInTurn } from './enemy-crew';
import { findWaypoint } from './enemy-tactics';
import type { EnemyTank } from './enemy-tank';
import { isDrivableWay, isWater, stepEntity } from './ground-movement';

const ARRIVED = 6; // m
/** Seconds of getting nowhere before it tries another way. */
const PATIENCE = 1.2;
/** Seconds that it then follows that way before it turns to the player again. */
const DETOUR = 3.5;
/** Between two prints of the tracks, and from the tank's middle to each of them, m. */
const PRINT_GAP = 4.5;
const PRINT_OFFSET = 2.12;
const PRINTS_SEEN = 300; // m
const WET_GROUND = 1.3; // m above the water

const place = { x: 0, z: 0 };
const up = new Vector3();
const forward = new Vector3();
const side = new Vector3();
const frame = new Matrix4();
const attitude = new Quaternion();
const dust: ParticleOptions = { gr: -0.3, dg: 1, grow: 2.6, add: false, wd: 0.6 };

export function driveTank(tank: EnemyTank, factors: ModuleFactors, dt: number): void {
  const wanted = steer(tank, factors, dt);
  tank.sp += (wanted * tank.soil.grip * factors.drive - tank.sp) * 1.4 * dt;
  advance(tank, wanted > 0, dt);
  pose(tank, dt);
  rollWheels(tank, dt);
  leaveTraces(tank, dt);
}

/** Turns the hull and tells how fast the driver wants to go, m/s. */
function steer(tank: EnemyTank, factors: ModuleFactors, dt: number): number {
  const { pos, wp, soil } = tank;
  const dx = wp.x - pos.x;
  const dz = wp.z - pos.z;
  if (flatLength(dx, dz) > ARRIVED) {
    const off = turnTowards(tank, dx, dz, tank.turn * factors.turn * soil.grip * dt);
    if (isBarred(tank)) {
      // Whoever has the player before his gun can as well fire from here.
      if (!tank.see || pos.distanceTo(tank.lkp) > LONGEST_SHOT) lookForAnotherWay(tank, dt);
      return 0;
    }
    return speedInTurn(tank, off);
  }
  if (tank.see) {
    const { player } = tank.world.battle;
    turnTowards(tank, player.pos.x - pos.x, player.pos.z - pos.z, 0.6 * tank.turn * factors.turn * dt);
  }
  return 0;
}

/** Water or a cliff lies ahead of a tank on dry ground, or mud ahead of a patrol: only the player lures one into that. */
function isBarred(tank: EnemyTank): boolean {
  const { world, pos, yaw, lkpT } = tank;
  const { battle } = world;
  const ahead = brakingWay(tank);
  place.x = pos.x + ahead * Math.sin(yaw);
  place.z = pos.z + ahead * Math.cos(yaw);
  if (lkpT === 0 && battle.ground.isMud(place.x, place.z) && !battle.ground.isMud(pos.x, pos.z)) return true;
  return !isDrivableWay(battle, pos, place) && !isWater(battle, pos.x, pos.z);
}

function lookForAnotherWay(tank: EnemyTank, dt: number): void {
  tank.stuck += dt;
  if (tank.stuck <= PATIENCE) return;
  findWaypoint(tank, tank.wp, tank.pos);
  tank.detour = DETOUR;
  tank.stuck = 0;
}

function turnTowards(tank: EnemyTank, dx: number, dz: number, most: number): number {
  const off = angleDifference(Math.atan2(dx, dz), tank.yaw);
  tank.yaw += clamp(off, -most, most);
  return off;
}

function advance(tank: EnemyTank, wantsToGo: boolean, dt: number): void {
  const { sp, yaw, pos, world, soil } = tank;
  const { battle } = world;
  const way = sp * dt;
  const share = stepEntity(battle, tank, Math.sin(yaw) * way, Math.cos(yaw) * way, 2.2 * Math.abs(way) + 0.9);
  // A tank that waits before water has all the room it asks for, and still gets nowhere.
  if (share === 1 && wantsToGo) tank.stuck = 0;
  else if (share < 1) {
    tank.sp *= share === 0 ? 0.3 : 0.9;
    lookForAnotherWay(tank, dt);
  }
  pos.y = battle.ground.heightWithDeck(pos.x, pos.z) - soil.sink;
}

/** Leans with the ground, a little late, as tons do. */
function pose({ world, pos, yaw, t, body }: EnemyTank, dt: number): void {
  world.battle.ground.terrainNormal(pos.x, pos.z, up);
  side.crossVectors(up, forward.set(Math.sin(yaw), 0, Math.cos(yaw))).normalize();
  forward.crossVectors(side, up);
  attitude.setFromRotationMatrix(frame.makeBasis(side, up, forward));
  const { position, quaternion } = t.g;
  quaternion.slerp(attitude, eased(9, dt));
  position.copy(pos);
  body.position.set(pos.x, pos.y + ENEMY_BODY.height, pos.z);
  body.quaternion.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w);
  body.aabbNeedsUpdate = true;
}

function leaveTraces(tank: EnemyTank, dt: number): void {
  const { pos, yaw, sp, world } = tank;
  const { effects, ground, player, random } = world.battle;
  const speed = Math.abs(sp);
  tank.trk += speed * dt;
  if (speed > 1 && tank.trk > PRINT_GAP && pos.distanceTo(player.pos) < PRINTS_SEEN) {
    tank.trk = 0;
    const isWet = ground.terrainHeight(pos.x, pos.z) < WET_GROUND;
    for (const offset of [-PRINT_OFFSET, PRINT_OFFSET]) {
      effects.stampTrack(pos.x + offset * Math.cos(yaw), pos.z - offset * Math.sin(yaw), yaw, isWet, true);
    }
  }
  if (speed <= 2 || random.next() >= 0.4) return;
  const x = pos.x - 3 * Math.sin(yaw) + random.range(-2.2, 2.2);
  const z = pos.z - 3 * Math.cos(yaw) + random.range(-2.2, 2.2);
  const [vx, vy, vz] = [random.range(-1, 1), random.range(0.5, 1.8), random.range(-1, 1)];
  const size = random.range(0.9, 2.2);
  effects.spawnParticle(x, pos.y + 0.3, z, vx, vy, vz, 0.58, 0.53, 0.44, 0.3, size, random.range(0.6, 1.4), dust);
}
