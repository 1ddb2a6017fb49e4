/*
 * Builds a bomber from scaled shapes in one group, taking loaded forms where there are any and
 * plain boxes or cylinders otherwise. The bare meshes come first, then trim, belly paint and
 * propellers are added to them, and the details are baked at the end. Engines appear in both lists
 * of the result, because they can be hit and also turn.
 */
import { Group, type Mesh } from 'three';
import { addDetailBox, bakeDetails } from '../details/detail-boxes';
import { DetailColours, SIDES } from '../details/detail-colours';
import { decorateAircraft } from '../details/vehicle-details';
import type { DrawingKit } from '../kit/mesh-kit';
import type { FleetForms } from './fleet-forms';

const PAINT = 0x5a6670;
const GLASS = 0x2b333a;
const ENGINE = 0x3d454c;
const DANGER = 0xc8402f;

interface BomberModel {
  g: Group;
  /** They can be hit, and they break off. */
  parts: Mesh[];
  /** They turn about their own y together with their propellers. */
  engines: Mesh[];
}

/** A twin-engined bomber in metres, nose along +z. */
export function buildBomberModel({ flatMesh, geometryKit }: DrawingKit, forms: FleetForms): BomberModel {
  const g = new Group();
  const { box, cyl } = geometryKit;
  // The fallback has to suit the part: a box by default, a cylinder for the engines.
  const form = (name: string, geometry = box) => forms.fleetForm(name, geometry);
  const fuselage = flatMesh(form('airbody'), PAINT, 2, 2, 15, 0, 0, 0, g);
  const wings = flatMesh(form('wing'), PAINT, 22, 0.55, 3.4, 0, 0.2, -0.5, g);
  const tailplane = flatMesh(form('wing'), PAINT, 7.5, 0.45, 2.2, 0, 0.3, -6.4, g);
  const fin = flatMesh(form('panel'), PAINT, 0.5, 2.8, 2.2, 0, 1.7, -6.6, g);
  const cabin = flatMesh(form('cabin'), GLASS, 1.6, 1.1, 3, 0, 1.1, 1.6, g);
  const engines = [-5.5, 5.5].map((x) => {
    const engine = flatMesh(form('cylinder', cyl), ENGINE, 1.7, 3.4, 1.7, x, -0.3, 0.4, g);
    // Turns the cylinder's own y to the group's +z, so the 3.4 becomes its length and the
    // propeller end faces the nose.
    engine.rotation.x = Math.PI / 2;
    return engine;
  });
  decorateAircraft(fuselage, wings, cabin);
  paintBelly(fuselage, wings);
  for (const engine of engines) addPropeller(engine);
  // Comes after all the details are added. Tailplane and fin have none and are left out.
  for (const mesh of [fuselage, wings, cabin, ...engines]) bakeDetails(mesh);
  return { g, parts: [fuselage, wings, tailplane, fin, cabin, ...engines], engines };
}

/** What the player sees of it: the bomb doors, and bands by which he knows friend from foe. */
function paintBelly(fuselage: Mesh, wings: Mesh): void {
  const under = -fuselage.scale.y / 2 - 0.01;
  for (const side of SIDES) addDetailBox(fuselage, DetailColours.slate, [0.5, 0.04, 4.2], [0.28 * side, under, 0.6]);
  const { x, y, z } = wings.scale;
  for (const side of SIDES) {
    // With a span of 22 the red band is centred 8.14 out and the pale one 6.6, which puts both
    // outside the engines, whose outer edge is at 6.35.
    addDetailBox(wings, DANGER, [1.5, 0.03, 0.82 * z], [0.37 * side * x, -y / 2 - 0.012, 0]);
    addDetailBox(wings, DetailColours.pale, [0.5, 0.03, 0.82 * z], [0.3 * side * x, -y / 2 - 0.012, 0]);
  }
}

/**
 * Works in the engine's own frame, where +y is forward. The two crossed blades lie in x and z, so
 * turning the engine about y spins them in their own plane.
 */
function addPropeller(engine: Mesh): void {
  const front = engine.scale.y / 2;
  addDetailBox(engine, DANGER, [0.5, 0.6, 0.5], [0, front + 0.25, 0]);
  addDetailBox(engine, DetailColours.slate, [3.4, 0.07, 0.24], [0, front + 0.3, 0]);
  addDetailBox(engine, DetailColours.slate, [0.24, 0.07, 3.4], [0, front + 0.3, 0]);
}
