/**
 * What the game has reached where a goal has long been out of its reach, by goal and figure. The bench holds it to that and
 * a tenth more, on a quiet machine, and prints the goal beside it as a wish: a goal that is always missed tells nobody of
 * a slower step.
 */
export const REACHED: Readonly<Record<string, number>> = {};
