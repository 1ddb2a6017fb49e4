/*
 * Adds small boxes and struts to the parts of a structure that is already built. decorateStructure
 * looks up the tag of each part in one table and runs the decorator found there, which reads
 * mesh.scale as the full size of the part and measures its offsets from the middle. The scales
 * must therefore be final before the call. The decorators share no state, and once the last part
 * is done all the meshes go into one FittingsBatch.
 */
import type { Mesh, Object3D } from 'three';
import type { Triple } from '../../math/vectors';
import { decorateCargo } from './cargo-details';
import { addDetailBox, addDetailStrut } from './detail-boxes';
import { DetailColours, SIDES, shadeOf } from './detail-colours';
import { FittingsBatch } from './fittings-batch';
import { decorateEquipment, decorateRoof, decorateTrunk, decorateVessel, decorateWindow } from './part-details';
import { decorateSurface } from './surface-details';

/** What the decorators read of a destructible structure. */
interface DecoratedStructure {
  g: Object3D;
  kind: string;
  parts: ReadonlyMap<number, { m: Mesh; tag?: string }>;
}

type Decorator = (mesh: Mesh, tag: string, kind: string) => void;

const { steel, pale, amber } = DetailColours;
/**
 * Upper limit for the distance between neighbours: a side of 12 m gets ceil(12 / 5) = 3 gaps of 11
 * / 3 = 3.67 m.
 */
const PILE_SPACING = 5; // m
const PILE_LENGTH = 4.5; // m
const CORNERS = [
  [-1, -1],
  [-1, 1],
  [1, -1],
  [1, 1],
] as const;

/**
 * Each pane reaches from 0.05 to 0.42 of the width, which leaves a gap in the middle, and its post
 * at 0.43 covers the outer edge. Both sit on the -z face.
 */
const glazeBridge: Decorator = (mesh) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  for (const side of SIDES) {
    addDetailBox(mesh, 0x82bdc7, [0.37 * sx, 0.15 * sy, 0.06], [0.235 * side * sx, 0.26 * sy, -sz / 2 - 0.033]);
    addDetailBox(mesh, pale, [0.07, 0.16 * sy, 0.075], [0.43 * side * sx, 0.26 * sy, -sz / 2 - 0.037]);
  }
};

/**
 * Small vessels stay plain, because decorateVessel has no lower limit of its own and part of its
 * lug and plate sizes are fixed.
 */
const bandVessel: Decorator = (mesh, tag) => {
  const { x, y, z } = mesh.scale;
  if (x > 0.7 && y > 1 && z > 0.7) decorateVessel(mesh, tag);
};

/** Collars, and a ladder on the tall thin ones; nobody climbs the corner of a house. */
const collarColumn: Decorator = (mesh, _tag, kind) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  if (sy <= 2) return;
  for (const end of SIDES) addDetailBox(mesh, pale, [sx + 0.15, 0.09, sz + 0.15], [0, end * 0.43 * sy, 0]);
  // The ladder needs a column over 8 high and under 2 wide.
  if (sy <= 8 || sx >= 2 || kind === 'house') return;
  // A column 9 high gets floor(8.18) = 8 rungs, from -0.35 to 0.2625 of its height; from about 11
  // upwards the count stays at 10 and the rungs move apart.
  const rungs = Math.min(10, Math.floor(sy / 1.1));
  for (let j = 0; j < rungs; j++) {
    addDetailBox(mesh, steel, [sx + 0.3, 0.06, 0.11], [0, (-0.35 + (0.7 * j) / rungs) * sy, 0.53 * sz]);
  }
  for (const side of SIDES) {
    // The side rails run from -0.43 to 0.37 of the height, so they reach past the lowest and the
    // highest rung.
    addDetailBox(mesh, steel, [0.07, 0.8 * sy, 0.14], [side * (sx / 2 + 0.15), -0.03 * sy, 0.53 * sz]);
  }
};

