import type { PlayerRecord } from '../../../engine/contracts/player-record';
import type { CaveCreature } from '../cave-life';

/** A slower tank crushes nothing, m/s. */
const SLOWEST = 2;
/** Half the tank's footprint and its reach in height, m. */
const FOOTPRINT = { across: 3.2, along: 4.2, height: 3 };
/** Hit points a second for each m/s above the first. */
const GRINDING = 22;
/** The share of the tank's way that a survivor is pushed along. */
const PUSH = 0.4;

/** The tracks grind the walkers that they run into. */
export class Crusher {
  crushHits = 0;

  constructor(
    private readonly player: PlayerRecord,
    private readonly creatures: readonly CaveCreature[],
  ) {}

  crushCreatures(dt: number): void {
    const { alive, pos, yaw, sp } = this.player;
    if (!alive || Math.abs(sp) < SLOWEST) return;
    const sin = Math.sin(yaw);
    const cos = Math.cos(yaw);
    for (const creature of this.creatures) {
      if (!creature.alive || creature.species.flies || Math.abs(creature.pos.y - pos.y) > FOOTPRINT.height) continue;
      const x = creature.pos.x - pos.x;
      const z = creature.pos.z - pos.z;
      const body = 0.3 * creature.radius;
      if (Math.abs(x * cos - z * sin) >= FOOTPRINT.across + body) continue;
      if (Math.abs(x * sin + z * cos) >= FOOTPRINT.along + body) continue;
      creature.hit((Math.abs(sp) - 1) * dt * GRINDING, pos);
      if (creature.alive) creature.shove(sin * sp * dt * PUSH, cos * sp * dt * PUSH);
      this.crushHits++;
    }
  }
}
