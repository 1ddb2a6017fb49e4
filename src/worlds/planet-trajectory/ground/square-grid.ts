import { BufferGeometry } from 'three';

/** The triangles of a grid whose node (i, j) is vertex i × (segments + 1) + j; they face along i × j. */
export function squareGrid(segments: number): BufferGeometry {
  const side = segments + 1;
  const corners: number[] = [];
  for (let i = 0; i < segments; i++) {
    for (let j = 0; j < segments; j++) {
      const at = i * side + j;
      corners.push(at + side, at + 1, at, at + side, at + side + 1, at + 1);
    }
  }
  return new BufferGeometry().setIndex(corners);
}
