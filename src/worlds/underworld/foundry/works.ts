/*
 * Builds the destructible scenery of the works: gantry, fuel stores, stock racks and pump house. A
 * builder sets up a structure at its spot in the world, then adds parts in coordinates local to
 * that spot. Load-bearing parts come first, because the ids that `part` returns are handed to
 * later parts as `supports`. Trim is attached to one part and is given no hp of its own. `batch()`
 * follows once the parts are in, and the fuel stores also hand back their tank ids.
 */
import { CylinderGeometry } from 'three';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import { DestructibleStructure, PartTrim, STRUCTURE_GEOMETRIES } from '../../../engine/library';
import type { PointXZ } from '../../../math/vectors';
import { SIDES } from '../../../models/details/detail-colours';
import { hangSign } from '../view/hung-sign';
import { type MakeCanvas, paintSign } from '../view/signs';
import { Paints } from './paints';
import { hoop, rivetColumn, truss } from './trim';

/** It blows up, once, when either of its tanks is gone. */
export interface FuelStore {
  readonly structure: DestructibleStructure;
  /** Ids of the tanks. */
  readonly cores: readonly number[];
  /**
   * The one writable field: it starts false and holds the state that limits the store to a single
   * blast.
   */
  triggered: boolean;
}

const FUEL_STORES = [
  [-20, -19],
  [61, -35],
  [-73, -49],
] as const;
/** x, z and yaw. */
const STOCK_RACKS = [
  [-18, -63, 0.3],
  [30, -43, -0.2],
  [-78, 20, 0.7],
  [57, 28, -0.35],
  [-48, 98, 0.15],
] as const;
const CRATES = [Paints.rust, Paints.teal, Paints.ochre, Paints.darkRust];
const FUEL_RED = 0xa8442e;

/**
 * One unit wide and high, so a part's size gives its real measures: [3.4, 4.5, 3.4] makes a tank
 * of radius 1.7 and height 4.5.
 */
const tenSided = new CylinderGeometry(0.5, 0.5, 1, 10);

/** The span over the whole works, with their name on it. */
export function buildGantry(ctx: StructureContext, makeCanvas: MakeCanvas): DestructibleStructure {
  const name = 'ПРОЛЁТ ЗАВОДА ОБРУШЕН';
  const gantry = new DestructibleStructure(ctx, { x: 0, y: 0, z: 23, kind: 'underworld-gantry', name, reward: 150 });
  const supports = [-62, 60].flatMap((x) =>
    [-12, 12].map((z) => {
      const id = gantry.part(Paints.iron, [1.4, 19, 1.4], [x, 9.5, z], { hp: 100, tag: 'support' });
      const trim = new PartTrim(gantry, id).box(Paints.concrete, [3.2, 0.8, 3.2], [x, 0.3, z]);
      // `Math.sign` turns both braces inward: from x -62 to -56 on one side, from 60 to 54 on the
      // other.
      rivetColumn(trim.strut(Paints.rust, [x, 12, z], [x - 6 * Math.sign(x), 18.6, z], 0.6));
      return id;
    }),
  );
  // At 125 long a beam spans x -62.5 to 62.5, just past the posts. It lists all four posts as
  // supports, not just the two in its own row.
  const beams = [-12, 12].map((z) => {
    const id = gantry.part(Paints.darkRust, [125, 1.4, 1.4], [0, 19, z], { hp: 110, tag: 'beam', supports });
    truss(new PartTrim(gantry, id).railing(Paints.ochre, [-62, 19.7, z], [62, 19.7, z], 1.4), 3);
    return id;
  });
  // Eleven ties, 12 apart. At 26 deep they reach z -13 to 13, one beyond the beams' centre lines,
  // and they too depend on the posts.
  for (let x = -60; x <= 60; x += 12) gantry.part(Paints.iron, [0.7, 0.8, 26], [x, 20, 0], { hp: 50, supports });
  gantry.batch();
  // Pixels and size have nearly the same proportions, 6.4 and about 6.36 to 1, so the lettering is
  // hardly stretched. Change one with the other.
  const sign = paintSign(makeCanvas, {
    pixels: [1024, 160],
    size: [35, 5.5],
    ground: '#344148',
    lines: [{ text: 'НИЖНИЙ ПЕРЕДЕЛ', colour: '#e9b87a', font: 'bold 64px sans-serif', y: 103 }],
  });
  // Just before the beam, whose flanges would run through the letters.
  hangSign(gantry, beams[0]!, sign, [0, 17, -13]);
  return gantry;
}

