import { Vector3 } from 'three';
import type { GameEntity } from '../../../src/engine/contracts/game-entity';
import { MINIMAP_SIZE } from '../../../src/engine/rendering/minimap-player';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import type { GlobeGame } from '../games/globe-game';
import { Screen, type Sighting } from '../screen';
import { GlobeBot } from './globe-bot';

/** Seconds between two looks at the screen, and until he thinks again of where he drives. */
const REACTION = 0.25;
const REROUTE = 8;
/** Of an enemy on the minimap. */
const RED = '#ff746c';
const METRES_PER_PIXEL = 220 / MINIMAP_SIZE;
/** Under fire he drives across the enemy's line, so far, and no nearer to him; m. */
const ASIDE = 60;
const STAND_OFF = 60;
/** The heavy round reaches far back, m. */
const HEAVY_FROM = 65;
const TURNS = 12;
/** Cosine of the steepest ground that he seeks. */
const LEVEL = 0.9;
/** He fires when the mark on the ground is so near to what he wants to hit, as a share of the blast's radius. */
const CLOSE_ENOUGH = 0.5;
/** Less charge throws a round higher: over a hill or a house. */
const CHARGES = [1, 0.5, 0.25];

/** Fights the waves with a player's means, and knows no more than the screen shows him. */
export class GlobeFighter {
  private readonly screen: Screen<GameEntity>;
  private time = 0;
  private looked = Number.NEGATIVE_INFINITY;
  private way?: { bot: GlobeBot; until: number };
  private side = 1;

  constructor(private readonly globe: GlobeGame) {
    const { world } = globe;
    this.screen = new Screen(globe, {
      things: () =>
        world.content.entities.filter(({ kind, alive }) => alive && (kind === 'enemy' || kind === 'supply')),
      middle: ({ pos }) => world.surface.upAt(pos).multiplyScalar(1.6).add(pos),
      isCovered: (camera, middle, thing) => world.hidesSpeaker(camera, middle, thing),
    });
  }

  /** Before every step. */
  update(): void {
    this.time += FIXED_STEP;
    if (this.time >= this.looked + REACTION) {
      this.screen.draw(REACTION);
      this.looked = this.time;
      this.decide();
    }
    if (!this.way) this.globe.game.publicGame.move(0, 0);
    else if (this.way.bot.drive() || this.time > this.way.until) this.way = undefined;
  }

  private decide(): void {
    const enemy = this.nearest('enemy');
    const place = enemy?.at ?? this.nearestMark();
    if (enemy) this.shootAt(enemy);
    // The camera looks where the gun points.
    else if (place) this.globe.world.globe.gunnery.solver.aimAt(place);
    if (this.way) return;
    const goal = place ? this.across(place) : this.nearest('supply')?.at;
    if (!goal) return;
    const { x, z } = this.globe.world.surface.chart.fromWorld(goal);
    this.way = { bot: new GlobeBot(this.globe, { x: x!, z: z! }), until: this.time + REROUTE };
  }

  private nearest(wanted: string): Sighting | undefined {
    const { pos } = this.globe.game.player;
    const seen = this.screen.sightings.filter(({ kind }) => kind === wanted);
    return seen.sort((a, b) => a.at.distanceTo(pos) - b.at.distanceTo(pos))[0];
  }

  /** A player reads the map as if all stood on level ground. */
  private nearestMark(): Vector3 | undefined {
    const dots = this.screen.marks.filter(({ colour }) => colour === RED);
    const [dot] = dots.sort((a, b) => Math.hypot(a.x, a.y) - Math.hypot(b.x, b.y));
    if (!dot) return undefined;
    const { game, world } = this.globe;
    const { forward, right } = world.globe.tank.frame();
    const ahead = game.player.pos.clone().addScaledVector(forward, METRES_PER_PIXEL * dot.y);
    return ahead.addScaledVector(right, -METRES_PER_PIXEL * dot.x);
  }

  /** Across the enemy's line of fire, to the other side each time, where there is dry and level ground. */
  private across(enemy: Vector3): Vector3 {
    const { game, world } = this.globe;
    const { pos } = game.player;
    const up = world.surface.upAt(pos);
    const ahead = enemy.clone().sub(pos).projectOnPlane(up);
    const way = ahead.clone().setLength(ahead.length() - STAND_OFF);
    this.side = -this.side;
    way.add(new Vector3().crossVectors(up, ahead).setLength(this.side * ASIDE));
    const place = way.clone().add(pos);
    for (let turn = 0; turn < TURNS && !this.isFit(place); turn++) {
      place.copy(way.applyAxisAngle(up, (this.side * 2 * Math.PI) / TURNS)).add(pos);
    }
    return place;
  }

  private isFit(place: Vector3): boolean {
    const { surface } = this.globe.world;
    return surface.waterDepthAt(place) === 0 && surface.normalAt(place).dot(surface.upAt(place)) > LEVEL;
  }

  /** Lays the gun on what he sees, and fires when the screen marks a hit there. */
  private shootAt({ at, motion }: Sighting): void {
    const { game, world } = this.globe;
    const { publicGame: keys, player, stage } = game;
    if (player.reload > 0.1 && player.heavy > 0.1) return;
    for (const charge of CHARGES) {
      keys.power(charge);
      const { round } = world.launch();
      const flight = at.distanceTo(player.pos) / round.velocity;
      const point = at.clone().addScaledVector(motion, flight);
      world.globe.gunnery.solver.aimAt(point);
      world.updatePrediction();
      const mark = world.sight(stage.camera.position);
      if (!mark.point) continue;
      const burst = new Vector3(...mark.point);
      const isSafe = ({ radius }: { radius: number }) => burst.distanceTo(player.pos) > 1.1 * radius + 8;
      if (burst.distanceTo(point) > CLOSE_ENOUGH * round.radius || !isSafe(round)) continue;
      if (player.heavy <= 0 && burst.distanceTo(player.pos) > HEAVY_FROM) keys.fire(true);
      keys.fire(false);
      return;
    }
  }
}
