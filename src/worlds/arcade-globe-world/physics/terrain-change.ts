import type { Body } from 'cannon-es';
import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { ColliderPatch } from '../../planet-trajectory';
import { type EditedGround, innerRadius, resampleHeightfieldPatch } from './patch-resampling';

/** What one edit of the ground has cost the physics. */
export interface TerrainChange {
  patchesUpdated: number;
  woken: number;
  verticesVisited: number;
  verticesUpdated: number;
  sampleQueries: number;
  /** Patches whose lowest height has moved. */
  cacheResets: number;
  /** m */
  maxResidual: number;
  revision: number;
  durationMs: number;
}

/** Bodies this far from an edit's rim wake up too, m. */
const WAKE_MARGIN = 4;

const middle = new Vector3();
const toBody = new Vector3();

/** Samples the patches in an edit's reach again, and wakes whatever lies there. */
export function followTerrainEdit(
  surface: EditedGround,
  patches: readonly ColliderPatch[],
  bodies: readonly Body[],
  normal: Point3,
  radius: number,
): TerrainChange {
  const began = performance.now();
  const change: TerrainChange = {
    patchesUpdated: 0,
    woken: 0,
    verticesVisited: 0,
    verticesUpdated: 0,
    sampleQueries: 0,
    cacheResets: 0,
    maxResidual: 0,
    revision: surface.revision,
    durationMs: 0,
  };
  middle.copy(normal).normalize();
  for (const patch of patches) {
    const toCorner = Math.asin(Math.min(1, (patch.half * Math.SQRT2) / innerRadius(surface)));
    if ((middle.angleTo(patch.normal) - toCorner) * surface.radius > radius + 1) continue;
    const { visited, changed, queries, maxResidual, cacheReset } = resampleHeightfieldPatch(
      patch,
      surface,
      middle,
      radius,
    );
    if (changed > 0) change.patchesUpdated++;
    if (cacheReset) change.cacheResets++;
    change.verticesVisited += visited;
    change.verticesUpdated += changed;
    change.sampleQueries += queries;
    change.maxResidual = Math.max(change.maxResidual, maxResidual);
  }
  for (const body of bodies) {
    if (body.mass <= 0) continue;
    const away = middle.angleTo(toBody.subVectors(body.position, surface.center)) * surface.radius;
    if (away > radius + body.boundingRadius + WAKE_MARGIN) continue;
    body.wakeUp();
    change.woken++;
  }
  change.durationMs = performance.now() - began;
  return change;
}
