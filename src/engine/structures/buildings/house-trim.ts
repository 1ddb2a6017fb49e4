/*
 * Dresses a built house with detail boxes, each attached to the wall panel, column, gable or roof
 * slope it belongs to. It goes through the bays storey by storey, choosing door or window by
 * whether the bay has a sill, then covers corners and gables and ends with the roof. Sizes are
 * read back from the meshes' scales and positions, so it has to run while the parts still stand
 * where they were built. Paint, curtains, flower boxes and chimney draw on one random stream
 * seeded by the house's position. The order of the draws therefore matters: an extra one changes
 * every later choice.
 */
import type { Mesh } from 'three';
import { positionRandom, type RandomStream } from '../../../math/random-streams';
import { addDetailBox } from '../../../models/details/detail-boxes';
import { SIDES } from '../../../models/details/detail-colours';
import type { DestructibleStructure } from '../model/destructible-structure';
import type { BayLevel, HouseBay, HouseShape } from '../model/house-shape';
import { PartTrim } from '../model/part-trim';

type House = DestructibleStructure & HouseShape;

const CREAM = 0xeee7d2;
const PLINTH = 0x8d8a80;
const GLASS = 0x44657a;
const GLASS_SKY = 0x7fa9bf;
const CURTAIN = 0xcfd0c2;
const BRICK = 0xa2644c;
const SOOT = 0x4a4643;
const TIMBER = 0x7a5c44;
/** Shutters and door; each house has one of them. */
const PAINTS = [0x4f8468, 0x4f7fa0, 0x9c5a44, 0x5c9490, 0xb98f4a];
const BLOSSOMS = [0xd4584a, 0xe9b64f, 0xd98aa6];

const PLINTH_HEIGHT = 0.55; // m

/** What makes a home of the panels: windows, shutters, door, cornices and chimney, each on the part that carries it. */
export function trimHouse(house: House): void {
  new HouseTrim(house).fit();
}

class HouseTrim {
  private readonly random: RandomStream;
  private readonly paint: number;

  constructor(private readonly house: House) {
    const { x, z } = house.g.position;
    this.random = positionRandom(0, x, z);
    // The first value of neighbouring places is much the same.
    this.random();
    this.paint = this.pick(PAINTS);
  }

  fit(): void {
    const { frame, wallHeight, halfGables } = this.house;
    for (const bay of frame.bays) for (const [storey, level] of bay.levels.entries()) this.fitBay(bay, level, storey);
    for (const { id } of frame.corners) {
      const column = new PartTrim(this.house, id);
      const { x, z } = column.mesh.position;
      // Wraps the 0.42 column with 0.06 to spare on each side; the plinth below is wider still.
      column.box(CREAM, [0.54, wallHeight - 0.1, 0.54], [x, wallHeight / 2 - 0.05, z]);
      column.box(PLINTH, [0.66, PLINTH_HEIGHT + 0.1, 0.66], [x, PLINTH_HEIGHT / 2 + 0.05, z]);
    }
    // Each half carries half of one window: the cream boxes meet at x = 0, and the panes stop 0.05
    // short of it, leaving a bar in the middle.
    for (const { id, sx, gz } of halfGables) {
      new PartTrim(this.house, id)
        .box(CREAM, [0.72, 0.98, 0.44], [0.36 * sx, wallHeight + 0.8, gz])
        .box(GLASS, [0.54, 0.72, 0.5], [0.32 * sx, wallHeight + 0.8, gz]);
    }
    this.fitRoof();
  }

  private fitBay(bay: HouseBay, { sill, piers, lintels, mullion }: BayLevel, storey: number): void {
    const [left, right] = piers.map((id) => this.meshOf(id)) as [Mesh, Mesh];
    // The piers are equally long, so the distance between their centres less one length is the
    // opening: 3.075 − 0.925 = 2.15 in a 4 m bay.
    const opening = left.position.distanceTo(right.position) - lengthOf(left, bay);
    for (const id of lintels) {
      const lintel = this.meshOf(id);
      const { y: height } = lintel.scale;
      onWall(lintel, bay, CREAM, [lengthOf(lintel, bay) + 0.04, 0.18, 0.2], [0, height / 2 - 0.12, 0.18]);
    }
    // `inward` is the direction along the wall from the pier towards the opening.
    for (const [pier, inward] of [
      [left, 1],
      [right, -1],
    ] as const) {
      const { y: height } = pier.scale;
      const length = lengthOf(pier, bay);
      const edge = (inward * length) / 2;
      onWall(pier, bay, CREAM, [0.16, height, 0.3], [edge, 0, 0.1]);
      // Window piers carry a shutter beside the opening. Door piers get the plinth instead, which
      // under a window belongs to the sill.
      if (sill !== undefined) onWall(pier, bay, this.paint, [0.48, height, 0.1], [edge - 0.35 * inward, 0, 0.22]);
      else onWall(pier, bay, PLINTH, [length, PLINTH_HEIGHT, 0.12], [0, (PLINTH_HEIGHT - height) / 2, 0.18]);
    }
    if (sill === undefined || mullion === undefined) this.hangDoor(bay, left, opening);
    else this.glaze(bay, this.meshOf(sill), this.meshOf(mullion), opening, storey);
  }

