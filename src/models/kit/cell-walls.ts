/**
 * GLSL of a Voronoi pattern: `cellWalls(place)` is 0 on the walls between cells of about one unit, and up to 1 in their
 * middles. With `stray` 0 the cells are squares; with 1 their middles lie anywhere.
 */
export function cellWallsGlsl(stray: number): string {
  return /* glsl */ `
float cellWalls(vec2 place) {
  vec2 home = floor(place);
  float nearest = 8.0;
  float second = 8.0;
  for (int x = -1; x <= 1; x++) for (int y = -1; y <= 1; y++) {
    vec2 cell = home + vec2(x, y);
    // A pattern may drift on for ever, and a phone's sine of a large number is coarse.
    vec2 key = sign(cell) * mod(abs(cell), 64.0);
    vec2 seed = fract(sin(vec2(dot(key, vec2(12.9, 7.8)), dot(key, vec2(3.9, 11.1)))) * 437.585);
    float away = distance(cell + 0.5 + ${stray.toFixed(2)} * (seed - 0.5), place);
    second = min(second, max(nearest, away));
    nearest = min(nearest, away);
  }
  return min(second - nearest, 1.0);
}`;
}
