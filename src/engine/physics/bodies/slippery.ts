/** Steps per second, and the points on which a block or a rock lies. */
const RATE = 60;
const POINTS = 4;

/**
 * A contact's friction for things that shall really slide. The solver reads the figure as the momentum that a body may
 * lose in one step at each point of contact, in units of its weight: a plain coefficient below the usual one changes
 * how hard things graze each other, but what lies on a slope sticks there.
 */
export function slippery(coefficient: number): number {
  return coefficient / RATE / POINTS;
}