/** Piles that lie in the ground until a crater bares them: without them the building would hang over it. */
const pileFoundation: Decorator = (mesh, tag, kind) => {
  // The table holds one decorator per tag, so the corner plates of a foundation have to be asked
  // for here. plateDeck is declared further down, which works because this body runs after the
  // module has been evaluated.
  plateDeck(mesh, tag, kind);
  const { x: sx, y: sy, z: sz } = mesh.scale;
  // Numbers of gaps, not of piles. A positive size makes both at least 1, as the remainder and the
  // divisions below need.
  const [across, along] = [Math.ceil(sx / PILE_SPACING), Math.ceil(sz / PILE_SPACING)];
  const colour = shadeOf(mesh, 0.9);
  for (let i = 0; i <= across; i++) {
    // Piles stand along the edge alone: the first and last row step by 1, the rows between jump
    // from one end to the other. A base of 12 by 8 has 3 by 2 gaps and gets 3 + 2 + 2 + 3 = 10
    // piles.
    for (let j = 0; j <= along; j += i % across === 0 ? 1 : along) {
      // The top of a pile meets the underside of the base at -sy / 2. Taking 1 off the length
      // keeps the outer faces 0.1 inside the edge: with sx = 12 the last centre is at 5.5 and its
      // face at 5.9.
      const position: Triple = [(i / across - 0.5) * (sx - 1), -(sy + PILE_LENGTH) / 2, (j / along - 0.5) * (sz - 1)];
      addDetailBox(mesh, colour, [0.8, PILE_LENGTH, 0.8], position);
    }
  }
};

const plateDeck: Decorator = (mesh, tag) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  if (sx <= 2 || sz <= 2) return;
  const isHatch = tag === 'hatch';
  for (const [across, along] of CORNERS) {
    // The plate is 0.04 thick, so a centre 0.022 up leaves its underside just clear of the top
    // face and the two surfaces don't flicker.
    const position: Triple = [across * 0.4 * sx, sy / 2 + 0.022, along * 0.4 * sz];
    addDetailBox(mesh, isHatch ? amber : steel, [0.22, 0.04, 0.22], position);
  }
  if (!isHatch) return;
  addDetailBox(mesh, steel, [0.8 * sx, 0.075, 0.07], [0, sy / 2 + 0.04, 0]);
  // Both blocks lie towards +x; the sign mirrors them along z alone.
  for (const side of SIDES) addDetailBox(mesh, pale, [0.6, 0.15, 0.25], [0.4 * sx, sy / 2 + 0.06, 0.31 * side * sz]);
};

/** A waist line that follows the taper of the hull, and four steps below it. */
const lineHull: Decorator = (mesh) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  const convex = mesh.userData.convex as { vertices: readonly unknown[] } | undefined;
  // Eight vertices are taken as the sign of a tapered hull; without convex data, or with another
  // count, the sides are treated as parallel.
  const isTapered = convex?.vertices.length === 8;
  for (const side of SIDES) {
    // Half the width falls evenly from 0.5 of sx at the back to 0.18 at the front. With sx = 3 the
    // line starts at 1.458 and ends at 0.632, including the 0.025 by which it stands off the hull.
    // As the fall is even, one straight strut can follow it.
    const sideAt = (z: number) => side * (sx * (isTapered ? 0.5 - 0.32 * (z / sz + 0.5) : 0.5) + 0.025);
    const aft = -0.43 * sz;
    const fore = 0.43 * sz;
    addDetailStrut(mesh, pale, [sideAt(aft), 0.2 * sy, aft], [sideAt(fore), 0.2 * sy, fore], 0.06);
    for (let j = 0; j < 4; j++) {
      const z = 0.2 * sz * (j - 1.5);
      addDetailBox(mesh, steel, [0.065, 0.075, 0.1], [sideAt(z), -0.25 * sy, z]);
    }
  }
};

const railBoat: Decorator = (mesh) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  for (const side of SIDES) addDetailBox(mesh, pale, [0.08, 0.09, 0.9 * sz], [0.46 * side * sx, 0.46 * sy, 0]);
};

const stripeWing: Decorator = (mesh, tag) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  const colour = tag === 'rotor' ? amber : pale;
  for (const side of SIDES) {
    // The lower limit keeps the stripe visible on parts narrower than 0.25, where 0.12 of the
    // width would be less than 0.03.
    addDetailBox(mesh, colour, [Math.max(0.03, 0.12 * sx), 0.025, 0.73 * sz], [0.36 * side * sx, sy / 2 + 0.016, 0]);
  }
};

const bandSensor: Decorator = (mesh) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  // The bands are narrower than the part but 0.02 deeper, so they show on the front and back and
  // stay buried at the sides.
  for (const side of SIDES) addDetailBox(mesh, steel, [0.91 * sx, 0.045, sz + 0.02], [0, 0.31 * side * sy, 0]);
};

/**
 * Six bolts, 60 degrees apart, on the +y face, so the axle is taken to lie along the part's own y.
 */
