/**
 * Moves an element that rests in the middle of the screen to a place of the picture: the edges are -1 and 1, and up is
 * positive. A transform, because `left` and `top` would have the page laid out and painted anew for every frame.
 */
export function placeOnScreen<Id extends string>(
  page: { style(id: Id, property: string, value: string): void },
  id: Id,
  { x, y }: { x: number; y: number },
): void {
  page.style(id, 'transform', `translate(${(50 * x).toFixed(2)}dvw, ${(-50 * y).toFixed(2)}dvh)`);
}
