/*
 * Picks a spot 35 m away to drive to while tanks that see, torpedoes or bombers threaten.
 * Shooters' positions go to headingAcrossFire relative to the player, with a callback that prices
 * the ground and the bombers' courses along each heading tried. The cheapest heading then becomes
 * a map point.
 */
import type { EnemyTank } from '../../../../src/engine/combat/enemies/enemy-tank';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import type { PointXZ } from '../../../../src/math/vectors';
import { headingAcrossFire } from '../evasion';
import { distance } from './driver';
import { bombersOf } from './marks';
import { SOFT } from './route';

/** Metres along a way at which the ground is looked at. */
const LOOKS = [7, 14, 21, 28, 35];

/** Bombs fall under the plane's course and reach this far from it, m. */
const BOMBED = 45;

/** Where to drive under fire, over open ground; undefined while nobody threatens. */
export function dodge(game: FlatGame): PointXZ | undefined {
  const { player, terrain, registry, arcade } = game;
  const { pos, yaw } = player;
  const tanks = (registry.enemyTanks as EnemyTank[]).filter(({ see }) => see);
  const threats = [...tanks, ...arcade.torpedoes].map((one) => one.pos).filter((at) => distance(at, pos) < 230);
  const bombers = bombersOf(game);
  // With bombers alone the list of threats stays empty, and turning, ground and courses decide.
  if (threats.length + bombers.length === 0) return undefined;
  // The farthest look, 35 m, plus the widest margin below, 12 + 3 m, makes 50 m, so one query
  // serves every heading.
  const obstacles = registry.near(pos, 50, []).filter(({ alive, air, kind }) => alive && !air && !SOFT.has(kind));
  const along = (heading: number, away: number): PointXZ => ({
    x: pos.x + away * Math.sin(heading),
    z: pos.z + away * Math.cos(heading),
  });
  const heading = headingAcrossFire(
    threats.map(({ x, z }) => ({ x: x - pos.x, z: z - pos.z })),
    yaw,
    (heading) => {
      let cost = 0;
      for (const away of LOOKS) {
        const place = along(heading, away);
        const { x, z } = place;
        const isBarred =
          Math.abs(x) > terrain.half - 20 ||
          Math.abs(z) > terrain.halfZ - 20 ||
          terrain.railDistance(x, z) < 8 ||
          obstacles.some((one) => distance(one.pos, place) < Math.min(12, one.hitR) + 3);
        // Near trouble weighs more: the factor is 2 at 7 m and 0.4 at 35 m, so a barred place
        // costs 12 or 2.4.
        cost +=
          ((isBarred ? 6 : 0) +
            8 * Math.max(0, 1.5 - terrain.terrainHeight(x, z)) +
            40 * (1 - terrain.terrainNormal(x, z).y) ** 2) *
          (14 / away);
      }
      const end = along(heading, LOOKS.at(-1)!);
      for (const { pos: plane, dir } of bombers) {
        // For a dir of unit length this is the end's sideways offset from the course: 9 is added
        // right on it, nothing from 45 m outwards.
        cost += 0.2 * Math.max(0, BOMBED - Math.abs((end.x - plane.x) * dir.z - (end.z - plane.z) * dir.x));
      }
      return cost;
    },
  );
  return along(heading, LOOKS.at(-1)!);
}
