/*
 * Builds an aircraft as one group of separate meshes and returns it with the list of them. Shapes
 * are asked for by name from the fleet's forms. Fuselage, wings and cabin are then decorated, and
 * the boxes recorded on each are merged into a child of it.
 */
import { Group, type Mesh } from 'three';
import { bakeDetails } from './detail-boxes';
import type { FleetForms } from './fleet-forms';
import type { DrawingKit } from './mesh-kit';
import { decorateAircraft } from './vehicle-details';

const PAINT = 0x5a6670;
const GLASS = 0x2b333a;
const ENGINE = 0x3d454c;

/** A twin-engined bomber in metres, nose along +z; its meshes can be hit and break off. */
export function buildBomberModel(
  { flatMesh, geometryKit }: DrawingKit,
  forms: FleetForms,
): { g: Group; parts: Mesh[] } {
  const g = new Group();
  const { box, cyl } = geometryKit;
  const form = (name: string, geometry = box) => forms.fleetForm(name, geometry);
  const fuselage = flatMesh(form('airbody'), PAINT, 2, 2, 15, 0, 0, 0, g);
  const wings = flatMesh(form('wing'), PAINT, 22, 0.55, 3.4, 0, 0.2, -0.5, g);
  const tailplane = flatMesh(form('wing'), PAINT, 7.5, 0.45, 2.2, 0, 0.3, -6.4, g);
  const fin = flatMesh(form('panel'), PAINT, 0.5, 2.8, 2.2, 0, 1.7, -6.6, g);
  const cabin = flatMesh(form('cabin'), GLASS, 1.6, 1.1, 3, 0, 1.1, 1.6, g);
  const engines = [-5.5, 5.5].map((x) => {
    const engine = flatMesh(form('cylinder', cyl), ENGINE, 1.7, 3.4, 1.7, x, -0.3, 0.4, g);
    // The quarter turn lays the mesh's own y axis along +z, the way the nose points.
    engine.rotation.x = Math.PI / 2;
    return engine;
  });
  decorateAircraft(fuselage, wings, cabin);
  // Has to follow the decorating: a mesh is baked once, and boxes added later would not show.
  for (const mesh of [fuselage, wings, cabin]) bakeDetails(mesh);
  return { g, parts: [fuselage, wings, tailplane, fin, cabin, ...engines] };
}
