import { Vector3 } from 'three';
import type { CellPlanetContext } from '../../../../engine/contracts/world-context';
import type { CameraDirector } from '../../../planet-trajectory';
import type { CellGroundImpact } from '../../surface/falling-cells/falling-cell';
import type { PlanetBlasts } from './blasts';

interface StruckGround {
  readonly ctx: Pick<CellPlanetContext, 'collapseSound'>;
  readonly player: { readonly pos: Vector3 };
  readonly director: Pick<CameraDirector, 'shake'>;
  readonly blasts: PlanetBlasts;
}

/** The camera feels it within, m. */
const FELT_WITHIN = 230;
const DAMAGE = { perSpeed: 5, most: 220, mostToPlayer: 35 };
/** m/s */
const PUSH = { least: 6, perSpeed: 0.22, most: 18 };

/** A fallen cell comes down with a blast that spares the cell itself. */
export function strikeGround(
  { ctx, player, director, blasts }: StruckGround,
  { id, cellId, position, speed, radius }: CellGroundImpact,
): void {
  const point = new Vector3(...position);
  ctx.collapseSound(point, speed);
  director.shake(Math.max(0, 1 - point.distanceTo(player.pos) / FELT_WITHIN));
  blasts.blast(point, {
    id: `falling-impact-${id}`,
    source: 'falling-cell',
    excludeId: cellId,
    radius,
    damage: Math.min(DAMAGE.most, DAMAGE.perSpeed * speed),
    strength: Math.min(PUSH.most, PUSH.least + PUSH.perSpeed * speed),
    playerDamage: Math.min(DAMAGE.mostToPlayer, speed),
  });
}
