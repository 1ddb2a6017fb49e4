/*
 * Builds the shed as one destructible structure whose parts name the ids of the parts that carry
 * them: foundations carry columns, columns carry beams, walls, panes and the crane rail, and a
 * beam carries its roof panels. The columns come first, since later steps pick supports from their
 * list by position. Trim hangs on a part through `PartTrim` and names no supports of its own.
 * `batch` closes the build.
 */
import type { StructureContext } from '../../../engine/contracts/structure-context';
import { DestructibleStructure, PartTrim } from '../../../engine/library';
import { SIDES } from '../../../models/details/detail-colours';
import type { HallSite } from '../layout/underworld-layout';
import { Paints } from './paints';
import { rivetColumn, truss } from './trim';

interface Column {
  id: number;
  x: number;
  z: number;
}

/** Sooty glass with the furnace's light on it. */
const WINDOW = { colour: 0x3a3028, glow: 0.34, glowColour: 0xf08a3a };

/** An open shed over a furnace: six columns, a roof in two halves, and low walls with windows along its sides. */
export function buildHall(ctx: StructureContext, site: HallSite): DestructibleStructure {
  const { x, z, width, depth, height } = site;
  const hall = new DestructibleStructure(ctx, {
    x,
    y: 0,
    z,
    kind: 'foundry-hall',
    name: 'ЦЕХ ЛИШИЛСЯ КРЫШИ',
    reward: 180,
  });
  // Two rows of three, at x = ±width / 2 and z = -depth / 2, 0 and depth / 2. `addSide` and
  // `addCraneRail` compare these coordinates with `===`, so the formulas there must match the ones
  // here.
  const columns = SIDES.flatMap((side) =>
    [-1, 0, 1].map((row) => addColumn(hall, (side * width) / 2, (row * depth) / 2, height)),
  );
  for (const half of SIDES) addRoofHalf(hall, site, columns, half);
  for (const side of SIDES) addSide(hall, site, columns, side);
  addCraneRail(hall, site, columns);
  return hall.batch();
}

const idsOf = (columns: readonly Column[], holds: (column: Column) => boolean) =>
  columns.filter(holds).map(({ id }) => id);

function addColumn(hall: DestructibleStructure, x: number, z: number, height: number): Column {
  const supports = [hall.part(Paints.concrete, [3, 0.7, 3], [x, 0.35, z], { hp: 110, tag: 'foundation' })];
  const id = hall.part(Paints.iron, [1.1, height, 1.1], [x, height / 2, z], { hp: 72, tag: 'support', supports });
  const trim = new PartTrim(hall, id);
  rivetColumn(trim);
  // A knee brace towards the hall's middle line.
  trim.strut(Paints.rust, [x, height - 4.5, z], [x - 4 * Math.sign(x), height + 0.4, z], 0.45);
  hall.part(Paints.ochre, [1.2, 1.2, 1.2], [x, 2, z], { hp: 25, tag: 'mark', supports });
  return { id, x, z };
}

function addRoofHalf(hall: DestructibleStructure, site: HallSite, columns: readonly Column[], half: number): void {
  const { width, depth, height } = site;
  const z = (half * depth) / 4;
  // Takes the middle row and this half's outer row. With depth 40 and half 1, z is 10 and the
  // limit 10.1, so the rows at 0 and 20 match: four ids, one more than `need`. The 0.1 absorbs
  // rounding, and the middle row serves both halves.
  const supports = idsOf(columns, (column) => Math.abs(column.z - z) <= depth / 4 + 0.1);
  const beam = hall.part(Paints.rust, [width + 2, 1.2, 1.3], [0, height, z], {
    hp: 90,
    tag: 'beam',
    supports,
    need: 3,
  });
  const beamTrim = new PartTrim(hall, beam);
  truss(beamTrim, 2.6);
  for (const side of SIDES) beamTrim.box(Paints.darkRust, [1.2, 1.3, depth / 2], [(side * width) / 2, height + 0.1, z]);

  const span = (width + 2) / 4;
  for (let panel = 0; panel < 4; panel++) {
    const x = (panel - 1.5) * span;
    // Remainder 0 gives the rusty colour. For site id 0 that is panels 0 and 3 in one half and
    // panel 1 in the other.
    const colour = (panel + site.id + half + 1) % 3 ? Paints.teal : Paints.darkRust;
    const options = { hp: 45, tag: 'roof', supports: [beam] };
    const id = hall.part(colour, [span - 0.12, 0.55, depth / 2 - 0.15], [x, height + 1, z], options);
    const trim = new PartTrim(hall, id);
    // A ribbed apron at the open end, stepped up to the middle like a gable.
    const rise = panel % 3 ? 3.6 : 2.2;
    const edge = (half * depth) / 2;
    trim.box(colour, [span - 0.12, rise, 0.2], [x, height + rise / 2 - 0.3, edge]);
    trim.box(Paints.soot, [span, 0.3, 0.6], [x, height + rise - 0.2, edge]);
    for (let rib = -2; rib <= 2; rib++) {
      trim.box(Paints.iron, [0.22, rise, 0.4], [x + (rib * span) / 5, height + rise / 2 - 0.3, edge]);
    }
    for (const purlin of SIDES)
      trim.box(Paints.soot, [0.3, 0.4, depth / 2], [x + (purlin * span) / 4, height + 0.55, z]);
  }
}

