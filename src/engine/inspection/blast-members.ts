import { Vector3 } from 'three';
import { type Triple, toTriple } from '../../math/vectors';
import type { FlatGame } from '../runtime/start/flat-game';
import type { DestructibleStructure } from '../structures/model/destructible-structure';
import { housesOf, landmarkOf } from './structure-members';

/** Bodies so far beyond a structure take part in its destruction, m. */
const MARGIN = 10;
const WHOLE_HOUSE = { radius: 55, damage: 1500 };
const CORNER = { radius: 7, damage: 180 };

/** Blows up what is to be looked at. */
export function blastMembers(game: FlatGame) {
  const { battle, physics, combat } = game;

  const standing = (): DestructibleStructure[] => housesOf(game).filter(({ parts }) => parts.size > 0);

  return {
    explodeAt: ([x, y, z]: Triple, radius = 12, damage = 80) => battle.explode({ x, y, z }, radius, damage, 1),

    blastObject(kind: string, point: Triple, radius = 3, damage = 140) {
      const target = landmarkOf(game, kind);
      if (!target) return null;
      physics.regions.ensure(target.pos, target.radius + MARGIN);
      const before = target.parts.size;
      target.blast(new Vector3(...point), radius, damage);
      return { before, after: target.parts.size };
    },

    blastBuilding() {
      const [house] = standing();
      if (!house) return null;
      const before = house.parts.size;
      house.blast(house.pos, WHOLE_HOUSE.radius, WHOLE_HOUSE.damage);
      return { before, after: house.parts.size, debris: combat.debrisPool.items.length };
    },

    /** Both corners on one side of a house; −1 is the side towards its own −x. */
    blastHouseCorners(side = 1, index = 0) {
      const house = standing()[index];
      if (!house) return null;
      const { width = 0, depth = 0, g, pos, radius } = house;
      physics.regions.ensure(pos, radius + MARGIN);
      const before = house.snapshot();
      for (const end of [-1, 1]) {
        const corner = new Vector3(side * (width / 2 + 0.5), 1.2, end * (depth / 2 + 0.5));
        house.blast(corner.applyQuaternion(g.quaternion).add(g.position), CORNER.radius, CORNER.damage);
      }
      return {
        before,
        after: house.snapshot(),
        position: toTriple(g.position),
        quaternion: g.quaternion.toArray(),
        width,
        depth,
      };
    },
  };
}
