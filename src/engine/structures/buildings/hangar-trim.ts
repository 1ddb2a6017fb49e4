/*
 * Decorates a finished hangar by walking its parts tag by tag and adding boxes and struts to the
 * part that carries them. Positions come from the meshes where they vary and are otherwise fixed
 * numbers that match the hall's measures, so the two must change together.
 */
import { DetailColours, SIDES } from '../../../models/details/detail-colours';
import type { DestructibleStructure } from '../model/destructible-structure';
import { trimsOf } from '../model/part-trim';

const { pale } = DetailColours;
const BAND = 0xc8704a;
const DADO = 0x66797d;
const GLASS = 0x8fc0d2;
const GIRDER = 0x9aa9a6;

/** Windows, a painted band, girders and roof lights: they tell how large the hall is. */
export function trimHangar(hangar: DestructibleStructure): void {
  for (const sheet of trimsOf(hangar, 'cladding')) {
    const { position, scale } = sheet.mesh;
    // The thinner horizontal side tells which way a sheet faces. `proud` is added to the whole
    // thickness, so 0.14 shows as 0.07 on each face.
    const strip = (colour: number, inset: number, y: number, height: number, proud: number) =>
      sheet.box(
        colour,
        scale.x < scale.z ? [scale.x + proud, height, scale.z - inset] : [scale.x - inset, height, scale.z + proud],
        [position.x, y, position.z],
      );
    strip(DADO, 0, 0.8, 1.7, 0.14);
    strip(BAND, 0, 5.6, 0.7, 0.12);
    strip(pale, 0.7, 7.5, 1.7, 0.14);
    // Smaller than the pale strip but prouder, which leaves a frame 0.15 wide around the glass.
    strip(GLASS, 1, 7.5, 1.4, 0.22);
    strip(DADO, 0, 9.5, 1.1, 0.2);
  }
  for (const column of trimsOf(hangar, 'column')) {
    const { x, z } = column.mesh.position;
    column.hazard([x, 0, z], [x, 2.8, z], 0.74, 0.74);
  }
  for (const lintel of trimsOf(hangar, 'lintel')) {
    const { x } = lintel.mesh.position;
    lintel.box(BAND, [15.7, 0.9, 0.2], [x, 9.6, 13.4]).box(GIRDER, [15.4, 0.2, 0.2], [x, 8.5, 13.1]);
    for (let web = 0; web < 10; web++) {
      const from = x - 7.7 + 1.54 * web;
      // Even webs rise and odd ones fall, so their ends meet in a zigzag; ten of 1.54 m fill the
      // girder's 15.4.
      lintel.strut(GIRDER, [from, web % 2 ? 9.6 : 8.5, 13.1], [from + 1.54, web % 2 ? 8.5 : 9.6, 13.1], 0.14);
    }
  }
  for (const roof of trimsOf(hangar, 'roof')) {
    const { x } = roof.mesh.position;
    roof.box(GLASS, [3.6, 0.9, 17], [x, 10.5, 0]).box(pale, [4.2, 0.2, 17.6], [x, 11.05, 0]);
    for (let bar = -2; bar <= 2; bar++) roof.box(pale, [3.7, 0.75, 0.25], [x, 10.6, 4.1 * bar]);
    for (const side of SIDES) {
      roof.box(GIRDER, [0.3, 0.6, 25.6], [x + 4 * side, 9.7, 0]).box(pale, [11.9, 0.45, 0.2], [x, 10.2, 13.55 * side]);
    }
  }
}
