/*
 * Builds the low-poly plant and stone shapes that are drawn as instances. Each builder feeds
 * triangles to a FormWriter of its own, whose sway sets how strongly the wind bends that form, and
 * finish turns the gathered lists into a geometry without an index. Places come from a
 * golden-angle spiral, and all variation from sines or a fixed seed, so a form comes out the same
 * every time.
 */
import {
  BufferGeometry,
  Color,
  CylinderGeometry,
  Float32BufferAttribute,
  IcosahedronGeometry,
  OctahedronGeometry,
  Vector3,
} from 'three';
import { UP } from '../../../../math/axes';
import { GOLDEN_ANGLE } from '../../../../math/golden-spiral';
import { lcgRandom } from '../../../../math/random-streams';
import { lerp } from '../../../../math/scalars';

export const FORM_IDS = ['stones', 'bush', 'blades', 'stalks', 'flowers', 'cactus'] as const;
export type FormId = (typeof FORM_IDS)[number];

const STALK = new Color(0x4f8436);
const BLOSSOM = new Color(0xf0788a);

/** How a corner is painted: a factor on its piece's colour, or a colour of its own. */
type Paint = number | Color;

/** Collects triangles. `piece` holds 1 for a colour of the corner's own, and how far the wind moves the corner. */
class FormWriter {
  /**
   * The four lists grow in step, one entry a corner, and every three corners in a row make a
   * triangle.
   */
  private readonly positions: number[] = [];
  private readonly normals: number[] = [];
  private readonly colours: number[] = [];
  private readonly pieces: number[] = [];

  constructor(private readonly sway: number) {}

  corner(at: Vector3, normal: Vector3, paint: Paint): void {
    const isOwn = paint instanceof Color;
    this.positions.push(at.x, at.y, at.z);
    // The clone keeps the caller's vector whole, which matters because the shared UP is passed in
    // here.
    this.normals.push(...normal.clone().normalize().toArray());
    this.colours.push(...(isOwn ? paint.toArray() : [paint, paint, paint]));
    // Sway grows with the square of the height and is zero at or below the ground, so feet stay
    // put. With a sway of 0.14, a corner at 0.5 gets 0.035 and one at 1 gets 0.14.
    this.pieces.push(Number(isOwn), this.sway * Math.max(0, at.y) ** 2);
  }

  /** With a normal for each face. */
  solid(shape: BufferGeometry, paint: (at: Vector3) => Paint): void {
    // Corners shared through an index would get averaged normals; taken apart, each triangle keeps
    // its own flat one.
    const faces = shape.index ? shape.toNonIndexed() : shape;
    faces.computeVertexNormals();
    const [positions, normals] = [faces.getAttribute('position'), faces.getAttribute('normal')];
    for (let index = 0; index < positions.count; index++) {
      const at = new Vector3().fromBufferAttribute(positions, index);
      this.corner(at, new Vector3().fromBufferAttribute(normals, index), paint(at));
    }
  }

  /** A long triangle, lit as the ground under it. */
  blade(foot: Vector3, tip: Vector3, width: number, below: Paint, above: Paint): void {
    // Level and square to the tip's bearing from the origin, so a tip straight above the origin
    // would give a blade without width.
    const aside = new Vector3(tip.z, 0, -tip.x).setLength(width / 2);
    const normal = tip.clone().sub(foot).setY(2);
    this.corner(foot.clone().add(aside), normal, below);
    this.corner(foot.clone().sub(aside), normal, below);
    this.corner(tip, normal, above);
  }

  finish(): BufferGeometry {
    return new BufferGeometry()
      .setAttribute('position', new Float32BufferAttribute(this.positions, 3))
      .setAttribute('normal', new Float32BufferAttribute(this.normals, 3))
      .setAttribute('color', new Float32BufferAttribute(this.colours, 3))
      .setAttribute('piece', new Float32BufferAttribute(this.pieces, 2));
  }
}

/** The n-th place of a sunflower's spiral. */
function spiral(n: number, radius: number, height: number): Vector3 {
  // A fraction in n only turns the place about the axis, which callers use to twist a tip against
  // its foot.
  return new Vector3(radius * Math.cos(n * GOLDEN_ANGLE), height, radius * Math.sin(n * GOLDEN_ANGLE));
}

function stones(): BufferGeometry {
  const form = new FormWriter(0);
  // Darkest at the ground: 0.55 at height 0, 1.03 at 0.3, and capped at 1.1 from about 0.34 up.
  const paint = ({ y }: Vector3): number => Math.min(1.1, 0.55 + 1.6 * Math.max(0, y));
  form.solid(
    new IcosahedronGeometry(0.6).rotateX(0.4).rotateZ(0.3).scale(1.15, 0.62, 0.85).translate(0, 0.1, 0),
    paint,
  );
  for (const [n, size] of [0.34, 0.24, 0.17].entries()) {
    const { x, z } = spiral(n, 0.8 + 0.35 * n, 0);
    const chip = new OctahedronGeometry(size).rotateX(0.7 + n).rotateZ(0.6);
    form.solid(chip.scale(1.2, 0.75, 1).translate(x, 0.05, z), (at) => 0.2 + paint(at));
  }
  return form.finish();
}

