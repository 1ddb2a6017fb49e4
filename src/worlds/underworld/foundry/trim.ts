import { Color } from 'three';
import type { PartTrim } from '../../../engine/library';
import type { Triple } from '../../../math/vectors';
import { addDetailBox } from '../../../models/details/detail-boxes';
import { SIDES } from '../../../models/details/detail-colours';
import { Paints } from './paints';

const COURSE = 0.62; // m
const JOINT = 0.07; // m
const BRICK_SHADES = [1, 0.72, 1.22, 0.86, 1.08, 0.6, 0.94];
const ROUND_SIDES = 12;
const STRIPES = 3; // m, at a column's foot

/** A block laid in courses, each brick in a shade of its own and sootier towards the top. */
export function brickwork(trim: PartTrim, [width, height, depth]: Triple, [x, y, z]: Triple): void {
  trim.box(Paints.soot, [width - 2 * JOINT, height, depth - 2 * JOINT], [x, y, z]);
  const courses = Math.round(height / COURSE);
  for (let course = 0; course < courses; course++) {
    // Every other course has one joint more, so that joints don't stand over one another.
    const across = Math.max(1, Math.round(width / 1.6)) + (course % 2);
    const along = Math.max(1, Math.round(depth / 1.6)) + 1 - (course % 2);
    const size: Triple = [width / across - JOINT, height / courses - JOINT, depth / along - JOINT];
    const level = y + ((course + 0.5) / courses - 0.5) * height;
    for (let i = 0; i < across; i++) {
      for (let j = 0; j < along; j += i % (across - 1 || 1) === 0 ? 1 : Math.max(1, along - 1)) {
        const shade = BRICK_SHADES[(3 * course + 2 * i + 5 * j) % BRICK_SHADES.length]! * (1 - 0.035 * level);
        const place: Triple = [x + ((i + 0.5) / across - 0.5) * width, level, z + ((j + 0.5) / along - 0.5) * depth];
        trim.box(new Color(Paints.brick).multiplyScalar(shade), size, place);
      }
    }
  }
}

/** A band round an upright cylinder, at a height of the structure's frame. */
export function hoop({ mesh }: PartTrim, colour: number, y: number, height: number, proud = 0.1): void {
  const reach = mesh.scale.x / 2 + proud / 2;
  const length = 2 * (reach + proud / 2) * Math.tan(Math.PI / ROUND_SIDES);
  for (let side = 0; side < ROUND_SIDES; side++) {
    const turn = ((side + 0.5) * 2 * Math.PI) / ROUND_SIDES;
    const place: Triple = [reach * Math.sin(turn), y - mesh.position.y, reach * Math.cos(turn)];
    addDetailBox(mesh, colour, [length, height, proud + 0.12], place, [0, turn, 0]);
  }
}

/** Makes a riveted column of an upright box: corner angles, splice plates, and hazard stripes at its foot. */
export function rivetColumn(trim: PartTrim): void {
  const { position, scale } = trim.mesh;
  const { x, y, z } = position;
  const foot = y - scale.y / 2;
  for (const across of SIDES) {
    for (const along of SIDES) {
      trim.box(Paints.darkRust, [0.26, scale.y, 0.26], [x + (across * scale.x) / 2, y, z + (along * scale.z) / 2]);
    }
  }
  for (let level = foot + STRIPES + 2.2; level < foot + scale.y; level += 4.4) {
    trim.box(Paints.iron, [scale.x + 0.34, 0.9, scale.z + 0.34], [x, level, z]);
    for (const side of SIDES) {
      trim.box(Paints.steel, [0.16, 0.16, scale.z + 0.48], [x + 0.3 * side * scale.x, level, z]);
      trim.box(Paints.steel, [scale.x + 0.48, 0.16, 0.16], [x, level, z + 0.3 * side * scale.z]);
    }
  }
  trim.hazard([x, foot, z], [x, foot + STRIPES, z], scale.x + 0.3, scale.z + 0.3);
}

/** Hangs a lattice of that depth in m under a level beam that runs along x. */
export function truss(trim: PartTrim, depth: number): void {
  const { position, scale } = trim.mesh;
  const { x, y, z } = position;
  const bays = 2 * Math.round(scale.x / (2.4 * depth));
  const at = (bay: number): Triple => [x + (bay / bays - 0.5) * scale.x, bay % 2 ? y - depth : y, z];
  for (let bay = 0; bay < bays; bay++) trim.strut(Paints.rust, at(bay), at(bay + 1), 0.3);
  trim.strut(Paints.rust, at(1), at(bays - 1), 0.42);
  for (const side of SIDES) trim.box(Paints.soot, [scale.x, 0.16, scale.z + 0.4], [x, y + (side * scale.y) / 2, z]);
}
