import type { EnemyTank } from '../../../../src/engine/combat/enemies/enemy-tank';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import type { PointXZ } from '../../../../src/math/vectors';
import { distance } from './driver';
import { bombersOf } from './marks';
import { SOFT } from './route';

const DIRECTIONS = 24;
/** Metres along a way at which the ground is looked at. */
const LOOKS = [7, 14, 21, 28, 35];

/** Bombs fall under the plane's course and reach this far from it, m. */
const BOMBED = 45;

/**
 * Where to drive under fire; undefined while nobody threatens. Enemies aim at where a tank is, not where it will be:
 * the best way leads across their fire, over open ground.
 */
export function dodge(game: FlatGame): PointXZ | undefined {
  const { player, terrain, registry, arcade } = game;
  const { pos, yaw } = player;
  const tanks = (registry.enemyTanks as EnemyTank[]).filter(({ see }) => see);
  const threats = [...tanks, ...arcade.torpedoes].map((one) => one.pos).filter((at) => distance(at, pos) < 230);
  const bombers = bombersOf(game);
  if (threats.length + bombers.length === 0) return undefined;
  const obstacles = registry.near(pos, 50, []).filter(({ alive, air, kind }) => alive && !air && !SOFT.has(kind));
  let best = { cost: Infinity, x: pos.x, z: pos.z };
  for (let step = 0; step < DIRECTIONS; step++) {
    const heading = yaw + (2 * Math.PI * step) / DIRECTIONS;
    let cost = 1.2 * Math.min(step, DIRECTIONS - step) * ((2 * Math.PI) / DIRECTIONS);
    for (const threat of threats) {
      const towards = Math.cos(Math.atan2(threat.x - pos.x, threat.z - pos.z) - heading);
      cost += (2 * towards ** 2 + (towards * 40) / distance(threat, pos)) / threats.length;
    }
    let place: PointXZ = pos;
    for (const away of LOOKS) {
      place = { x: pos.x + away * Math.sin(heading), z: pos.z + away * Math.cos(heading) };
      const { x, z } = place;
      const isBarred =
        Math.abs(x) > terrain.half - 20 ||
        Math.abs(z) > terrain.halfZ - 20 ||
        terrain.railDistance(x, z) < 8 ||
        obstacles.some((one) => distance(one.pos, place) < Math.min(12, one.hitR) + 3);
      cost +=
        ((isBarred ? 6 : 0) +
          8 * Math.max(0, 1.5 - terrain.terrainHeight(x, z)) +
          40 * (1 - terrain.terrainNormal(x, z).y) ** 2) *
        (14 / away);
    }
    for (const { pos: plane, dir } of bombers) {
      cost += 0.2 * Math.max(0, BOMBED - Math.abs((place.x - plane.x) * dir.z - (place.z - plane.z) * dir.x));
    }
    if (cost < best.cost) best = { cost, ...place };
  }
  return { x: best.x, z: best.z };
}
