import { type Mesh, Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';
import type { Fragments } from '../heightfield-kit';
import { pieceOf, worldTriangles } from './pieces';

/** How one DNA comes apart. */
export interface DnaScatter {
  owner: string;
  most: number;
  /** m */
  leastSize: number;
  /** m/s away from the origin, by the piece's number, and upwards. */
  speed(piece: number): number;
  lift: number;
  /** rad/s */
  spin(piece: number): Point3;
}

/** Seconds of its flight that a piece has behind it when it appears. */
const HEAD_START = 0.08;

/** Throws the parts that still show as pieces without a body. Returns how many. */
export function scatterDna(parts: readonly Mesh[], origin: Vector3, scatter: DnaScatter, fragments: Fragments): number {
  const thrown = parts.filter((part) => part.visible).slice(0, scatter.most);
  thrown.forEach((part, number) => {
    const geometry = worldTriangles(part.geometry, part.matrixWorld);
    const piece = pieceOf(geometry, part.material, scatter.owner, scatter.leastSize);
    const velocity = new Vector3().subVectors(piece.position, origin).setLength(scatter.speed(number));
    velocity.y += scatter.lift;
    piece.position.addScaledVector(velocity, HEAD_START);
    piece.userData.visualOnly = true;
    fragments.scene.add(piece);
    fragments.add(piece, piece.scale, velocity, scatter.spin(number));
  });
  return thrown.length;
}
