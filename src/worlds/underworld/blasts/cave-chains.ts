import { Vector3 } from 'three';
import { roundSpec } from '../../../catalogues/round-spec';
import type { ShotEffects } from '../../../engine/contracts/effects';
import type { ImpactRecord } from '../../../engine/contracts/game-entity';
import type { UnderworldContext } from '../../../engine/contracts/world-context';
import { ChainImpacts, type TerrainPhysics } from '../../../engine/library';

interface CaveChainsParts {
  ctx: Pick<UnderworldContext, 'paused' | 'damage' | 'reward'>;
  physics: TerrainPhysics;
  effects: Pick<ShotEffects, 'impact'>;
  kineticCrater(impact: ImpactRecord): number | false;
}

/** Lighter blows leave the tank alone, and none takes more; hit points. */
const FELT = 4;
const HARDEST = 45;
const POINTS_PER_OBJECT = 40;
const SPARK = roundSpec('dart');

const point = new Vector3();
const direction = new Vector3();

/** What falling pieces and the tank itself do to whatever they strike. */
export function createCaveChains({ ctx, physics, effects, kineticCrater }: CaveChainsParts): ChainImpacts {
  const chains = new ChainImpacts(physics, {
    enabled: () => !ctx.paused(),
    terrainImpact: kineticCrater,
    impact(blow) {
      const entity = blow.target.gameEntity;
      if (blow.target !== physics.tank) return (entity?.alive && entity.impact?.(blow)) || false;
      if (blow.damage > FELT) ctx.damage(Math.min(HARDEST, blow.damage), 'УДАР ОБЛОМКА', { source: 'environment' });
      return false;
    },
    effect: (blow) => effects.impact(point.fromArray(blow.position), SPARK, direction.fromArray(blow.direction)),
    reward: (objects) => ctx.reward(POINTS_PER_OBJECT * objects, 'ЦЕПНОЕ РАЗРУШЕНИЕ'),
  });
  physics.ground.gameEntity = {
    kind: 'cave-floor',
    name: 'ГРУНТ',
    alive: true,
    pos: new Vector3(),
    radius: 0,
    hitR: 0,
  };
  chains.watch(physics.tank, { depth: 0, source: 'ТАНК' });
  return chains;
}