export function buildFuelStores(ctx: StructureContext): FuelStore[] {
  return FUEL_STORES.map(([x, z]) => {
    const name = 'ТОПЛИВО ВЗОРВАЛОСЬ';
    const structure = new DestructibleStructure(ctx, { x, y: 0, z, kind: 'foundry-fuel', name, reward: 80 });
    const cores = SIDES.map((side) => {
      const across = 2.2 * side;
      const geometry = tenSided;
      const tank = structure.part(FUEL_RED, [3.4, 4.5, 3.4], [across, 2.25, 0], { geometry, hp: 58, tag: 'fuel' });
      // The bands are 0.15 wider than the tank, so they stand 0.075 proud of it. They are parts
      // with hp of their own, supported by the tank.
      for (const y of [0.8, 3.5]) {
        structure.part(Paints.soot, [3.55, 0.22, 3.55], [across, y, 0], { geometry, hp: 15, supports: [tank] });
      }
      const trim = new PartTrim(structure, tank).box(Paints.iron, [1.2, 0.4, 1.2], [across, 4.7, 0]);
      // At side 1 the pipe runs from x 2.3 to -0.1, so it and its mirror image meet in the middle.
      trim
        .box(Paints.steel, [0.35, 0.7, 0.35], [across, 5.1, 0])
        .box(Paints.steel, [2.4, 0.35, 0.35], [across / 2, 5.4, 0]);
      hoop(trim, Paints.ochre, 2.15, 0.8, 0.02);
      return tank;
    });
    return { structure: structure.batch(), cores, triggered: false };
  });
}

export function buildStockRacks(ctx: StructureContext): void {
  for (const [index, [x, z, yaw]] of STOCK_RACKS.entries()) {
    const name = 'СКЛАД РАЗОБРАН';
    const rack = new DestructibleStructure(ctx, { x, y: 0, z, yaw, kind: 'foundry-stock', name, reward: 50 });
    const supports = SIDES.map((side) => {
      // The post's top is at 4. The shelf half fixed to it also ends there, and reaches from x 0
      // to 5.9 at side 1.
      const id = rack.part(Paints.iron, [1, 4, 2], [5 * side, 2, 0], { hp: 55, tag: 'support' });
      const trim = new PartTrim(rack, id).hazard([5 * side, 0, 0], [5 * side, 2.2, 0], 1.1, 2.1);
      trim
        .box(Paints.darkRust, [5.9, 0.4, 4.3], [2.95 * side, 3.8, 0])
        .box(Paints.concrete, [1.8, 0.3, 3.4], [5 * side, 0.1, 0]);
      trim.strut(Paints.rust, [4.8 * side, 1.8, 0], [2.6 * side, 3.7, 0], 0.35);
      return id;
    });
    // Centres at -4.2, -1.4, 1.4 and 4.2 leave 0.2 between crates 2.6 wide. Their undersides are
    // at 5.25 - 1.25 = 4, flush with the shelf.
    for (let crate = 0; crate < 4; crate++) {
      // The rack's index shifts the colours: rack 0 begins with rust, rack 1 with teal.
      const colour = CRATES[(crate + index) % CRATES.length]!;
      rack.part(colour, [2.6, 2.5, 4], [2.8 * (crate - 1.5), 5.25, 0], { hp: 48, tag: 'cargo', supports });
    }
    rack.batch();
  }
}

/** Two water towers beside the sluice. */
export function buildPumpHouse(ctx: StructureContext, sluice: PointXZ): DestructibleStructure {
  // This offset puts the sluice at local (17, 3). The main's last strut is laid out for that and
  // ends at (15, 3), so the two must change together.
  const place = { x: sluice.x - 17, y: 0, z: sluice.z - 3 };
  const pump = new DestructibleStructure(ctx, {
    ...place,
    kind: 'foundry-pump',
    name: 'НАСОСНАЯ РАЗОБРАНА',
    reward: 100,
  });
  const supports = SIDES.map((side) => {
    const id = pump.part(Paints.iron, [1.2, 8, 1.2], [4 * side, 4, 0], { hp: 70, tag: 'support' });
    const trim = new PartTrim(pump, id).box(Paints.concrete, [3, 0.6, 3], [4 * side, 0.2, 0]);
    // Each brace climbs from its own post to the opposite one, so the pair crosses at y 4.2.
    rivetColumn(trim.strut(Paints.rust, [4 * side, 1, 0], [-4 * side, 7.4, 0], 0.3));
    return id;
  });
  for (const side of SIDES) {
    const options = { geometry: STRUCTURE_GEOMETRIES.cylinder, hp: 125, tag: 'tank', supports };
    // The tank fills y 7.5 to 22.5, so the hoops' heights must stay within that.
    const trim = new PartTrim(pump, pump.part(Paints.teal, [6, 15, 6], [4 * side, 15, 0], options));
    for (const y of [9, 13, 17, 22.3]) hoop(trim, Paints.darkRust, y, 0.45);
    hoop(trim, Paints.cream, 20, 1.1, 0.02);
    trim.box(Paints.iron, [2, 0.8, 2], [4 * side, 22.9, 0]).box(Paints.steel, [4, 0.7, 0.7], [2 * side, 23.4, 0]);
  }
  const beam = new PartTrim(
    pump,
    pump.part(Paints.darkRust, [18, 0.8, 3], [0, 8, 0], { hp: 70, tag: 'beam', supports }),
  );
  // The main that feeds the sluice.
  beam.strut(Paints.steel, [7, 8.9, 0.8], [11, 8.9, 1.6], 1).strut(Paints.steel, [10.7, 9, 1.5], [15, 6, 3], 1);
  return pump.batch();
}
