import type { Goals } from '../goal';
import { drawCallGoal } from './draw-calls';

/** Map codes from 1 on; the setting MAP_CODES asks for more or fewer. */
const CODES = Number(process.env.MAP_CODES ?? 4);

const starts = (world: string): string[] =>
  Array.from({ length: CODES }, (_, index) => `mode=sandbox&world=${world}&seed=${index + 1}`);

export const goals: Goals = () =>
  ['classic', 'wide'].map((world) => drawCallGoal(`the ${world} map, codes 1 to ${CODES}`, starts(world)));