  private glaze(bay: HouseBay, sill: Mesh, mullion: Mesh, opening: number, storey: number): void {
    const { y: height } = mullion.scale;
    const top = sill.scale.y / 2;
    // Glass and curtains hang on the mullion and go with it. The lower pane takes 70% of the
    // height and the upper 30%; they meet at 0.2 of the height above the middle, where the next
    // bar covers the joint.
    onWall(mullion, bay, GLASS, [opening, 0.7 * height, 0.04], [0, -0.15 * height, 0.04]);
    onWall(mullion, bay, GLASS_SKY, [opening, 0.3 * height, 0.04], [0, 0.35 * height, 0.04]);
    onWall(mullion, bay, CREAM, [opening, 0.07, 0.14], [0, 0.2 * height, 0.05]);
    onWall(mullion, bay, CREAM, [opening + 0.36, 0.16, 0.34], [0, height / 2 + 0.04, 0.12]);
    if (this.random() < 0.4) {
      // Drawn only when there are curtains, so the number of draws differs from window to window.
      // Each curtain is 0.3 to 0.6 m wide.
      const drawn = 0.3 + 0.3 * this.random();
      for (const end of SIDES) {
        onWall(
          mullion,
          bay,
          CURTAIN,
          [drawn, 0.68 * height, 0.04],
          [(end * (opening - drawn)) / 2, -0.16 * height, 0.08],
        );
      }
    }
    onWall(sill, bay, CREAM, [opening + 0.36, 0.14, 0.22], [0, top, 0.24]);
    if (storey === 0) {
      // The offset sets the plinth's lower edge level with the sill's.
      onWall(sill, bay, PLINTH, [lengthOf(sill, bay) + 0.04, PLINTH_HEIGHT, 0.12], [0, PLINTH_HEIGHT / 2 - top, 0.18]);
    }
    // Everything below belongs to the flower box, which about 18% of windows get; trim meant for
    // every window has to go above.
    if (this.random() > 0.18) return;
    onWall(sill, bay, TIMBER, [1.6, 0.26, 0.3], [0, top - 0.14, 0.46]);
    onWall(sill, bay, 0x5d8a45, [1.48, 0.18, 0.36], [0, top + 0.07, 0.46]);
    const blossom = this.pick(BLOSSOMS);
    for (const along of [-0.5, 0, 0.5]) onWall(sill, bay, blossom, [0.3, 0.16, 0.26], [along, top + 0.2, 0.48]);
  }

  /** Two leaves under a canopy; all of it hangs on the left pier. */
  private hangDoor(bay: HouseBay, pier: Mesh, opening: number): void {
    const { y: height } = pier.scale;
    // Distance from the middle of the left pier to the middle of the opening: with a pier of 1 m
    // and a door of 2 it is 1.5.
    const middle = (lengthOf(pier, bay) + opening) / 2;
    onWall(pier, bay, this.paint, [opening, height, 0.1], [middle, 0, 0.04]);
    onWall(pier, bay, SOOT, [0.05, height, 0.14], [middle, 0, 0.05]);
    for (const leaf of SIDES) {
      onWall(pier, bay, GLASS_SKY, [0.5, 0.8, 0.16], [middle + 0.47 * leaf, 0.6, 0.04]);
      onWall(pier, bay, CREAM, [0.07, 0.26, 0.1], [middle + 0.14 * leaf, -0.2, 0.13]);
      onWall(pier, bay, TIMBER, [0.12, 0.3, 0.8], [middle + 1.2 * leaf, height / 2 - 0.1, 0.56]);
    }
    onWall(pier, bay, this.paint, [opening + 1, 0.16, 1.2], [middle, height / 2 + 0.13, 0.72]);
    // A step sunk mostly into the ground: its top ends 0.08 above the foot of the pier.
    onWall(pier, bay, PLINTH, [opening + 0.7, 0.5, 1.1], [middle, -height / 2 - 0.17, 0.7]);
  }

  private fitRoof(): void {
    const { slopes, width, depth, wallHeight, roofRise } = this.house;
    for (const side of SIDES) {
      const slope = this.meshOf(slopes[side]);
      const { x: length, z: span } = slope.scale;
      // Boards that cover the slab's two end faces, placed in the slope's own tilted frame.
      for (const end of SIDES) addDetailBox(slope, CREAM, [length + 0.06, 0.34, 0.1], [0, -0.04, (end * span) / 2]);
    }
    const side = this.pick(SIDES);
    const x = 0.14 * width * side;
    // Keeps the chimney within a quarter of the depth either side of the middle.
    const z = 0.5 * depth * (this.random() - 0.5);
    const ridge = wallHeight + roofRise;
    // The whole chimney is trim on the slope of the chosen side, and its brick reaches down below
    // ridge height to meet that slope.
    new PartTrim(this.house, slopes[side])
      .box(BRICK, [0.85, 1.9, 1.1], [x, ridge + 0.2, z])
      .box(CREAM, [1.05, 0.18, 1.3], [x, ridge + 1.15, z])
      .box(SOOT, [0.5, 0.3, 0.7], [x, ridge + 1.38, z]);
  }

  private meshOf(id: number): Mesh {
    // The cast presumes that the id names a part that is still there.
    return this.house.parts.get(id)?.m as Mesh;
  }

  private pick<Choice>(choices: readonly Choice[]): Choice {
    // Takes exactly one draw from the stream, whatever the length of the list.
    return choices[Math.floor(this.random() * choices.length)]!;
  }
}

/**
 * A part's size is its mesh's scale; the length lies along z for walls facing x and along x for
 * the others.
 */
const lengthOf = ({ scale }: Mesh, { axis }: HouseBay): number => (axis === 'x' ? scale.z : scale.x);

/** Size and place are along the wall, up, and out of the house, from the middle of the panel. */
function onWall(
  panel: Mesh,
  { axis, side }: HouseBay,
  colour: number,
  [length, height, depth]: readonly [number, number, number],
  [along, up, out]: readonly [number, number, number],
): void {
  // Multiplying by `side` makes a positive `out` point away from the house on both opposite walls.
  if (axis === 'x') addDetailBox(panel, colour, [depth, height, length], [side * out, up, along]);
  else addDetailBox(panel, colour, [length, height, depth], [along, up, side * out]);
}
