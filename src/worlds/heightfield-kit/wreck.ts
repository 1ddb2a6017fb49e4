import type { Detach } from '../../engine/contracts/debris';
import type { PlayerRecord } from '../../engine/contracts/player-record';
import type { LaserControl } from '../../engine/contracts/sub-world';
import { GameplayRandom } from '../../math/random-streams';

/** m/s: the most to either side, and up. */
const SCATTER = 7;
const LIFT = 12;

/** What the player's death does to his tank in any world on a height field. */
export class Wreck {
  destroyed = false;

  constructor(
    private readonly player: PlayerRecord,
    private readonly laser: Pick<LaserControl, 'cancel'>,
    private readonly detach: Detach,
  ) {}

  /** Throws the turret off in pieces. True the first time, when the world adds its own fire and flash. */
  blowUp(): boolean {
    this.laser.cancel('death');
    if (this.destroyed) return false;
    this.destroyed = true;
    const { t: rig } = this.player;
    const random = new GameplayRandom(1);
    const scatter = () => random.range(-SCATTER, SCATTER);
    for (const mesh of rig.fragmentMeshes(rig.turret)) this.detach(mesh, { x: scatter(), y: LIFT, z: scatter() });
    return true;
  }
}