function addSide(
  hall: DestructibleStructure,
  { width, depth }: HallSite,
  columns: readonly Column[],
  side: number,
): void {
  const x = (side * width) / 2;
  const bay = depth / 3;
  for (const z of [-bay, 0, bay]) {
    // The strict `<` matters. With depth 30 the bays lie at -10, 0 and 10 and the columns at -15,
    // 0 and 15: an end bay gets two columns, the middle bay just the centre one, as 15 < 15 fails.
    const supports = idsOf(columns, (column) => column.x === x && Math.abs(column.z - z) < depth / 2);
    const wall = hall.part(Paints.brick, [0.6, 3.4, bay - 0.3], [x, 1.7, z], { hp: 45, tag: 'wall', supports });
    new PartTrim(hall, wall).box(Paints.concrete, [0.9, 0.3, bay - 0.2], [x, 3.5, z]);

    const { colour, ...glow } = WINDOW;
    const pane = hall.part(colour, [0.35, 4, bay - 0.6], [x, 10, z], { hp: 24, tag: 'window', supports, ...glow });
    const frame = new PartTrim(hall, pane);
    frame.box(Paints.iron, [0.6, 0.5, bay], [x, 7.8, z]).box(Paints.soot, [0.45, 0.14, bay - 0.6], [x, 10, z]);
    for (let bar = -3; bar <= 3; bar++) frame.box(Paints.soot, [0.47, 4, 0.2], [x, 10, z + (bar * (bay - 0.6)) / 6]);
    for (let dead = 0; dead < 3; dead++) {
      // Picks three different columns out of six, shifted by the pane's id so that windows differ.
      // For an id divisible by 6 they are 0, 5 and 2, which gives offsets of -2.5, 2.5 and -0.5
      // cells.
      const cell = (((2 * dead * dead + 3 * dead + pane) % 6) - 2.5) * ((bay - 0.6) / 6);
      // At 0.39 it is thicker than the glass (0.35) and thinner than the bars (0.47), so a dead
      // cell covers the pane and leaves the bars visible.
      frame.box(dead ? Paints.darkRust : Paints.soot, [0.39, 2, (bay - 0.6) / 6], [x, dead % 2 ? 9 : 11, z + cell]);
    }
    for (const way of SIDES) {
      frame.strut(Paints.darkRust, [x, 7.6, z - (way * bay) / 2], [x, 3.6, z + (way * bay) / 2], 0.25);
    }
    hall.part(Paints.iron, [0.45, 0.35, bay], [x, 12.2, z], { hp: 28, supports });
  }
  // Five rungs, 1 m outside the wall line. The 2 m uprights equal the step in y, so they join into
  // one rail.
  for (let y = 5; y <= 13; y += 2) {
    const rung = hall.part(Paints.ochre, [0.32, 0.18, 4], [x + side, y, 0], { hp: 20, tag: 'ladder' });
    const trim = new PartTrim(hall, rung).box(Paints.iron, [1, 0.16, 0.3], [x + side / 2, y, 0]);
    for (const end of SIDES) trim.box(Paints.iron, [0.2, 2, 0.2], [x + side, y, 1.9 * end]);
  }
}

/** With a trolley and its ladle hook, off to one side so that the furnace stays in view. */
function addCraneRail(hall: DestructibleStructure, { width, depth }: HallSite, columns: readonly Column[]): void {
  const z = -depth / 2;
  // An exact match with the row at -depth / 2, hence two columns.
  const supports = idsOf(columns, (column) => column.z === z);
  const rail = hall.part(Paints.ochre, [width + 1, 0.8, 0.8], [0, 15, z], { hp: 60, tag: 'beam', supports });
  const x = 0.27 * width;
  const trim = new PartTrim(hall, rail).box(Paints.soot, [2.6, 1.5, 1.6], [x, 14.6, z]);
  for (const side of SIDES) trim.strut(Paints.steel, [x + 0.6 * side, 14, z], [x + 0.2 * side, 10.6, z], 0.12);
  trim.hazard([x - 0.6, 10.2, z], [x + 0.6, 10.2, z], 0.9, 0.6).box(Paints.steel, [0.3, 1, 0.3], [x, 9.3, z]);
  trim.box(Paints.steel, [0.9, 0.3, 0.3], [x + 0.3, 8.8, z]);
}
