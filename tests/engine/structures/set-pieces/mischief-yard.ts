import { Vector3 } from 'three';
import type { HeightAt } from '../../../../src/engine/contracts/ground-queries';
import type { ArcadeContext, ArcadeImpact } from '../../../../src/engine/contracts/structure-context';
import { strikeEntity } from '../../../../src/engine/structures/set-pieces/heavy-blow';
import { ArcadeWorld, type ArcadeWorldOptions } from '../../../../src/engine/structures/set-pieces/set-piece-director';
import type { Point3 } from '../../../../src/math/vectors';
import { structureYard } from '../structure-yard';

const STEP = 1 / 60;
/** Where a river runs from west to east, if the ground has one, m. */
const RIVER = 60;

/** Banks 5 m high and a river of that depth between them. */
export const riverLand =
  (depth: number): HeightAt =>
  (_x, z) =>
    Math.abs(z - RIVER) < 13 ? -depth : 5;

/** Ground, level unless told otherwise, with a straight railway, on which a director plays its pieces; it writes down what they ask for. */
export function mischiefYard(options: ArcadeWorldOptions & { ground?: number | HeightAt; half?: number } = {}) {
  const { ground = 5, half = 130 } = options;
  const yard = structureYard({ ground });
  const height = yard.context.height as HeightAt;
  const rewards: [name: string, points: number, chain: number | undefined][] = [];
  const impacts: ArcadeImpact[] = [];
  const player = new Vector3(0, height(0, 0), 0);
  /** Where smoke, dust, water, fire and sparks were seen since the list was last emptied, and the way of the first. */
  const seen = { particles: [] as Vector3[], drifts: [] as Vector3[], fire: [] as Vector3[], sparks: [] as Vector3[] };
  const { diary } = yard;
  const noteIn = (list: Vector3[], kind: string) => (at: Point3) => {
    list.push(new Vector3().copy(at as Vector3));
    diary.note(kind, at);
  };
  const context: ArcadeContext = {
    ...yard.context,
    half,
    railX: -92,
    railH: (z) => height(-92, z),
    ground: height,
    riverZ: () => RIVER,
    player: () => player,
    register(entity) {
      yard.context.register(entity);
      if (entity.body) entity.body.gameEntity = entity;
    },
    ring: (...ring) => diary.noteRing(...ring),
    sound: (...tone) => diary.noteOrder('sound', ...tone),
    effects: {
      spawnParticle(x, y, z, vx, vy, vz, red, _green, blue, opacity, size, life, look = {}) {
        const at = new Vector3(x, y, z);
        seen.particles.push(at);
        seen.drifts.push(new Vector3(vx, vy, vz));
        const kind = red > blue + 0.1 ? 'dust' : blue > red + 0.05 ? 'spray' : 'smoke';
        diary.note(`${kind}, tens`, at, 0.1, { 'm/s up': vy, 'm/s along': Math.hypot(vx, vz), 'm wide': size });
        const { gr = 0, dg = 0.8, grow = 0, add = true, fd = 1, wd = 0 } = look;
        diary.noteOrder(kind, opacity, life, add ? '+' : '-', gr, dg, grow, fd, wd);
      },
      firePuff: noteIn(seen.fire, 'flames'),
      sparkBurst: noteIn(seen.sparks, 'sparks'),
      smokePuff: (at) => diary.note('smoke', at),
      spawnShockRing() {},
      addShake() {},
      addScorch() {},
      stampTrack() {},
    },
    reward(points, name, chain) {
      rewards.push([name, points, chain]);
      diary.note(`+ ${name}`, undefined, points / 10);
    },
    impact(blow) {
      impacts.push(blow);
      return strikeEntity(blow);
    },
  };
  const arcade = new ArcadeWorld(context, options);
  return {
    ...yard,
    arcade,
    player,
    rewards,
    impacts,
    seen,
    step(seconds: number) {
      for (let count = Math.round(seconds / STEP); count > 0; count--) {
        arcade.preStep(STEP);
        yard.physics.step(STEP);
        arcade.update(STEP);
      }
    },
  };
}
