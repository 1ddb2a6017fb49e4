import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import { segmentWithinRadius } from '../../../math/segments';
import type { BattleContext } from '../../contracts/battle-context';
import type { GameEntity } from '../../contracts/game-entity';

export type LineOfSight = (from: Vector3, to: Vector3) => boolean;

/** Grass and small bumps hide nobody, m. */
const LOW_COVER = 0.4;
/** A column of smoke hides what passes this close to its middle, m. */
const SMOKE_REACH = 6.5;
const SMOKE_HEIGHT = 2.5;

const middle = new Vector3();
const smoke = new Vector3();
const nearby: GameEntity[] = [];

/** Whether one point of the flat map is seen from another: ground, smoke and boulders stand in the way. */
export function createLineOfSight({ ground, registry }: Pick<BattleContext, 'ground' | 'registry'>): LineOfSight {
  const isAboveGround = (from: Vector3, to: Vector3): boolean => {
    const steps = clamp(Math.floor(Math.hypot(to.x - from.x, to.z - from.z) / 7), 4, 40);
    for (let step = 1; step < steps; step++) {
      const { x, y, z } = middle.lerpVectors(from, to, step / steps);
      if (ground.terrainHeight(x, z) > y + LOW_COVER) return false;
    }
    return true;
  };

  const isClearOfSmoke = (from: Vector3, to: Vector3): boolean => {
    for (const { p, t } of registry.hazards) {
      if (t <= 1) continue;
      smoke.copy(p).y += SMOKE_HEIGHT;
      if (segmentWithinRadius(from, to, smoke, SMOKE_REACH)) return false;
    }
    return true;
  };

  const isClearOfRocks = (from: Vector3, to: Vector3): boolean => {
    middle.lerpVectors(from, to, 0.5);
    for (const entity of registry.near(middle, middle.distanceTo(from), nearby)) {
      if (entity.rock && entity.alive && segmentWithinRadius(from, to, entity.pos, 0.8 * entity.hitR)) return false;
    }
    return true;
  };

  return (from, to) => isAboveGround(from, to) && isClearOfSmoke(from, to) && isClearOfRocks(from, to);
}
