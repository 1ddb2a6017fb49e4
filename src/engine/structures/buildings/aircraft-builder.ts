/*
 * Assembles a parked plane, helicopter or saucer from separately destructible parts.
 * `buildAircraft` creates the empty structure, lets the assembler for its type add the parts, and
 * batches them last, once all are in. Each assembler makes its main body first, because the other
 * parts name that body's id as their support; landing gear and skids name none and so do not
 * depend on it.
 */
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import { STRUCTURE_GEOMETRIES } from '../model/structure-geometry';

export type ParkedAircraft = 'plane' | 'helicopter' | 'ufo';

const { cylinder, cone } = STRUCTURE_GEOMETRIES;
const QUARTER = Math.PI / 2;
const DARK = 0x4b5e63;
const SIDES = [-1, 1] as const;

const names: Record<ParkedAircraft, string> = {
  plane: 'САМОЛЁТ РАЗОБРАН',
  helicopter: 'ВЕРТОЛЁТ РАЗОБРАН',
  ufo: 'ЗАПЧАСТИ ИЗ КОСМОСА',
};
const assemble: Record<ParkedAircraft, (craft: DestructibleStructure) => void> = {
  plane: assemblePlane,
  helicopter: assembleHelicopter,
  ufo: assembleSaucer,
};

/** An aircraft on the ground: it never flies, but every piece of it does. */
export function buildAircraft(ctx: StructureContext, site: FlatPose, type: ParkedAircraft): DestructibleStructure {
  const craft = new DestructibleStructure(ctx, { ...site, kind: type, name: names[type], reward: 180 });
  assemble[type](craft);
  return craft.batch();
}

function assemblePlane(plane: DestructibleStructure): void {
  const paint = 0xd6d7c5;
  const red = 0xb15143;
  const fuselage = plane.part(paint, [1.65, 1.6, 11], [0, 1.9, 0], { tag: 'fuselage', hp: 80 });
  const supports = [fuselage];
  // The quarter turn about x swings the cone's tip from +y to +z, the plane's front.
  plane.part(paint, [1.65, 2.1, 1.65], [0, 1.9, 6.2], {
    geometry: cone,
    rotation: [QUARTER, 0, 0],
    tag: 'nose',
    hp: 30,
    supports,
  });
  plane.part(0x527f90, [1.25, 0.85, 2.1], [0, 2.86, 1.4], { tag: 'cockpit', hp: 18, supports });
  for (const side of SIDES) {
    // Multiplying the yaw by `side` mirrors the sweep: a tip 3.15 m out from the wing's own centre
    // ends up about 0.5 m further back on either side.
    plane.part(paint, [6.3, 0.18, 2.5], [side * 3.5, 1.6, 0.8], {
      rotation: [0, side * 0.16, 0],
      tag: 'wing',
      hp: 35,
      supports,
    });
    plane.part(DARK, [0.9, 2.2, 0.9], [side * 1.3, 0.9, 0.4], {
      geometry: cylinder,
      rotation: [0, 0, QUARTER],
      tag: 'gear',
      hp: 24,
    });
    plane.part(red, [2.3, 0.15, 1.35], [side * 1.9, 2.1, -4.5], { tag: 'tail', hp: 24, supports });
  }
  plane.part(red, [0.15, 2.6, 1.6], [0, 3.4, -4.6], { tag: 'tail', hp: 22, supports });
  plane.part(DARK, [0.85, 3.1, 0.22], [0, 1.95, 6.5], { tag: 'propeller', hp: 14, supports });
}

function assembleHelicopter(helicopter: DestructibleStructure): void {
  const paint = 0xd1964c;
  const fuselage = helicopter.part(paint, [3, 2.6, 4.8], [0, 2.4, 1], { tag: 'fuselage', hp: 85 });
  const supports = [fuselage];
  helicopter.part(0x477481, [2.6, 1.3, 0.13], [0, 2.8, 3.47], { tag: 'cockpit', hp: 15, supports });
  const boom = helicopter.part(paint, [0.7, 0.7, 6], [0, 2.6, -3.6], { tag: 'tail', hp: 35, supports });
  for (const side of SIDES) {
    helicopter.part(DARK, [0.22, 0.22, 6.8], [side * 1.95, 0.35, 0], { tag: 'skid', hp: 22 });
    for (const z of [-1, 2]) helicopter.part(DARK, [0.18, 1, 0.18], [side * 1.7, 0.9, z], { tag: 'gear', hp: 15 });
  }
  helicopter.part(DARK, [0.3, 1.1, 0.3], [0, 4.25, 0], { tag: 'mast', hp: 22, supports });
  // Two crossed blades, each with its own hp, so one can go while the other stays. Both hang on
  // the fuselage and not on the mast.
  helicopter.part(DARK, [13, 0.13, 0.65], [0, 4.85, 0], { tag: 'rotor', hp: 28, supports });
  helicopter.part(DARK, [0.65, 0.13, 13], [0, 4.85, 0], { tag: 'rotor', hp: 28, supports });
  // Supported by the boom, which hangs on the fuselage in turn: losing either one costs the tail
  // rotor its hold.
  helicopter.part(DARK, [0.15, 2.3, 0.25], [0.55, 3, -6.5], { tag: 'tailRotor', hp: 15, supports: [boom] });
}

function assembleSaucer(saucer: DestructibleStructure): void {
  const core = saucer.part(0x507977, [2, 1.5, 2], [0, 1.7, 0], { geometry: cylinder, tag: 'core', hp: 65 });
  const supports = [core];
  for (let i = 0; i < 8; i++) {
    const turn = (i * Math.PI) / 4;
    const sin = Math.sin(turn);
    const cos = Math.cos(turn);
    // Turning by the same angle as the position keeps the 3.1 m side pointing outwards. Each
    // segment runs from 1.35 to 4.45 m from the axis, and the eight stand 45° apart.
    saucer.part(0x95c7bd, [2.2, 0.5, 3.1], [2.9 * sin, 1.55, 2.9 * cos], {
      rotation: [0, turn, 0],
      tag: 'saucer',
      hp: 25,
      supports,
    });
    // Sits at 4.4 m, just inside the rim. Its support is the core, not the segment beneath it, so
    // it can outlast that segment.
    saucer.part(0xe1c37a, [0.25, 0.16, 0.25], [4.4 * sin, 1.52, 4.4 * cos], {
      tag: 'light',
      hp: 10,
      supports,
      collide: false,
    });
  }
  saucer.part(0x9de2d3, [2.7, 1.65, 2.7], [0, 2.75, 0], { geometry: cone, tag: 'canopy', hp: 25, supports });
  for (let i = 0; i < 3; i++) {
    const turn = (i * 2 * Math.PI) / 3;
    saucer.part(DARK, [0.2, 1.1, 0.2], [2 * Math.sin(turn), 0.6, 2 * Math.cos(turn)], { tag: 'gear', hp: 20 });
  }
}
