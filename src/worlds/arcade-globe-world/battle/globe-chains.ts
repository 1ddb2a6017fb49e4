import { Vector3 } from 'three';
import type { ImpactRecord } from '../../../engine/contracts/game-entity';
import { ChainImpacts } from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import type { GlobeHost } from '../world/collaborators';
import type { GlobePuffs } from './globe-puffs';

/** A blow with less leaves no mark on the ground, J. */
const CRATER_ENERGY = 18000;
/** Of the blast by which a thing without armour or parts feels a blow, m. */
const BLOW_REACH = 6;
const POINTS_PER_OBJECT = 15;

/** What a heavy body does to what it hits. One chain hurts each tank once. */
export function chainImpact(
  { ctx, physics }: Pick<GlobeHost, 'ctx' | 'physics'>,
  record: ImpactRecord,
): boolean | number {
  const { target, damage, position, direction, root, source } = record;
  const hit = {
    source: 'impact',
    hitId: `globe-chain:${root}:${target.id}`,
    point: position,
    normal: direction,
    direction,
  };
  if (target === physics.tank) return (ctx.damage(damage, source, hit)?.damage ?? 0) > 0;
  const entity = target.gameEntity;
  if (!entity?.alive) return false;
  if (entity.impact && record.shape) return entity.impact(record);
  if (entity.damage) return (entity.damage(damage, hit)?.damage ?? 0) > 0;
  entity.blast?.(new Vector3(...position), BLOW_REACH, damage);
  return entity.blast !== undefined;
}

export function createGlobeChains(
  host: Pick<GlobeHost, 'ctx' | 'physics' | 'surface' | 'status'>,
  puffs: GlobePuffs,
): ChainImpacts {
  const { ctx, physics, surface, status } = host;
  return new ChainImpacts(physics, {
    enabled: () => status.active && !status.disposed,
    impact: (record) => chainImpact(host, record),
    terrainImpact({ energy, position }) {
      if (energy < CRATER_ENERGY) return false;
      surface.crater(new Vector3(...position), clamp(Math.sqrt(energy) / 170, 1, 5), clamp(energy / 3e6, 0.06, 0.5));
      return true;
    },
    reward: (count) => ctx.reward(POINTS_PER_OBJECT * count, 'ЦЕПНАЯ РЕАКЦИЯ'),
    effect: ({ position }) => puffs.dust(new Vector3(...position)),
  });
}
