import type { Mesh } from 'three';
import type { Triple } from '../../../math/vectors';
import { addDetailBox, addDetailStrut, bakeDetails } from '../../../models/details/detail-boxes';
import { DetailColours, SIDES } from '../../../models/details/detail-colours';
import type { DestructibleStructure } from '../model/destructible-structure';

const { steel, pale, slate, amber } = DetailColours;
const GLASS = 0x8fc3cc;
const CREAM = 0xe4dec1;
const SEAM = 0xa79f84;

/** Belts of the envelope: radius and place along it, m. */
const BELTS = [
  [4.08, -12.16],
  [5.76, -3.8],
  [5.76, 5.7],
  [4.32, 12.92],
] as const;
const GORES = 12;

const trims: Readonly<Record<string, (mesh: Mesh) => void>> = {
  envelope: sewEnvelope,
  gondola: furnishGondola,
  engine: fitEngine,
  propeller: fitPropeller,
  fin: markFin,
};

/** The small things on an airship. They stay with their part, whose drawing nothing else shares. */
export function trimAirship({ parts }: DestructibleStructure): void {
  for (const { tag, m } of parts.values()) {
    trims[tag]?.(m);
    bakeDetails(m);
  }
}

function sewEnvelope(envelope: Mesh): void {
  const corner = ([radius, along]: readonly [number, number], gore: number): Triple => {
    // Half a gore off the ground, as the fabric is cut.
    const turn = (gore * 2 * Math.PI) / GORES;
    return [radius * Math.sin(turn), -radius * Math.cos(turn), along];
  };
  for (const [index, belt] of BELTS.entries()) {
    const next = BELTS[index + 1];
    for (let gore = 0; gore < GORES; gore++) {
      addDetailStrut(envelope, SEAM, corner(belt, gore), corner(belt, gore + 1), 0.16);
      if (next && gore % 3 === 0) addDetailStrut(envelope, SEAM, corner(belt, gore), corner(next, gore), 0.12);
    }
  }
  addDetailBox(envelope, slate, [0.9, 0.9, 0.7], [0, 0, 18.9]);
  addDetailBox(envelope, steel, [0.3, 0.3, 1.6], [0, 0, 19.6]);
}

function furnishGondola(gondola: Mesh): void {
  for (const side of SIDES) {
    const wall = side * 2.16;
    for (let window = 0; window < 4; window++) {
      addDetailBox(gondola, GLASS, [0.08, 0.85, 1.05], [wall, 0.3, 2.35 - 1.4 * window]);
      addDetailBox(gondola, CREAM, [0.12, 0.1, 1.25], [wall, -0.2, 2.35 - 1.4 * window]);
    }
    addDetailBox(gondola, CREAM, [0.06, 0.16, 6.7], [wall, -0.6, 0]);
    addDetailBox(gondola, steel, [0.24, 0.24, 6], [1.3 * side, -1.42, 0]);
    for (const z of [-2, 2]) addDetailBox(gondola, steel, [0.16, 0.3, 0.16], [1.3 * side, -1.2, z]);
    addDetailBox(gondola, amber, [0.5, 0.3, 0.12], [1.5 * side, -0.7, 3.44]);
  }
  for (const x of [-1.3, 0, 1.3]) addDetailBox(gondola, GLASS, [1.1, 1, 0.1], [x, 0.25, 3.42]);
  addDetailBox(gondola, slate, [1.1, 1.7, 0.08], [0, -0.1, -3.42]);
  addDetailBox(gondola, pale, [0.12, 0.12, 0.14], [0.35, -0.1, -3.46]);
}

function fitEngine(engine: Mesh): void {
  addDetailBox(engine, pale, [1.1, 0.8, 0.14], [0, 0, 1.28]);
  addDetailBox(engine, slate, [0.8, 0.55, 0.08], [0, 0, 1.36]);
  addDetailBox(engine, slate, [0.3, 0.3, 0.8], [0, 0.25, -1.5]);
  for (const side of SIDES) {
    for (let slit = 0; slit < 3; slit++)
      addDetailBox(engine, slate, [0.06, 0.5, 0.14], [0.71 * side, 0, 0.5 - 0.4 * slit]);
  }
}

/** The second pair of blades, and the boss that holds them. */
function fitPropeller(blades: Mesh): void {
  addDetailBox(blades, 0x91a9ac, [2.8, 0.06, 0.2], [0, 0, 0]);
  addDetailBox(blades, amber, [0.4, 0.4, 0.36], [0, 0, 0.08]);
  for (const end of SIDES) {
    addDetailBox(blades, CREAM, [0.08, 0.35, 0.22], [0, 1.24 * end, 0]);
    addDetailBox(blades, CREAM, [0.35, 0.08, 0.22], [1.24 * end, 0, 0]);
  }
}

/** A hinge line and bright ends. */
function markFin(fin: Mesh): void {
  const { x, y, z } = fin.scale;
  addDetailBox(fin, slate, [x > 1 ? x : x + 0.06, y > 1 ? y : y + 0.06, 0.12], [0, 0, -0.22 * z]);
  for (const end of SIDES) {
    if (x > 1) addDetailBox(fin, 0xc06149, [0.9, y + 0.05, z + 0.04], [end * (x / 2 - 0.45), 0, 0]);
    else if (end > 0) addDetailBox(fin, 0xc06149, [x + 0.05, 0.9, z + 0.04], [0, y / 2 - 0.45, 0]);
  }
}
