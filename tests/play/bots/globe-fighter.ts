import type { GameEntity } from '../../../src/engine/contracts/game-entity';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import { GlobeEnemyTank } from '../../../src/worlds/arcade-globe-world/actors/globe-enemy-tank';
import type { GlobeGame } from '../games/globe-game';
import { GlobeBot } from './globe-bot';
import { shootOnGlobe } from './globe-gunner';

/** Seconds between two decisions, and between two looks at the map. */
const REACTION = 0.25;
const REROUTE = 12;
/** Seconds without a kill after which he drives up to his mark, whatever he could hit from here. */
const PATIENCE = 15;
const STAND_OFF = 35; // m

/** Fights the waves with a player's means: he looks along the arc before he fires, and drives after who hides. */
export class GlobeFighter {
  private time = 0;
  private decided = Number.NEGATIVE_INFINITY;
  private lastKill = { time: 0, kills: 0 };
  private way?: { bot: GlobeBot; until: number };

  constructor(private readonly globe: Pick<GlobeGame, 'game' | 'world'>) {}

  /** Before every step. */
  update(): void {
    this.time += FIXED_STEP;
    if (this.time >= this.decided + REACTION) this.decide();
    if (this.way) this.way.bot.drive();
    else this.globe.game.publicGame.move(0, 0);
  }

  private decide(): void {
    const { game, world } = this.globe;
    const { time } = this;
    const away = ({ pos }: GameEntity): number => pos.distanceTo(game.player.pos);
    const marks = world.content.entities
      .filter((entity) => entity instanceof GlobeEnemyTank)
      .filter((tank) => tank.alive && (!tank.guard || tank.see))
      .sort((a, b) => away(a) - away(b));
    const { kills } = game.score.stats;
    if (kills > this.lastKill.kills || !marks[0]) this.lastKill = { time, kills };
    this.decided = time;
    const canHit = marks.slice(0, 3).some((mark) => this.shoot(mark));
    const hunted = marks.find(({ guard }) => !guard);
    // What hides a tank can be shot away.
    if (hunted && !canHit && time > this.lastKill.time + PATIENCE) this.shell(hunted);
    if (!hunted || (canHit && time < this.lastKill.time + PATIENCE)) this.way = undefined;
    else if (!this.way || time > this.way.until) {
      const { x, z } = world.surface.chart.fromWorld(hunted.pos);
      // Another side of it each time.
      const goal = { x: x! + STAND_OFF * Math.sin(time), z: z! + STAND_OFF * Math.cos(time) };
      this.way = { bot: new GlobeBot(this.globe, goal), until: time + REROUTE };
    }
  }

  private shoot({ pos, direction, sp }: GlobeEnemyTank): boolean {
    const at = this.globe.world.surface.upAt(pos).multiplyScalar(1.6).add(pos);
    return shootOnGlobe(this.globe, { at, velocity: direction.clone().multiplyScalar(sp) });
  }

  private shell({ pos }: GlobeEnemyTank): void {
    const { game, world } = this.globe;
    game.publicGame.ammo('lob');
    game.publicGame.power(0.25);
    world.globe.gunnery.solver.aimAt(pos);
    const { origin, direction, round } = world.launch();
    const hasRoom = !world.combatRuntime.contact(origin, direction.setLength(round.radius).add(origin));
    if (hasRoom) game.publicGame.fire(false);
  }
}
