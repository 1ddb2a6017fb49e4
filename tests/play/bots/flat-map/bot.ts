import { isDrivableWay } from '../../../../src/engine/combat/enemies/ground-movement';
import { type SupplyCrate, supplyTypes } from '../../../../src/engine/combat/enemies/supply-crate';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import type { PointXZ } from '../../../../src/math/vectors';
import { dodge } from './dodge';
import { Driver, distance } from './driver';
import { Gunner, type Mark } from './gunner';
import { marksOf } from './marks';

/** Seconds between two decisions, and how many marks he weighs in one. */
const REACTION = 0.25;
const WEIGHED = 5;
/** Nearer than this he can't fire without harm, m. */
const TOO_NEAR = 30;
/** Seconds for which he stays at one place while nothing comes of his shots. */
const PATIENCE = 12;

/** Plays a run with a player's means alone: he reads the world as one reads the screen, and changes it only by keys. */
export class Bot {
  private readonly driver: Driver;
  private readonly gunner: Gunner;
  private time = 0;
  private decided = -REACTION;
  private lastGain = { time: 0, score: 0 };
  private inSight?: Mark;
  private goal?: PointXZ;

  constructor(private readonly game: FlatGame) {
    this.driver = new Driver(game);
    this.gunner = new Gunner(game);
  }

  /** Before every step. */
  update(dt: number): void {
    this.time += dt;
    if (!this.game.player.alive) return;
    const isBurning = this.gunner.burn(this.inSight);
    if (!isBurning && this.time >= this.decided + REACTION) this.decide();
    this.driver.update(dt, this.goal);
  }

  private decide(): void {
    const { game, gunner, time } = this;
    const marks = marksOf(game).slice(0, WEIGHED);
    if (game.score.score > this.lastGain.score || !marks[0]) this.lastGain = { time, score: game.score.score };
    this.decided = time;
    this.inSight = marks.find((mark) => gunner.sees(mark));
    const wayOut = dodge(game);
    // A shot would make the crew begin anew.
    const isMending = game.combat.trackDamage.health.includes(0) && !wayOut;
    const canHit = isMending || gunner.shoot(marks);
    const isWading = game.soil.depth > 0.3;
    if (isWading) this.goal = this.shore();
    else if (wayOut) this.goal = wayOut;
    else if (!marks[0]) this.goal = this.nearestCrate();
    else if (canHit && time < this.lastGain.time + PATIENCE) this.goal = undefined;
    else this.goal = this.placeNear(marks[0].at);
  }

  /** Dry ground within reach of the mark; another side of it each time that his patience runs out. */
  private placeNear(mark: PointXZ): PointXZ {
    const { player, terrain } = this.game;
    const tries = Math.floor((this.time - this.lastGain.time) / (2 * PATIENCE));
    const bearing = Math.atan2(player.pos.x - mark.x, player.pos.z - mark.z);
    const isFar = distance(mark, player.pos) > 4 * TOO_NEAR;
    for (let turn = 0; turn < 40; turn++) {
      const angle = (isFar || tries === 0 ? bearing : 2.4 * tries) + 0.5 * turn;
      const away = TOO_NEAR * (1.7 + 0.1 * turn);
      const [x, z] = [mark.x + away * Math.sin(angle), mark.z + away * Math.cos(angle)];
      const isInside = Math.abs(x) < terrain.half - 25 && Math.abs(z) < terrain.halfZ - 25;
      if (isInside && terrain.terrainHeight(x, z) > 1 && terrain.terrainNormal(x, z).y > 0.85) return { x, z };
    }
    return mark;
  }

  /** The nearest dry ground, straight ahead rather than behind. */
  private shore(): PointXZ | undefined {
    const { player, terrain } = this.game;
    for (let reach = 10; reach < 200; reach += 4) {
      for (const turn of [0, 0.4, -0.4, 0.8, -0.8, 1.6, -1.6, 2.4, -2.4, Math.PI]) {
        const away = reach / (1 + 0.5 * Math.abs(turn));
        const [x, z] = [
          player.pos.x + away * Math.sin(player.yaw + turn),
          player.pos.z + away * Math.cos(player.yaw + turn),
        ];
        if (terrain.terrainHeight(x, z) > 1.5) return { x, z };
      }
    }
    return undefined;
  }

  private nearestCrate(): PointXZ | undefined {
    const { battle, registry, player } = this.game;
    const crates = (registry.updatables as SupplyCrate[]).filter(({ type }) => supplyTypes.includes(type));
    return crates.find(({ pos }) => distance(pos, player.pos) < 90 && isDrivableWay(battle, player.pos, pos))?.pos;
  }
}
