import { type ColorRepresentation, Euler, type Mesh, type Quaternion, Vector3 } from 'three';
import type { Triple } from '../../../math/vectors';
import { addDetailBox, addDetailStrut } from '../../../models/details/detail-boxes';
import { DetailColours } from '../../../models/details/detail-colours';
import type { StructurePart } from './structure-part';

type Parted = { readonly parts: ReadonlyMap<number, StructurePart> };

const place = new Vector3();
const angles = new Euler();

/** Detail boxes of one part, which leave with it. They are given in the structure's frame, however the part is turned. */
export class PartTrim {
  readonly mesh: Mesh;
  private readonly undo: Quaternion;
  private readonly upright: Triple;

  /** Only before the structure is batched. */
  constructor({ parts }: Parted, id: number) {
    this.mesh = (parts.get(id) as StructurePart).m;
    this.undo = this.mesh.quaternion.clone().invert();
    angles.setFromQuaternion(this.undo);
    this.upright = [angles.x, angles.y, angles.z];
  }

  box(colour: ColorRepresentation, size: Readonly<Triple>, position: Readonly<Triple>): this {
    addDetailBox(this.mesh, colour, size, this.within(position), this.upright);
    return this;
  }

  strut(colour: ColorRepresentation, from: Readonly<Triple>, to: Readonly<Triple>, thickness = 0.08): this {
    addDetailStrut(this.mesh, colour, this.within(from), this.within(to), thickness);
    return this;
  }

  /** Posts, a hand rail and a knee rail along a line of feet. */
  railing(colour: ColorRepresentation, from: Readonly<Triple>, to: Readonly<Triple>, height = 1.1): this {
    const at = (share: number, up: number): Triple => [
      from[0] + share * (to[0] - from[0]),
      from[1] + share * (to[1] - from[1]) + up,
      from[2] + share * (to[2] - from[2]),
    ];
    const spans = Math.ceil(Math.hypot(to[0] - from[0], to[2] - from[2]) / 2.2);
    for (let post = 0; post <= spans; post++) this.box(colour, [0.1, height, 0.1], at(post / spans, height / 2));
    return this.strut(colour, at(0, height), at(1, height), 0.12).strut(colour, at(0, height / 2), at(1, height / 2));
  }

  /** Amber and dark by turns, along x or along y. */
  hazard(from: Readonly<Triple>, to: Readonly<Triple>, width: number, depth = 0.16): this {
    const [across, up] = [to[0] - from[0], to[1] - from[1]];
    const fields = 2 * Math.round((across + up) / 1.6) + 1;
    const size: Triple = [across / fields || width, up / fields || width, depth];
    for (let field = 0; field < fields; field++) {
      const share = (field + 0.5) / fields;
      const colour = field % 2 ? DetailColours.slate : DetailColours.amber;
      this.box(colour, size, [from[0] + share * across, from[1] + share * up, from[2]]);
    }
    return this;
  }

  private within(position: Readonly<Triple>): Triple {
    return place.fromArray(position).sub(this.mesh.position).applyQuaternion(this.undo).toArray();
  }
}

/** One for each part with that tag, in the order of their making. */
export function trimsOf(structure: Parted, tag: string): PartTrim[] {
  return [...structure.parts.values()].filter((part) => part.tag === tag).map(({ id }) => new PartTrim(structure, id));
}
