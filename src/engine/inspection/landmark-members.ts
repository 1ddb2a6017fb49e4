import { Vector3 } from 'three';
import { lerp } from '../../math/scalars';
import { type Point3, toTriple } from '../../math/vectors';
import type { HeightAt } from '../contracts/ground-queries';
import { CLIMATES, climateAt } from '../flat-world/ground/climates';
import type { FlatGame } from '../runtime/start/flat-game';

/** Points of a road this close to each other have no slope to speak of, m. */
const SAME_PLACE = 0.1;

/** What the flat map's makers have put on it: climates, roads, spaceports and everything that moves about. */
export function landmarkMembers(game: FlatGame) {
  const { session, places, player, terrain } = game;
  return {
    climates: () => ({
      regions: { ...CLIMATES },
      current: climateAt(session.contentProfile, player.pos.x, player.pos.z).id,
      rail: terrain.railRoute ? { length: terrain.railRoute.length, points: terrain.railRoute.points.length } : null,
      ships: places.ships.map((ship) => ship.snapshot()),
      cableway: places.cableway?.snapshot(),
      silo: places.silo ? { shaft: places.silo.shaft.snapshot(), hatch: places.silo.hatch.snapshot() } : null,
      guards: places.guards.map(({ id, spawned, enemies }) => ({
        id,
        spawned,
        alive: enemies.filter(({ alive }) => alive).length,
      })),
    }),

    roads: () =>
      places.roads.map((road) => ({ ...road, ...gradeOf(road.points, (x, z) => terrain.terrainHeight(x, z)) })),

    railCrossings: () => places.crossings.map((crossing) => ({ ...crossing })),

    /** The spaceport below the mountain; only the wide map has one. */
    frontier() {
      const { spaceport } = places;
      if (!spaceport) return null;
      const { rocket, generator, guns, pad } = spaceport;
      const slide = mountainSlide(game);
      return {
        rocket: rocket.snapshot(),
        generator: generator.snapshot(),
        guns: guns.map((gun) => gun.snapshot()),
        pad: pad.snapshot(),
        rockfall: slide
          ? {
              support: toTriple(slide.support.pos),
              released: slide.rig.released,
              rocks: slide.rig.rocks.map(({ position }) => toTriple(position)),
            }
          : null,
      };
    },

    /** The neighbour's spaceport; only the classic map has one. */
    pocketPort() {
      const { pocketPort } = places;
      if (!pocketPort) return null;
      const { rocket, generator, tower } = pocketPort;
      return {
        rocket: rocket.snapshot(),
        generator: generator.snapshot(),
        tower: tower.snapshot(),
        towerPosition: toTriple(tower.g.position),
        towerUp: new Vector3(0, 1, 0).applyQuaternion(tower.g.quaternion).y,
      };
    },
  };
}

/** The rocks on the big mountain, beside those near the player's start. */
export function mountainSlide({ arcade }: FlatGame) {
  return arcade.sourceSlides.find((slide) => slide !== arcade.slide);
}

/** How steep a road gets (rise per metre) and how low it lies, looked at every metre. */
function gradeOf(points: readonly Point3[], height: HeightAt): { maxGrade: number; low: number | null } {
  let maxGrade = 0;
  let low = Number.POSITIVE_INFINITY;
  for (const [index, to] of points.entries()) {
    const from = points[index - 1];
    const length = from ? Math.hypot(to.x - from.x, to.z - from.z) : 0;
    if (!from || length < SAME_PLACE) continue;
    const steps = Math.ceil(length);
    let last: number | undefined;
    for (let step = 0; step <= steps; step++) {
      const share = step / steps;
      const here = height(lerp(from.x, to.x, share), lerp(from.z, to.z, share));
      if (last !== undefined) maxGrade = Math.max(maxGrade, (Math.abs(here - last) * steps) / length);
      low = Math.min(low, here);
      last = here;
    }
  }
  return { maxGrade, low: Number.isFinite(low) ? low : null };
}
