import {
  BoxGeometry,
  type BufferGeometry,
  Color,
  Float32BufferAttribute,
  Matrix4,
  Mesh,
  type MeshLambertMaterial,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import type { HouseShape } from './house-shape';
import { SILHOUETTE_MATERIAL } from './structure-geometry';
import type { StructurePart } from './structure-part';

const WALL_COLOUR = new Color(0xbdb79f);

/** Walls and roof as one mesh: all that an untouched house costs from afar. */
export function buildSilhouette(
  { width = 0, depth = 0, wallHeight = 0 }: Partial<HouseShape>,
  parts: Iterable<StructurePart>,
): Mesh {
  const walls = new BoxGeometry(width, wallHeight, depth).translate(0, wallHeight / 2, 0);
  const pieces = [painted(walls, new Matrix4(), WALL_COLOUR)];
  walls.dispose();
  for (const { tag, m } of parts) {
    if (tag === 'roof') pieces.push(painted(m.geometry, m.matrix, (m.material as MeshLambertMaterial).color));
    // Without them one would look through the house, under its roof.
    if (tag === 'gable') pieces.push(painted(m.geometry, m.matrix, WALL_COLOUR));
  }
  const silhouette = new Mesh(mergeGeometries(pieces), SILHOUETTE_MATERIAL);
  for (const piece of pieces) piece.dispose();
  silhouette.receiveShadow = true;
  return silhouette;
}

function painted(source: BufferGeometry, matrix: Matrix4, colour: Color): BufferGeometry {
  const piece = source.index ? source.toNonIndexed() : source.clone();
  piece.deleteAttribute('uv');
  piece.applyMatrix4(matrix);
  const corners = piece.getAttribute('position').count;
  const colours = Array.from({ length: corners }, () => [colour.r, colour.g, colour.b]).flat();
  return piece.setAttribute('color', new Float32BufferAttribute(colours, 3));
}
