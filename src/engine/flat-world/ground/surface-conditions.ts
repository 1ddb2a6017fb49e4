import type { Puddle } from '../../contracts/flat-terrain';
import type { SurfaceConditions } from '../../contracts/ground-queries';
import { type GroundKind, MUD_KINDS } from './ground-materials';

/** The terrain triangle under a place. */
export interface GroundFace {
  face: number;
  kind: GroundKind;
  name: string;
  grip: number;
  drag: number;
}

export function emptyGroundFace(): GroundFace {
  return { face: 0, kind: 'grass', name: '', grip: 1, drag: 0 };
}

/** 0 in the pool's middle, 1 at its edge. */
function offsetIn(pool: Puddle, x: number, z: number): number {
  return Math.hypot((x - pool.x) / pool.rx, (z - pool.z) / pool.rz);
}

export function poolAt(x: number, z: number, puddles: readonly Puddle[]): Puddle | undefined {
  for (let index = 0; index < puddles.length; index++) {
    const pool = puddles[index]!;
    if (Math.abs(x - pool.x) < pool.rx && Math.abs(z - pool.z) < pool.rz && offsetIn(pool, x, z) < 1) return pool;
  }
  return undefined;
}

/** `height` is the ground's height; the first pool that covers the point answers alone. */
export function surfaceConditions(
  x: number,
  z: number,
  height: number,
  puddles: readonly Puddle[] = [],
  groundFace?: GroundFace,
): SurfaceConditions {
  const pool = poolAt(x, z, puddles);
  if (pool) {
    const mud = MUD_KINDS[pool.kind];
    return {
      kind: pool.kind,
      name: mud.name,
      color: mud.color,
      depth: Math.max(0, pool.level - height),
      viscosity: mud.viscosity * (1 - 0.25 * offsetIn(pool, x, z)),
    };
  }
  const depth = Math.max(0, -height);
  const isWater = depth > 0.05;
  return {
    // Written out one by one: spreading the record costs thirty times as much, and every tank asks in every step.
    face: groundFace?.face,
    grip: groundFace?.grip,
    drag: groundFace?.drag,
    materialKind: groundFace?.kind,
    kind: isWater ? 'river' : 'dry',
    name: isWater ? 'ВОДА' : (groundFace?.name ?? 'СУША'),
    depth,
    // A ford clogs the tracks like mud; in deep water they spin freely.
    viscosity: depth > 0.1 && depth < 1.7 ? 0.8 : 0,
  };
}
