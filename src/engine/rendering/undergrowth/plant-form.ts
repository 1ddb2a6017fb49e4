import { BufferGeometry, Color, Float32BufferAttribute, LatheGeometry, type Matrix4, Vector2, Vector3 } from 'three';
import { UP } from '../../../math/axes';

/** Of a corner: its colour, how much the plant's own colour dyes it, and how much it shines. */
export type PlantPaint = readonly [colour: Color, dye: number, glow: number];

/** The plant's own colour, so much darker or lighter. */
export const dyed = (tone: number, glow = 0): PlantPaint => [new Color(tone, tone, tone), 1, glow];

/** Collects the triangles of a plant that stands on its origin. For a look from afar blades and turned parts take fewer. */
export class PlantForm {
  private readonly positions: number[] = [];
  private readonly normals: number[] = [];
  private readonly colours: number[] = [];
  private readonly finishes: number[] = [];
  private readonly indices: number[] = [];

  constructor(readonly isFar = false) {}

  /** Every three make a triangle. */
  corner(place: Vector3, normal: Vector3, paint: PlantPaint): void {
    this.indices.push(this.positions.length / 3);
    this.vertex(place, normal, paint);
  }

  /** With a normal for each face. */
  solid(shape: BufferGeometry, paint: (place: Vector3) => PlantPaint): void {
    const faces = shape.index ? shape.toNonIndexed() : shape;
    faces.computeVertexNormals();
    const [positions, normals] = [faces.getAttribute('position'), faces.getAttribute('normal')];
    for (let index = 0; index < positions.count; index++) {
      const place = new Vector3().fromBufferAttribute(positions, index);
      this.corner(place, new Vector3().fromBufferAttribute(normals, index), paint(place));
    }
  }

  /** One long triangle, lit as the ground under it. */
  spike(foot: Vector3, tip: Vector3, width: number, below: PlantPaint, above: PlantPaint): void {
    const aside = new Vector3(tip.z, 0, -tip.x).setLength(width / 2);
    const normal = tip.clone().sub(foot).setY(2);
    this.corner(foot.clone().add(aside), normal, below);
    this.corner(foot.clone().sub(aside), normal, below);
    this.corner(tip, normal, above);
  }

  /** A blade along a spine of [outwards, up, half width]. It is lit from above, like the ground. */
  blade(
    bearing: number,
    spine: readonly (readonly [number, number, number])[],
    paint: (share: number) => PlantPaint,
  ): void {
    const first = this.positions.length / 3;
    const normal = new Vector3(0.45, 1, 0).applyAxisAngle(UP, bearing);
    const last = spine.length - 1;
    const joints = spine.map((_, joint) => joint).filter((joint) => !this.isFar || joint % 2 === 0 || joint === last);
    joints.forEach((place, joint) => {
      const [out, up, own] = spine[place]!;
      // It stays as broad as the joints that are left out.
      const half = this.isFar && place < last ? Math.max(own, spine[place + 1]![2]) : own;
      for (const side of [-half, half]) {
        this.vertex(new Vector3(out, up, side).applyAxisAngle(UP, bearing), normal, paint(place / last));
      }
      const at = first + 2 * joint;
      if (joint > 0) this.indices.push(at - 2, at - 1, at);
      if (joint > 0 && half > 0) this.indices.push(at, at - 1, at + 1);
    });
  }

  /** Turned from an outline of [radius, height], each point with its paint. */
  turned(outline: readonly (readonly [number, number, PlantPaint])[], sides: number, pose: Matrix4): void {
    const points = outline.map(([radius, height]) => new Vector2(radius, height));
    const around = this.isFar ? Math.max(3, Math.round(sides / 2)) : sides;
    const { attributes, index } = new LatheGeometry(points, around).applyMatrix4(pose);
    const first = this.positions.length / 3;
    for (let corner = 0; corner < attributes.position!.count; corner++) {
      const place = new Vector3().fromBufferAttribute(attributes.position!, corner);
      const normal = new Vector3().fromBufferAttribute(attributes.normal!, corner);
      this.vertex(place, normal, outline[corner % outline.length]![2]);
    }
    for (const corner of index!.array) this.indices.push(first + corner);
  }

  finish(): BufferGeometry {
    return new BufferGeometry()
      .setIndex(this.indices)
      .setAttribute('position', new Float32BufferAttribute(this.positions, 3))
      .setAttribute('normal', new Float32BufferAttribute(this.normals, 3))
      .setAttribute('paint', new Float32BufferAttribute(this.colours, 3))
      .setAttribute('dyeAndGlow', new Float32BufferAttribute(this.finishes, 2));
  }

  private vertex(place: Vector3, normal: Vector3, [colour, dye, glow]: PlantPaint): void {
    this.positions.push(...place);
    this.normals.push(...normal.clone().normalize());
    this.colours.push(...colour);
    this.finishes.push(dye, glow);
  }
}
