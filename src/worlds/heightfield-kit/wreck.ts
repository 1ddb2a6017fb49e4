import type { Detach } from '../../engine/contracts/debris';
import type { PlayerRecord } from '../../engine/contracts/player-record';
import type { LaserControl } from '../../engine/contracts/sub-world';

/** m/s: the most to either side, and up. */
const SCATTER = 7;
const LIFT = 12;

const scatter = () => (2 * Math.random() - 1) * SCATTER;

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
    for (const mesh of rig.fragmentMeshes(rig.turret)) this.detach(mesh, { x: scatter(), y: LIFT, z: scatter() });
    return true;
  }
}
