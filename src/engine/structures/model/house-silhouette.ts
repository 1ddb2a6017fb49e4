import { BoxGeometry, Matrix4, Mesh, type MeshLambertMaterial } from 'three';
import { mergePartGeometries, type PaintedPart } from '../../../models/merged-parts';
import type { HouseShape } from './house-shape';
import { SILHOUETTE_MATERIAL } from './structure-geometry';
import type { StructurePart } from './structure-part';

const WALL_COLOUR = 0xbdb79f;

/** Walls and roof as one mesh: all that an untouched house costs from afar. */
export function buildSilhouette(
  { width = 0, depth = 0, wallHeight = 0 }: Partial<HouseShape>,
  parts: Iterable<StructurePart>,
): Mesh {
  const walls = new BoxGeometry(width, wallHeight, depth).translate(0, wallHeight / 2, 0);
  const pieces: PaintedPart[] = [{ shape: walls, colour: WALL_COLOUR, matrix: new Matrix4() }];
  for (const { tag, m } of parts) {
    // Without the gables one would look through the house, under its roof.
    if (tag !== 'roof' && tag !== 'gable') continue;
    const colour = tag === 'roof' ? (m.material as MeshLambertMaterial).color : WALL_COLOUR;
    pieces.push({ shape: m.geometry, colour, matrix: m.matrix });
  }
  const silhouette = new Mesh(mergePartGeometries(pieces), SILHOUETTE_MATERIAL);
  walls.dispose();
  silhouette.receiveShadow = true;
  return silhouette;
}
