import { BoxGeometry, Matrix4, Mesh, type MeshLambertMaterial } from 'three';
import { mergePartGeometries, type PaintedPart, paintedPart } from '../../../models/kit/merged-parts';
import type { HouseShape } from './house-shape';
import { SILHOUETTE_MATERIAL } from './structure-geometry';
import type { StructurePart } from './structure-part';

const WALL_COLOUR = 0xbdb79f;
const PANE_COLOUR = 0x53646c;
const PANE_HEIGHT = 1.5; // m
/** Panes stand out of the wall by half of this, m. */
const PANE_DEPTH = 0.14;
/** Window sills are the only frames so low, m. */
const SILL_HEIGHT = 0.2;

const box = new BoxGeometry();

/** Walls, windows and roof as one mesh: all that an untouched house costs from afar. */
export function buildSilhouette(
  { width = 0, depth = 0, wallHeight = 0 }: Partial<HouseShape>,
  parts: Iterable<StructurePart>,
): Mesh {
  const walls = new BoxGeometry(width, wallHeight, depth).translate(0, wallHeight / 2, 0);
  const pieces: PaintedPart[] = [{ shape: walls, colour: WALL_COLOUR, matrix: new Matrix4() }];
  for (const { tag, m } of parts) {
    if (tag === 'frame' && m.scale.y < SILL_HEIGHT) pieces.push(pane(m));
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

/** A dark window over its sill: without it a house is a box. */
function pane({ position, scale }: Mesh): PaintedPart {
  const isAlongX = scale.x > scale.z;
  return paintedPart(
    box,
    PANE_COLOUR,
    [isAlongX ? scale.x : PANE_DEPTH, PANE_HEIGHT, isAlongX ? PANE_DEPTH : scale.z],
    [position.x, position.y + PANE_HEIGHT / 2, position.z],
  );
}
