import { Quaternion, Sphere, Vec3 } from 'cannon-es';
import { positionRandom } from '../../../math/random-streams';
import type { Triple } from '../../../math/vectors';
import { decorateCargo } from '../../../models/details/cargo-details';
import { addDetailBox } from '../../../models/details/detail-boxes';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import type { PartOptions, StructurePart } from '../../structures/model/structure-part';
import { NATURE_GEOMETRIES } from './nature-geometries';
import type { NaturePropSpot, NaturePropType } from './nature-prop-types';

interface PieceOptions extends PartOptions {
  /** Drawn only once it has come off. */
  cosmetic?: boolean;
  /** kg as debris. */
  mass?: number;
}

type Recipe = (prop: DestructibleStructure, spot: NaturePropSpot) => void;

const { cylinder, crown, rock } = NATURE_GEOMETRIES;
const WOOD = 0x8c704c;
const METAL = 0x526966;
const LEAVES = 0x698a4c;
const SIDES = [-1, 1] as const;
const REED_SALT = 161337;

/** One piece of a prop; answers the part. */
function piece(
  prop: DestructibleStructure,
  colour: number,
  size: Readonly<Triple>,
  position: Readonly<Triple>,
  { cosmetic = false, mass, ...options }: PieceOptions,
): StructurePart {
  const id = prop.part(colour, size, position, { hp: 18, ...options });
  const part = prop.parts.get(id) as StructurePart;
  part.crushable = part.shape !== undefined;
  part.m.userData.fragmentRole = cosmetic ? 'cosmetic' : 'rubble';
  if (mass) part.m.userData.debrisMass = mass;
  return part;
}

/** A feature that nothing meets and that only shows where the prop breaks. */
const trimming = (tag: string, ...holders: StructurePart[]): PieceOptions => ({
  tag,
  collide: false,
  cosmetic: true,
  supports: holders.map(({ id }) => id),
});

