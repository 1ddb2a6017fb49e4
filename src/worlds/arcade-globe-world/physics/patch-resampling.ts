import { Heightfield } from 'cannon-es';
import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { type ColliderPatch, nodeHeight, type TerrainPatch } from '../../planet-trajectory';
import type { GlobeSurface } from '../ground/globe-surface';

export type EditedGround = Pick<GlobeSurface, 'radius' | 'center' | 'minHeight' | 'maxHeight' | 'revision' | 'h'>;

interface Resampling {
  visited: number;
  changed: number;
  /** Heights asked of the surface. */
  queries: number;
  /** Nodes that had to be found by bisection. */
  fallbacks: number;
  /** m */
  maxResidual: number;
  /** The patch's lowest height has moved. */
  cacheReset: boolean;
}

/** m */
const ON_GROUND = 1e-7;
const UNCHANGED = 1e-9;
const BEYOND_BOUNDS = 1e-5;
const BISECTIONS = 32;

const node = new Vector3();

/** The least distance from the centre that the ground may take, m. */
export function innerRadius({ radius, minHeight }: EditedGround): number {
  return Math.max(radius / 4, radius + minHeight);
}

/**
 * Takes the nodes within `reach` metres of a unit direction from the ground again. A node that stood outside that cap
 * stands on ground that hasn't moved, and is left alone.
 */
export function resampleHeightfieldPatch(
  patch: ColliderPatch,
  surface: EditedGround,
  direction: Point3,
  reach: number,
): Resampling {
  const { data, step, half, basis } = patch;
  const { radius } = surface;
  const solver = new NodeSolver(patch, surface);
  const { result } = solver;
  const cosReach = Math.cos(clamp(reach / radius, 0, Math.PI)) - 1e-12;
  const alongX = basis.right.dot(direction);
  const alongY = -basis.forward.dot(direction);
  const alongZ = basis.normal.dot(direction);
  try {
    data.forEach((row, i) => {
      const x = i * step - half;
      for (let j = 0; j < row.length; j++) {
        const y = j * step - half;
        const z = radius + row[j]!;
        if (x * alongX + y * alongY + z * alongZ < cosReach * Math.sqrt(x * x + y * y + z * z)) continue;
        result.visited++;
        const height = solver.solve(x, y, row[j]!);
        if (Math.abs(height - row[j]!) < UNCHANGED) continue;
        row[j] = height;
        result.changed++;
      }
    });
  } finally {
    if (result.changed > 0) result.cacheReset = refreshBounds(patch);
  }
  patch.terrainRevision = surface.revision;
  return result;
}

/** True when the lowest height has moved. */
function refreshBounds(patch: ColliderPatch): boolean {
  const { body } = patch;
  const [shape] = body.shapes;
  if (!(shape instanceof Heightfield)) return false;
  const lowest = shape.minValue;
  shape.updateMinValue();
  shape.updateMaxValue();
  shape.updateBoundingSphereRadius();
  body.updateBoundingRadius();
  body.aabbNeedsUpdate = true;
  patch.dropGeometry();
  return shape.minValue !== lowest;
}

/** Finds where the lines of a patch's nodes meet the ground, and counts what that took. */
class NodeSolver {
  readonly result: Resampling = { visited: 0, changed: 0, queries: 0, fallbacks: 0, maxResidual: 0, cacheReset: false };
  readonly radius: number;
  readonly center: Vector3;

  constructor(
    private readonly patch: TerrainPatch,
    private readonly surface: EditedGround,
  ) {
    this.radius = surface.radius;
    this.center = surface.center;
  }

  h(direction: Point3): number {
    this.result.queries++;
    return this.surface.h(direction);
  }

  solve(x: number, y: number, guess: number): number {
    let height = nodeHeight(this, this.patch.basis, x, y, guess);
    let residual = Math.abs(this.overGround(x, y, height));
    if (residual >= ON_GROUND) {
      height = this.bisect(x, y);
      residual = Math.abs(this.overGround(x, y, height));
    }
    if (!Number.isFinite(height + residual)) throw new Error('Non-finite Arcade globe Heightfield edit');
    this.result.maxResidual = Math.max(this.result.maxResidual, residual);
    return height;
  }

  /** For a wall so steep that one guess says nothing of the next. */
  private bisect(x: number, y: number): number {
    const { surface, radius } = this;
    const heightAt = (fromCentre: number): number => Math.sqrt(Math.max(0, fromCentre ** 2 - x * x - y * y)) - radius;
    let low = heightAt(innerRadius(surface));
    let high = heightAt(radius + surface.maxHeight);
    this.result.fallbacks++;
    if (this.overGround(x, y, low) > BEYOND_BOUNDS || this.overGround(x, y, high) < -BEYOND_BOUNDS) {
      throw new Error('Arcade Surface height exceeds its declared Heightfield bounds');
    }
    let middle = low;
    for (let pass = 0; pass < BISECTIONS; pass++) {
      middle = (low + high) / 2;
      const gap = this.overGround(x, y, middle);
      if (Math.abs(gap) < ON_GROUND) break;
      if (gap > 0) high = middle;
      else low = middle;
    }
    return middle;
  }

  private overGround(x: number, y: number, height: number): number {
    const { normal, right, forward } = this.patch.basis;
    node.copy(normal).multiplyScalar(this.radius + height);
    node.addScaledVector(right, x).addScaledVector(forward, -y);
    return node.length() - this.radius - this.h(node);
  }
}