const boltWheel: Decorator = (mesh) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  for (let j = 0; j < 6; j++) {
    const turn = (j * Math.PI) / 3;
    const position: Triple = [0.3 * sx * Math.sin(turn), sy / 2 + 0.035, 0.3 * sz * Math.cos(turn)];
    addDetailBox(mesh, pale, [0.08 * sx, 0.06, 0.08 * sz], position);
  }
};

/** Distance from the axis and height of the spokes behind a dish, as fractions of its size. */
const flatDishProfile = [
  [0.12, -0.26],
  [0.32, -0.08],
  [0.48, 0.18],
] as const;
const deepDishProfile = [
  [0.16, -0.38],
  [0.34, -0.08],
  [0.49, 0.48],
] as const;

/**
 * Each of the eight spokes is two struts that share the middle point, which gives the bend. Reach
 * is scaled by sx and sz separately, so the spokes also fit an oval dish.
 */
const spokeDish: Decorator = (mesh, _tag, kind) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  const [inner, middle, outer] = kind === 'big-radar' ? flatDishProfile : deepDishProfile;
  for (let j = 0; j < 8; j++) {
    const turn = (j * Math.PI) / 4;
    const at = ([reach, height]: readonly [number, number]): Triple => [
      reach * sx * Math.sin(turn),
      height * sy,
      reach * sz * Math.cos(turn),
    ];
    addDetailStrut(mesh, steel, at(inner), at(middle), 0.075);
    addDetailStrut(mesh, steel, at(middle), at(outer), 0.075);
  }
};

const clampPost: Decorator = (mesh) => {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  for (const side of SIDES) {
    // Clamps shrink with thin parts: a post 0.2 wide gets one of 0.12, and from about 0.27 the
    // width stays at 0.16.
    const size: Triple = [Math.min(0.16, 0.6 * sx), Math.min(0.12, 0.18 * sy), 0.035];
    addDetailBox(mesh, steel, size, [0, 0.32 * side * sy, sz / 2 + 0.018]);
  }
};

/**
 * Makes one map entry per tag. Tags must be split by single spaces, and a tag listed twice would
 * keep the later decorator.
 */
const tagged = (tags: string, decorate: Decorator): [string, Decorator][] =>
  tags.split(' ').map((tag) => [tag, decorate]);

/** What a part shows follows from its tag alone; parts with any other tag stay plain. */
const decorators = new Map<string, Decorator>([
  ...tagged('wall back booth', (mesh, _tag, kind) => {
    // The panels of a house are too small for courses of their own: it is trimmed as a whole.
    if (kind !== 'house') decorateSurface(mesh, 'stone');
  }),
  ...tagged('cladding panel gate', (mesh, _tag, kind) =>
    decorateSurface(mesh, kind.includes('fence') ? 'wood' : 'rib'),
  ),
  ...tagged('window cockpit control', decorateWindow),
  ...tagged('roof', decorateRoof),
  ...tagged('bridge', glazeBridge),
  ...tagged('cabin cabinet pump drive engine turret barrierMotor', decorateEquipment),
  ...tagged('tank core upper rocket nuclearCore nose warhead fairing funnel', bandVessel),
  ...tagged('trunk root branch log beam', decorateTrunk),
  ...tagged('column support towerSupport mast', collarColumn),
  ...tagged('hatch deck platform', plateDeck),
  ...tagged('foundation', pileFoundation),
  ...tagged('cargo cargoBand', (mesh) => decorateCargo(mesh, 'crate')),
  ...tagged('fuselage hull', lineHull),
  ...tagged('boat', railBoat),
  ...tagged('wing tail saucer rotor', stripeWing),
  ...tagged('antenna aaCell sensor searchlight', bandSensor),
  ...tagged('wheel', boltWheel),
  ...tagged('dish', spokeDish),
  ...tagged('post rail brace frame crane barrel fin track ridge gutter crossbar pulley rib feed lamp', clampPost),
]);

/** Gives every part of a finished structure its small features, drawn together until a part breaks away. */
export function decorateStructure({ g, kind, parts }: DecoratedStructure): FittingsBatch {
  const meshes: Mesh[] = [];
  for (const { m, tag = '' } of parts.values()) {
    // A part without a tag counts as '', which has no entry, so nothing is added to it.
    decorators.get(tag)?.(m, tag, kind);
    meshes.push(m);
  }
  // Built after the loop, when the details have been added. Plain parts are handed over as well.
  return new FittingsBatch(g, meshes);
}
