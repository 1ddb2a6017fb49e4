import { type BufferGeometry, Color, CylinderGeometry, IcosahedronGeometry, OctahedronGeometry, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { GOLDEN_ANGLE } from '../../../../math/golden-spiral';
import { lcgRandom } from '../../../../math/random-streams';
import { lerp } from '../../../../math/scalars';
import { dyed, PlantForm, type PlantPaint } from '../../../rendering/undergrowth/plant-form';

export const FORM_IDS = ['stones', 'bush', 'blades', 'stalks', 'flowers', 'cactus'] as const;
export type FormId = (typeof FORM_IDS)[number];

const STALK: PlantPaint = [new Color(0x4f8436), 0, 0];
const BLOSSOM: PlantPaint = [new Color(0xf0788a), 0, 0];

/** The n-th place of a sunflower's spiral. */
function spiral(n: number, radius: number, height: number): Vector3 {
  return new Vector3(radius * Math.cos(n * GOLDEN_ANGLE), height, radius * Math.sin(n * GOLDEN_ANGLE));
}

function stones(isFar: boolean): BufferGeometry {
  const form = new PlantForm();
  const tone = ({ y }: Vector3): number => Math.min(1.1, 0.55 + 1.6 * Math.max(0, y));
  form.solid(
    new IcosahedronGeometry(0.6).rotateX(0.4).rotateZ(0.3).scale(1.15, 0.62, 0.85).translate(0, 0.1, 0),
    (at) => dyed(tone(at)),
  );
  for (const [n, size] of (isFar ? [0.34] : [0.34, 0.24, 0.17]).entries()) {
    const { x, z } = spiral(n, 0.8 + 0.35 * n, 0);
    const chip = new OctahedronGeometry(size).rotateX(0.7 + n).rotateZ(0.6);
    form.solid(chip.scale(1.2, 0.75, 1).translate(x, 0.05, z), (at) => dyed(0.2 + tone(at)));
  }
  return form.finish();
}

/** On each of three lobes the leaves lie over a dark heart like tiles, and are lit as one ball. */
function bush(isFar: boolean): BufferGeometry {
  const form = new PlantForm();
  const random = lcgRandom(5);
  for (const [lobe, radius] of [0.72, 0.55, 0.42].entries()) {
    const heart = spiral(lobe, 0.2 + 0.28 * lobe, 0.55 * radius);
    form.solid(new OctahedronGeometry(radius).translate(heart.x, heart.y, heart.z), () => dyed(0.5));
    const leaves = Math.round((isFar ? 27 : 54) * radius);
    for (let n = 0; n < leaves; n++) {
      const rise = lerp(-0.3, 1, (n + 0.5) / leaves);
      const out = spiral(n, Math.sqrt(1 - rise * rise), rise);
      const middle = heart.clone().addScaledVector(out, radius * (0.75 + 0.25 * random()));
      const facing = spiral(9 * random(), 0.5, 0.3)
        .add(out)
        .normalize();
      const arm = spiral(9 * random(), 1, 0.3)
        .cross(facing)
        .setLength(isFar ? 0.36 : 0.27);
      const tone = (0.62 + 0.5 * middle.y) * (0.8 + 0.4 * random());
      for (let corner = 0; corner < 3; corner++) {
        form.corner(
          middle.clone().add(arm.applyAxisAngle(facing, (2 * Math.PI) / 3)),
          out.clone().addScaledVector(UP, 0.6),
          dyed(tone),
        );
      }
    }
  }
  return form.finish();
}

/** Two lobes without leaves, for a bush of a few pixels. It is wide, since it stands for several. */
export function farBush(): BufferGeometry {
  const form = new PlantForm();
  for (const [lobe, radius] of [0.9, 0.7].entries()) {
    const heart = spiral(lobe, 0.75 * lobe, 0.3 * radius);
    const rim = (n: number): Vector3 => new Vector3(0.9, 0.4, 0).applyAxisAngle(UP, lobe + (2 * Math.PI * n) / 5);
    const root = (n: number): Vector3 => rim(n + 0.5).setY(-0.6);
    for (let n = 0; n < 5; n++) {
      for (const out of [
        new Vector3(0, 0.85, 0),
        rim(n),
        rim(n + 1),
        rim(n),
        root(n),
        rim(n + 1),
        rim(n),
        root(n - 1),
        root(n),
      ]) {
        form.corner(
          heart.clone().addScaledVector(out, radius),
          out.clone().addScaledVector(UP, 0.7),
          dyed(0.85 + 0.45 * out.y),
        );
      }
    }
  }
  return form.finish().scale(1.3, 1, 1.3);
}

/** A stand of corn or reeds; it is wide enough to meet its neighbours. */
function stalks(isFar: boolean): BufferGeometry {
  const form = new PlantForm();
  const count = isFar ? 30 : 56;
  for (let n = 0; n < count; n++) {
    const out = 1.5 * Math.sqrt((n + 0.5) / count);
    const tip = spiral(n + 0.03 * Math.sin(3 * n), 1.08 * out, 0.9 + 0.16 * Math.sin(5 * n));
    form.spike(spiral(n, out, -0.1), tip, isFar ? 0.26 : 0.15, dyed(0.62), dyed(1.25));
  }
  return form.finish();
}

/** A tussock. */
function blades(isFar: boolean): BufferGeometry {
  const form = new PlantForm();
  const count = isFar ? 12 : 22;
  for (let n = 0; n < count; n++) {
    const out = Math.sqrt((n + 0.5) / count);
    const tall = 1 - 0.4 * out * out + 0.12 * Math.sin(5 * n);
    form.spike(
      spiral(n, 0.4 * out, -0.05),
      spiral(n + 0.08, 0.9 * out, tall),
      isFar ? 0.27 : 0.16,
      dyed(0.55),
      dyed(1.25),
    );
  }
  return form.finish();
}

function flowers(isFar: boolean): BufferGeometry {
  const form = new PlantForm();
  const count = 12;
  for (let n = 0; n < count; n++) {
    const out = 1.3 * Math.sqrt((n + 0.5) / count);
    const head = spiral(n, out, 0.42 + 0.14 * Math.sin(7 * n));
    form.spike(spiral(n, 0.9 * out, -0.05), head, 0.12, STALK, STALK);
    // A low tent of three petals shows from the side and from above; from afar two are enough.
    for (let petal = 0; petal < (isFar ? 2 : 3); petal++) {
      form.corner(spiral(0, 0, 0.09).add(head), UP, dyed(1.1));
      for (const edge of [petal, petal + 1]) {
        form.corner(
          new Vector3(0.16, -0.04, 0).applyAxisAngle(UP, n + (edge * 2 * Math.PI) / 3).add(head),
          UP,
          dyed(0.85),
        );
      }
    }
  }
  return form.finish();
}

/** Three ribbed columns from one root, the tallest in flower. */
function cactus(): BufferGeometry {
  const form = new PlantForm();
  for (const [n, tall] of [1.25, 0.8, 0.5].entries()) {
    const placed = (part: BufferGeometry): BufferGeometry =>
      part
        .rotateZ(-0.2 * Math.min(1, n))
        .translate(0.26 * Math.min(1, n), -0.05, 0)
        .rotateY(n * GOLDEN_ANGLE);
    const column = new CylinderGeometry(0.2, 0.14, tall, 5, 1, true).translate(0, tall / 2, 0);
    form.solid(placed(column), ({ y }) => dyed(0.6 + (0.45 * y) / tall));
    const cap = new CylinderGeometry(0, 0.2, 0.16, 5, 1, true).translate(0, tall + 0.08, 0);
    form.solid(placed(cap), ({ y }) => (n === 0 && y > tall + 0.05 ? BLOSSOM : dyed(1.1)));
  }
  return form.finish();
}

interface Form {
  /** It stands on its origin and is about a metre in radius. */
  build(isFar: boolean): BufferGeometry;
  readonly sway: number;
  /** Seen from afar; the others are too fine for that. */
  readonly isBold: boolean;
  /** It could hide a barrel. */
  readonly isTall: boolean;
  readonly castsShadow: boolean;
  /** Share of the ground's slope that it follows: what is wide lies on it, what grows from one root stands straighter. */
  readonly lean: number;
}

export const FORMS: Record<FormId, Form> = {
  stones: { build: stones, sway: 0, isBold: true, isTall: false, castsShadow: false, lean: 1 },
  bush: { build: bush, sway: 0.06, isBold: true, isTall: true, castsShadow: true, lean: 1 },
  blades: { build: blades, sway: 0.14, isBold: false, isTall: false, castsShadow: false, lean: 0.5 },
  stalks: { build: stalks, sway: 0.16, isBold: false, isTall: true, castsShadow: false, lean: 1 },
  flowers: { build: flowers, sway: 0.29, isBold: false, isTall: false, castsShadow: false, lean: 1 },
  cactus: { build: cactus, sway: 0, isBold: true, isTall: true, castsShadow: true, lean: 0.5 },
};
