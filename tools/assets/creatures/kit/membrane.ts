import type { Vector3 } from 'three';
import type { Weights } from './flesh.ts';
import type { Paint } from './paint.ts';
import type { Skin } from './skin.ts';

/** What a membrane is stretched on: a chain of points, and the bone of each link between two of them. */
export interface Rib {
  points: readonly Vector3[];
  bones: readonly string[];
}

interface Membrane {
  from: Rib;
  to: Rib;
  rows: number;
  columns: number;
  /** Share of its length that the free edge draws back midway between the ribs. */
  scallop: number;
  /** How far the middle of the free edge bellies out. */
  sag: Vector3;
  /** Share of its length that is torn from each column. */
  tears?: readonly number[];
  paint(across: number, along: number, column: number): Paint;
}

function onRib({ points, bones }: Rib, share: number): { place: Vector3; bone: string } {
  const at = share * bones.length;
  const link = Math.min(Math.floor(at), bones.length - 1);
  return { place: points[link]!.clone().lerp(points[link + 1]!, at - link), bone: bones[link]! };
}

/** A sagging, scalloped sheet between two ribs; it blends their bones. */
export function membrane(skin: Skin, { from, to, rows, columns, scallop, sag, tears, paint }: Membrane): void {
  let before: number[] = [];
  for (let row = 0; row <= rows; row++) {
    const vertices = Array.from({ length: columns + 1 }, (_, column) => {
      const across = column / columns;
      const slack = Math.sin(Math.PI * across);
      // The ribs may start in one point, where triangles would have no area.
      const share = Math.max(row / rows, 0.02);
      const along = share * (1 - scallop * slack) - (tears?.[column] ?? 0) * share ** 3;
      const [a, b] = [onRib(from, along), onRib(to, along)];
      const fold = column % 2 ? 1.12 : 0.88;
      const place = a.place.lerp(b.place, across).addScaledVector(sag, slack * along * fold);
      const weights: Weights = [
        [a.bone, 1 - across],
        [b.bone, across],
      ];
      return skin.vertex(place, paint(across, share, column), weights);
    });
    for (let column = 0; row > 0 && column < columns; column++) {
      skin.triangle(before[column]!, before[column + 1]!, vertices[column + 1]!);
      skin.triangle(before[column]!, vertices[column + 1]!, vertices[column]!);
    }
    before = vertices;
  }
}