/** On each of three lobes the leaves lie over a dark heart like tiles, and are lit as one ball. */
function bush(): BufferGeometry {
  const form = new FormWriter(0.05);
  // Every leaf draws from this one stream in turn, so an added or removed call reshapes all leaves
  // after it.
  const random = lcgRandom(5);
  for (const [lobe, radius] of [0.72, 0.55, 0.42].entries()) {
    const heart = spiral(lobe, 0.2 + 0.28 * lobe, 0.55 * radius);
    form.solid(new OctahedronGeometry(radius).translate(heart.x, heart.y, heart.z), () => 0.5);
    // Larger lobes get more leaves: 39, 30 and 23.
    const leaves = Math.round(54 * radius);
    for (let n = 0; n < leaves; n++) {
      // Equal steps in height cover equal areas of a ball, so the leaves spread evenly. They start
      // at -0.3, which leaves the underside bare.
      const rise = lerp(-0.3, 1, (n + 0.5) / leaves);
      const out = spiral(n, Math.sqrt(1 - rise * rise), rise);
      const middle = heart.clone().addScaledVector(out, radius * (0.75 + 0.25 * random()));
      const facing = spiral(9 * random(), 0.5, 0.3)
        .add(out)
        .normalize();
      // The cross product lies square to the facing. Since applyAxisAngle turns the arm in place,
      // the three passes below give corners 120 degrees apart.
      const arm = spiral(9 * random(), 1, 0.3)
        .cross(facing)
        .setLength(0.27);
      const tone = (0.62 + 0.5 * middle.y) * (0.8 + 0.4 * random());
      for (let corner = 0; corner < 3; corner++) {
        form.corner(
          middle.clone().add(arm.applyAxisAngle(facing, (2 * Math.PI) / 3)),
          out.clone().addScaledVector(UP, 0.6),
          tone,
        );
      }
    }
  }
  return form.finish();
}

/** A stand of corn or reeds; it is wide enough to meet its neighbours. */
function stalks(): BufferGeometry {
  const form = new FormWriter(0.14);
  const count = 56;
  for (let n = 0; n < count; n++) {
    // The square root keeps the density even from the middle to the rim: out runs from about 0.14
    // at n = 0 to 1.49 at n = 55.
    const out = 1.5 * Math.sqrt((n + 0.5) / count);
    const tip = spiral(n + 0.03 * Math.sin(3 * n), 1.08 * out, 0.9 + 0.16 * Math.sin(5 * n));
    form.blade(spiral(n, out, -0.1), tip, 0.15, 0.62, 1.25);
  }
  return form.finish();
}

/** A tussock. */
function blades(): BufferGeometry {
  const form = new FormWriter(0.12);
  const count = 22;
  for (let n = 0; n < count; n++) {
    const out = Math.sqrt((n + 0.5) / count);
    // Outer blades are shorter: about 0.99 at n = 0 and 0.49 at n = 21.
    const tall = 1 - 0.4 * out * out + 0.12 * Math.sin(5 * n);
    form.blade(spiral(n, 0.4 * out, -0.05), spiral(n + 0.08, 0.9 * out, tall), 0.16, 0.55, 1.25);
  }
  return form.finish();
}

function flowers(): BufferGeometry {
  const form = new FormWriter(0.25);
  const count = 12;
  for (let n = 0; n < count; n++) {
    const out = 1.3 * Math.sqrt((n + 0.5) / count);
    const head = spiral(n, out, 0.42 + 0.14 * Math.sin(7 * n));
    // A Color rather than a factor keeps the stalk green whatever colour the instance has; the
    // petals below take factors and follow it.
    form.blade(spiral(n, 0.9 * out, -0.05), head, 0.12, STALK, STALK);
    // A low tent of three petals shows from the side and from above.
    for (let petal = 0; petal < 3; petal++) {
      form.corner(spiral(0, 0, 0.09).add(head), UP, 1.1);
      // Neighbouring petals share an edge: petal 0 spans 0 to 120 degrees, petal 1 goes on from
      // 120 to 240.
      for (const edge of [petal, petal + 1]) {
        form.corner(new Vector3(0.16, -0.04, 0).applyAxisAngle(UP, n + (edge * 2 * Math.PI) / 3).add(head), UP, 0.85);
      }
    }
  }
  return form.finish();
}

/** Three ribbed columns from one root, the tallest in flower. */
function cactus(): BufferGeometry {
  const form = new FormWriter(0);
  for (const [n, tall] of [1.25, 0.8, 0.5].entries()) {
    // The first column stays upright in the middle, the others lean out by 0.2 rad. The turn about
    // the axis must come last, or both would lean the same way.
    const placed = (part: BufferGeometry): BufferGeometry =>
      part
        .rotateZ(-0.2 * Math.min(1, n))
        .translate(0.26 * Math.min(1, n), -0.05, 0)
        .rotateY(n * GOLDEN_ANGLE);
    const column = new CylinderGeometry(0.2, 0.14, tall, 5, 1, true).translate(0, tall / 2, 0);
    form.solid(placed(column), ({ y }) => 0.6 + (0.45 * y) / tall);
    const cap = new CylinderGeometry(0, 0.2, 0.16, 5, 1, true).translate(0, tall + 0.08, 0);
    // On the tallest column the cap runs from 1.2 to 1.36 once placed, so the limit of 1.3 paints
    // just its point.
    form.solid(placed(cap), ({ y }) => (n === 0 && y > tall + 0.05 ? BLOSSOM : 1.1));
  }
  return form.finish();
}

/** Each stands on its origin and is about a metre in radius. */
export const FORMS: Record<FormId, () => BufferGeometry> = { stones, bush, blades, stalks, flowers, cactus };
