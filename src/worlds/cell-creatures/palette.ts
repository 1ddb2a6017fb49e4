/** The colours that the cell worlds share. */
export const CELL_PALETTE = Object.freeze({
  background: 0x102e32,
  fog: 0x17383b,
  membrane: 0x608d7e,
  shadow: 0x213d41,
  pearl: 0xd5d5b2,
  jade: 0x6f9f8d,
  amber: 0xdca56c,
  rose: 0xc78c8d,
  water: 0x8bc6c1,
});

/** "#rrggbb" */
export function hexColour(colour: number): string {
  return `#${colour.toString(16).padStart(6, '0')}`;
}
