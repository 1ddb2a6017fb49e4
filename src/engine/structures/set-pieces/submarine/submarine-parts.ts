import type { Mesh } from 'three';
import { addDetailBox, addDetailStrut } from '../../../../models/details/detail-boxes';
import type { DestructibleStructure } from '../../model/destructible-structure';
import { STRUCTURE_GEOMETRIES } from '../../model/structure-geometry';

/** One fifth of the hull, which takes in water where plates are missing. */
export interface Compartment {
  /** Id of its keel frame. */
  frame: number;
  /** Ids of its hull plates. */
  skin: number[];
  /** 0 dry, 1 full. */
  flood: number;
}

const COMPARTMENTS = 5;
const LENGTH = 2.1; // m each
/** Its deck carries the torpedo, under the hatch. */
const LAUNCHER = 3;
const PLATES = 8;
const HULL_RADIUS = 1.7;
const DARK = 0x284b53;
const HULL = [0x4d999d, 0x458f96] as const;

/** The hull's frame: x to the right, y up, z to the bow. */
export function buildSubmarineParts(sub: DestructibleStructure): Compartment[] {
  const compartments = Array.from({ length: COMPARTMENTS }, (_, index) => buildCompartment(sub, index));
  const [stern, aft, , , bow] = compartments.map(({ frame }) => [frame]);

  for (const [end, supports] of [
    [-1, stern],
    [1, bow],
  ] as const) {
    sub.part(HULL[1], [3.65, 1.5, 3.65], [0, 0, 5.95 * end], {
      tag: 'bow',
      hp: 40,
      geometry: STRUCTURE_GEOMETRIES.cone,
      rotation: [(end * Math.PI) / 2, 0, 0],
      supports,
    });
  }
  const sail = sub.part(DARK, [1.35, 1.7, 1.8], [0, 2.2, -1.8], { tag: 'cabin', hp: 40, supports: aft });
  const mast = sub.part(0x93c9c5, [0.22, 1.7, 0.22], [0, 3.7, -1.8], { tag: 'mast', hp: 15, supports: [sail] });
  sub.part(0xffbc5a, [0.8, 0.22, 0.3], [0.3, 4.45, -1.8], { tag: 'sensor', hp: 12, supports: [mast] });
  for (const [z, supports] of [
    [-3.5, stern],
    [3.5, bow],
  ] as const) {
    for (const x of [-2.1, 2.1]) sub.part(0x2b525b, [1.5, 0.12, 1.05], [x, 0.1, z], { tag: 'fin', hp: 22, supports });
  }
  const engine = sub.part(0x344b53, [0.9, 1.1, 0.9], [0, 0, -5.45], { tag: 'engine', hp: 35, supports: stern });
  for (let blade = 0; blade < 3; blade++) {
    sub.part(0xb0a75e, [0.15, 2.4, 0.18], [0, 0, -5.9], {
      tag: 'propeller',
      hp: 14,
      rotation: [0, 0, (blade * Math.PI) / 3],
      supports: [engine],
    });
  }
  return compartments;
}

function buildCompartment(sub: DestructibleStructure, index: number): Compartment {
  const z = (index - (COMPARTMENTS - 1) / 2) * LENGTH;
  const frame = sub.part(DARK, [0.45, 0.45, 2.08], [0, -0.95, z], { tag: 'keel', hp: 65 });
  const skin: number[] = [];
  for (let plate = 0; plate < PLATES; plate++) {
    const turn = (plate * 2 * Math.PI) / PLATES;
    const id = sub.part(
      HULL[(plate % 2) as 0 | 1],
      [0.18, 1.38, 2.04],
      [HULL_RADIUS * Math.cos(turn), HULL_RADIUS * Math.sin(turn), z],
      { tag: 'hullPlate', hp: 28, rotation: [0, 0, turn], supports: [frame] },
    );
    rivet(sub.parts.get(id)?.m as Mesh);
    skin.push(id);
  }
  const deck = sub.part(0x7cbfc0, [1.8, 0.16, 2], [0, 1.72, z], { tag: 'deck', hp: 25, supports: [frame] });
  if (index === LAUNCHER) fitLauncher(sub.parts.get(deck)?.m as Mesh);
  return { frame, skin, flood: 0 };
}

function rivet(plate: Mesh): void {
  for (const y of [-0.5, 0.5]) addDetailBox(plate, 0xacd2c7, [0.04, 0.12, 0.13], [0.11, y, 0.72]);
  addDetailStrut(plate, 0x234751, [0.11, -0.56, -0.85], [0.11, -0.56, 0.85], 0.045);
}

/** A dark well with the torpedo's back in it: what the open hatch lets the player see. */
function fitLauncher(deck: Mesh): void {
  addDetailBox(deck, 0x14252a, [1.7, 0.08, 1.96], [0, 0.07, 0]);
  addDetailBox(deck, 0xff6853, [0.5, 0.16, 1.8], [0, 0.1, 0]);
  addDetailBox(deck, 0xffdf88, [0.54, 0.18, 0.16], [0, 0.1, 0.55]);
}
