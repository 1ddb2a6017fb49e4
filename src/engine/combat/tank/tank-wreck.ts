import { GameplayRandom } from '../../../math/random-streams';
import type { LaserControl } from '../../contracts/sub-world';
import type { CommonWorldContext } from '../../contracts/world-context';
import { type TurretThrow, throwTurret } from './throw-turret';

interface TankWreckParts extends Pick<TurretThrow, 'physics' | 'detach'> {
  ctx: Pick<CommonWorldContext, 'player' | 'spec'>;
  laser: Pick<LaserControl, 'cancel'>;
}

/** What the player's death does to his tank in a further world on a height field. */
export class TankWreck {
  destroyed = false;

  constructor(private readonly parts: TankWreckParts) {}

  /** True the first time, when the world adds its own fire and flash. */
  blowUp(): boolean {
    const { ctx, laser, physics, detach } = this.parts;
    laser.cancel('death');
    if (this.destroyed) return false;
    this.destroyed = true;
    // A stream of its own: the flat map's must not be drawn from.
    throwTurret(ctx.player.t, { mass: ctx.spec.mass, physics, random: new GameplayRandom(1), detach });
    return true;
  }
}
