/** The undergrowth's shapes. Each stands on its origin and is about 1 high. */

import { type BufferGeometry, Color, Matrix4, Vector3 } from 'three';
import { dyed, PlantForm, type PlantPaint } from '../../../../../engine/library';
import { GOLDEN_ANGLE } from '../../../../../math/golden-spiral';

const STEM = new Color(0x4f8f52);

/**
 * Cloned first, since `multiplyScalar` would otherwise darken `STEM` for every later call.
 */
const green = (tone: number): PlantPaint => [STEM.clone().multiplyScalar(tone), 0, 0];

type Build = (isFar: boolean) => BufferGeometry;

/** So many parts, each turned on by the golden angle, and each smaller than the one before. */
function clump(parts: number, add: (form: PlantForm, bearing: number, share: number) => void): Build {
  // Nothing is built until the returned function is called, and each call makes a new geometry.
  return (isFar) => {
    const form = new PlantForm(isFar);
    // The last are the smallest.
    const shown = isFar ? Math.ceil(0.75 * parts) : parts;
    // The share is taken of `parts`, not `shown`, so the far form keeps its parts exactly where
    // the near one has them. Of 7 parts the far form has 6, with shares from 0 to 5/7.
    for (let part = 0; part < shown; part++) add(form, GOLDEN_ANGLE * part, part / parts);
    return form.finish();
  };
}

/** Stands so far out, leans outwards, and has that size. */
function standing(bearing: number, out: number, lean: number, size: number): Matrix4 {
  // Size acts first, then the lean towards +x, then the shift outwards.
  const pose = new Matrix4().makeRotationZ(-lean).scale(new Vector3().setScalar(size)).setPosition(out, 0, 0);
  // The bearing comes last, so it swings place and lean round together.
  return pose.premultiply(new Matrix4().makeRotationY(bearing));
}

// biome-ignore format: one outline to a line
export const PLANT_FORMS = {
  cilia: clump(7, (form, bearing, share) => {
    // From the middle to the rim, blades go from 1 high at 0.1 out to about 0.66 high at 0.74 out.
    const [out, tall] = [0.1 + 0.75 * share, 1 - 0.4 * share];
    form.blade(bearing, [[out, 0, 0.05], [out + 0.08, 0.55 * tall, 0.075], [out + 0.32, tall, 0]], (up) => dyed(0.8 + 1.15 * up));
  }),
  fern: clump(11, (form, bearing, share) => {
    // The frond peaks at 0.68 of its way out and then droops to 0.85 of its height.
    const [out, tall] = [0.5 + 0.75 * share, 1.05 - 0.55 * share];
    form.blade(bearing, [[0, 0, 0.02], [0.3 * out, 0.65 * tall, 0.15], [0.68 * out, tall, 0.17], [1.1 * out, 0.85 * tall, 0]], (up) => dyed(0.3 + 1.15 * up, 0.12 * up));
  }),
  bells: clump(5, (form, bearing, share) => {
    const [out, tall] = [0.15 + 0.95 * share, 1 - 0.55 * share];
    form.blade(bearing, [[0.6 * out, 0, 0.035], [out, tall, 0.02]], (up) => green(0.7 + up));
    // The lift is premultiplied, so the head rises straight up to the stem's end at `tall` instead
    // of along its own lean.
    const head = standing(bearing, out, 0.2 + 0.4 * share, 0.2).premultiply(new Matrix4().makeTranslation(0, tall, 0));
    form.turned([[0, -0.4, dyed(0.6, 0.2)], [1, 0.4, dyed(1, 0.3)], [0, 0.45, [new Color(1.6, 1.3, 0.6), 0.3, 0.5]]], 6, head);
  }),
  lanterns: clump(4, (form, bearing, share) => {
    // Stalk and lantern share one pose and so lean as one. The stalk ends at 0.78, inside the
    // lantern that begins at 0.73, which leaves no gap.
    const pose = standing(bearing, 0.05 + 0.3 * share, 0.08 + 0.6 * share, 1 - 0.62 * share);
    form.turned([[0.04, -0.05, green(0.5)], [0.018, 0.78, green(2)]], 3, pose);
    form.turned([[0, 0.73, dyed(0.5, 0.3)], [0.115, 0.79, dyed(0.8, 0.4)], [0.125, 0.89, dyed(1, 0.5)], [0.075, 0.97, dyed(1.25, 0.6)], [0, 1, dyed(1.5, 0.7)]], 7, pose);
  }),
  sponges: clump(5, (form, bearing, share) => {
    const pose = standing(bearing, 0.42 * Math.sqrt(share), 0.5 * share, 1 - 0.7 * share);
    // The outline turns back down from 1 to 0.85 at the end, which makes a dark hollow in the top.
    form.turned([[0.1, -0.1, dyed(0.25)], [0.2, 0.4, dyed(0.8, 0.15)], [0.15, 0.85, dyed(1, 0.2)], [0.18, 1, [new Color(1.2, 1.1, 0.85), 0.45, 0.25]], [0.05, 0.85, dyed(0.08)]], 7, pose);
  }),
  pebbles: clump(4, (form, bearing, share) => {
    // This scale acts before the lean, so each stone is flattened along its own axes.
    const pose = standing(bearing, 2.1 * Math.sqrt(share), 0.2, 1 - 0.95 * share).scale(new Vector3(1, 0.75, 0.8));
    form.turned([[0.85, -0.25, dyed(0.3)], [1, 0.25, dyed(0.8, 0.08)], [0.65, 0.8, dyed(1.1, 0.08)], [0, 1, dyed(1.25, 0.08)]], 7, pose);
  }),
  lilies: clump(5, (form, bearing, share) => {
    const pose = standing(bearing, 2.4 * Math.sqrt(share), 0, 1 - 0.6 * share);
    form.turned([[0.8, 0.12, green(1.2)], [0.86, 0.26, green(2.1)], [0.72, 0.2, green(1.4)], [0, 0.2, green(1.7)]], 9, pose);
    // A share of 0 belongs to the first pad alone, so there is one flower to a clump. Its petals
    // go from short and upright to long and low.
    for (let petal = 0; share === 0 && petal < 9; petal++) {
      const out = 0.3 + 0.05 * petal;
      form.blade(GOLDEN_ANGLE * petal, [[0, 0.2, 0.03], [0.65 * out, 0.42, 0.17], [out, 0.95 - 0.05 * petal, 0]], (up) => dyed(0.6 + 0.7 * up, 0.3));
    }
  }),
  crystals: clump(5, (form, bearing, share) => {
    const pose = standing(bearing, 0.25 * share, 0.1 + share, 1 - 0.65 * share);
    // Two rings just 0.01 apart make the colour jump at the shoulder instead of fading.
    form.turned([[0.09, -0.2, dyed(0.3, 0.2)], [0.16, 0.74, dyed(0.9, 0.4)], [0.16, 0.75, dyed(1.4, 0.4)], [0, 1, [new Color(1, 1, 1), 0.2, 0.6]]], 5, pose);
  }),
};
