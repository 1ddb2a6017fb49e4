import type { Body } from 'cannon-es';
import { BodySweep } from '../../../engine/library';

export function isGroundBody(body: Body): boolean {
  return body.cellTerrainPatchId !== undefined;
}

/** The broad phase of a planet. Patches overlap, so each body meets only the one that it was given. */
export class PlanetBroadphase extends BodySweep {
  /** Pairs refused so far because the patch was another body's. */
  filteredPairs = 0;

  override needBroadphaseCollision(a: Body, b: Body): boolean {
    if (avoids(a, b) || avoids(b, a) || !super.needBroadphaseCollision(a, b)) return false;
    if (mayStandOn(a, b) && mayStandOn(b, a)) return true;
    this.filteredPairs++;
    return false;
  }
}

function avoids(body: Body, other: Body): boolean {
  if (isGroundBody(other)) return body.cellTerrainContactOnly === true;
  if (body.cellGroundOnlyDebris) return true;
  const piece = body.cellNativeDebris;
  if (!piece) return false;
  return !!other.cellNativeDebris || (other.cellFallingCell !== undefined && piece.owner === other.cellFallingCell);
}

function mayStandOn(body: Body, other: Body): boolean {
  return !isGroundBody(other) || body.cellTerrainPatch === other.cellTerrainPatchId;
}
