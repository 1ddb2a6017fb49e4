import { patchShader } from '../../../../models/kit/patch-shader';
import type { Bed, Flora, PlantFinish } from '../../../rendering/undergrowth/flora';
import { FORM_IDS, FORMS, type FormId, farBush } from './forms';

/** One way of drawing what grows on a map. */
export interface Layer extends Pick<Flora, 'beds' | 'reach'> {
  /** It takes every n-th of the map's spots in both directions, and so many along a plot's side. */
  readonly every: number;
  readonly spots: number;
  /** Factor on a plant's size. */
  readonly scale: number;
  /** Nothing for a form that it leaves out. */
  bedOf(form: FormId): number | undefined;
}

/** Pieces of one form that are drawn at most. */
const CAPACITY = { near: 3600, far: 6000 };
/** The far layer reaches so many times as far as the near one. */
const FAR = 3.2;

/** Every plant in its own form. `reach` is that of bushes and stones, `fineReach` the share of it for the others. */
export function nearLayer(reach: Flora['reach'], fineReach: number): Layer {
  const beds = FORM_IDS.map((name): Bed => {
    const { build, sway, isBold, castsShadow } = FORMS[name];
    const forms = { form: build(false), farForm: build(true) };
    return { name, ...forms, capacity: CAPACITY.near, reach: isBold ? 1 : fineReach, sway, castsShadow };
  });
  return { beds, reach, every: 1, spots: 5, scale: 1, bedOf: (form) => FORM_IDS.indexOf(form) };
}

/** They swell where the near bushes shrink. */
const TAKE_OVER: PlantFinish = {
  key: 'far',
  patch(shader) {
    shader.vertexShader = patchShader(shader.vertexShader, {
      before: '#include <project_vertex>',
      put: `transformed *= smoothstep( 0.7, 1.0, ${FAR} * distance( foot, plantFocus.xyz ) / max( 1.0, plantFocus.w ) );`,
    });
  },
};

/** Beyond a near layer of that reach, a few plain bushes stand for hedges and thickets. The lowest quality has none. */
export function farLayer([, middle, high]: Flora['reach']): Layer {
  return {
    beds: [{ name: 'far-bush', form: farBush(), capacity: CAPACITY.far, reach: 1, sway: 0, finish: TAKE_OVER }],
    reach: [0, FAR * middle, FAR * high],
    every: 2,
    spots: 8,
    scale: 1.35,
    bedOf: (form) => (form === 'bush' ? 0 : undefined),
  };
}