const recipes: Readonly<Record<NaturePropType, Recipe>> = {
  bush(prop) {
    const stem = piece(prop, WOOD, [0.22, 0.75, 0.22], [0, 0.38, 0], { hp: 8, tag: 'stem' });
    for (const [m, colour] of [LEAVES, 0x6c8f4d, 0x6f944e].entries()) {
      const place: Triple = [(m - 1) * 0.58, 0.75 + 0.5 * (m % 2), 0.25 * (m % 2)];
      const options = { ...trimming('foliage', stem), hp: 5, geometry: crown };
      piece(prop, colour, [1.6, 0.9 + 0.12 * m, 1.4], place, options);
    }
  },

  reeds(prop, { seed, x: spotX, z: spotZ }) {
    const random = positionRandom(seed, spotX, spotZ, REED_SALT);
    for (let reed = 0; reed < 5; reed++) {
      const x = (reed - 2) * 0.3;
      const z = (random() - 0.5) * 0.6;
      const y = 1.5 + 0.9 * random();
      const stem = piece(prop, 0x818353, [0.09, y, 0.09], [x, y / 2, z], { hp: 3, tag: 'stem' });
      const options = { ...trimming('seedhead', stem), hp: 3, geometry: cylinder };
      piece(prop, 0x6c513c, [0.22, 0.42, 0.22], [x, y + 0.16, z], options);
    }
  },

  stump(prop) {
    const options = { hp: 30, mass: 100, tag: 'stump', geometry: cylinder };
    const stump = piece(prop, WOOD, [1.35, 1.15, 1.2], [0, 0.5, 0], options);
    piece(prop, 0xc7a676, [1.2, 0.07, 1.09], [0, 1.11, 0], { ...trimming('rings', stump), geometry: cylinder });
    for (let root = 0; root < 3; root++) {
      const turn = 2.1 * root;
      const place: Triple = [0.45 * Math.sin(turn), 0.13, 0.45 * Math.cos(turn)];
      piece(prop, WOOD, [0.32, 0.35, 1.4], place, { hp: 8, tag: 'root', rotation: [0, turn, 0] });
    }
  },

  logs(prop) {
    for (let log = 0; log < 3; log++) {
      const place: Triple = [((log % 2) - 0.5) * 0.65, 0.4 + (log === 2 ? 0.55 : 0), 0];
      const { m } = piece(prop, WOOD, [0.6, 3.6, 0.6], place, {
        geometry: cylinder,
        rotation: [Math.PI / 2, 0, 0],
        hp: 24,
        mass: 140,
        tag: 'log',
        // The third lies on the first.
        supports: log === 2 ? [prop.sequence - 2] : undefined,
      });
      for (const end of SIDES) addDetailBox(m, 0xd2b27f, [0.42, 0.04, 0.42], [0, end * 1.81, 0]);
    }
  },

  boulder(prop) {
    for (const [stone, colour] of [0x938f81, 0x969284, 0x999587].entries()) {
      const size: Triple = [1.25, 1.15 + 0.3 * (stone % 2), 1.3];
      const place: Triple = [(stone - 1) * 0.55, 0.47 + 0.27 * (stone % 2), 0.22 * (stone % 2)];
      const options = { geometry: rock, hp: 45, mass: 200, tag: 'stone', collide: false };
      const part = piece(prop, colour, size, place, options);
      // Round, so that it rolls once it is free, and too hard for tracks.
      const radius = Math.min(...size) / 2;
      part.m.userData.sphereRadius = radius;
      part.shape = new Sphere(radius);
      prop.body.addShape(part.shape, new Vec3(...place), new Quaternion());
    }
  },

  crate(prop) {
    const floor = piece(prop, WOOD, [1.65, 0.15, 1.55], [0, 0.12, 0], { hp: 12, mass: 60, tag: 'floor' });
    const plank = { hp: 12, tag: 'plank', supports: [floor.id] };
    for (const side of SIDES) piece(prop, WOOD, [0.13, 1.3, 1.55], [0.77 * side, 0.78, 0], plank);
    for (const side of SIDES) {
      const { m } = piece(prop, WOOD, [1.4, 1.3, 0.13], [0, 0.78, 0.71 * side], { ...plank, collide: false });
      decorateCargo(m, 'crate');
    }
    const lid = { hp: 12, tag: 'lid', supports: [floor.id], collide: false };
    decorateCargo(piece(prop, 0xa68a61, [1.65, 0.13, 1.55], [0, 1.45, 0], lid).m, 'crate');
  },

  barrel(prop) {
    const options = { geometry: cylinder, hp: 24, mass: 85, tag: 'barrel' };
    const barrel = piece(prop, 0x72826c, [1.2, 1.7, 1.2], [0, 0.91, 0], options);
    decorateCargo(barrel.m, 'barrel');
    for (const level of [0.09, 1.77]) {
      const lid = { ...trimming('lid', barrel), hp: 10, geometry: cylinder };
      piece(prop, 0x9ba38c, [1.25, 0.09, 1.25], [0, level, 0], lid);
    }
  },

  bench(prop) {
    const supports = SIDES.map(
      (side) => piece(prop, METAL, [0.16, 0.9, 0.65], [1.05 * side, 0.46, 0], { hp: 14, tag: 'leg' }).id,
    );
    for (const z of [-0.23, 0.23])
      piece(prop, WOOD, [2.7, 0.16, 0.38], [0, 0.95, z], { hp: 16, tag: 'seat', supports });
    piece(prop, WOOD, [2.7, 0.55, 0.15], [0, 1.5, -0.38], { tag: 'back', supports });
  },

  pot(prop) {
    const pot = piece(prop, 0xb57c53, [1.3, 1.05, 1.3], [0, 0.54, 0], { geometry: cylinder, hp: 10, tag: 'pot' });
    piece(prop, 0x55493b, [1.05, 0.08, 1.05], [0, 1.08, 0], { ...trimming('soil', pot), geometry: cylinder });
    for (const [m, colour] of [0xdbac54, 0xbf6375, 0xd9cf9e].entries()) {
      const x = 0.27 * Math.sin(2.1 * m);
      const z = 0.27 * Math.cos(2.1 * m);
      piece(prop, LEAVES, [0.52, 0.55, 0.52], [x, 1.38, z], { ...trimming('leaf', pot), geometry: crown });
      piece(prop, colour, [0.29, 0.22, 0.29], [x, 1.68, z], { ...trimming('flower', pot), geometry: crown });
    }
  },

  wheelbarrow(prop) {
    const wheel = piece(prop, 0x333d39, [0.7, 0.25, 0.7], [0, 0.4, 1], {
      geometry: cylinder,
      rotation: [0, 0, Math.PI / 2],
      hp: 14,
      mass: 22,
      tag: 'wheel',
    });
    const legs = SIDES.map((side) =>
      piece(prop, METAL, [0.13, 0.7, 0.15], [0.45 * side, 0.4, -0.6], { hp: 12, tag: 'leg' }),
    );
    const supports = [wheel, ...legs].map(({ id }) => id);
    const tray = piece(prop, 0x8a9a72, [1.4, 0.18, 1.7], [0, 0.92, 0.2], { tag: 'tray', supports });
    for (const side of SIDES) {
      const held = { supports: [tray.id] };
      piece(prop, METAL, [0.09, 0.09, 2.4], [0.5 * side, 0.75, -0.25], { ...held, hp: 12, tag: 'handle' });
      piece(prop, 0x8a9a72, [0.12, 0.4, 1.7], [0.66 * side, 1.12, 0.2], { ...held, hp: 10, tag: 'side' });
    }
  },

  sign(prop) {
    const post = piece(prop, WOOD, [0.16, 2.2, 0.16], [0, 1.1, 0], { hp: 12, tag: 'post' });
    const board = { hp: 10, tag: 'sign', supports: [post.id] };
    const { m } = piece(prop, 0xcbb785, [1.8, 0.55, 0.13], [0, 1.9, 0], board);
    addDetailBox(m, METAL, [0.9, 0.055, 0.02], [0, 0, 0.071]);
  },
};

/** Gives a fresh prop its parts. A type that nobody knows becomes a signpost. */
export function assembleProp(prop: DestructibleStructure, spot: NaturePropSpot): void {
  (recipes[spot.type] ?? recipes.sign)(prop, spot);
}
