import { Vector3 } from 'three';
import { modulesDamaged } from '../../../src/engine/combat/damage/tank-combat';
import type { GameEntity } from '../../../src/engine/contracts/game-entity';
import { MINIMAP_SIZE } from '../../../src/engine/rendering/minimap-player';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import type { GlobeGame } from '../games/globe-game';
import { Screen, type Sighting } from '../screen';
import { GlobePilot, type Way } from './globe-pilot';

/** Seconds between two looks at the screen. */
const REACTION = 0.25;
/** Seconds after a hit in which he neither stands still nor looks at one place. */
const ALARM = 4;
/** Seconds without a sight of anybody after which he goes for the nearest enemy on the map. */
const PATIENCE = 6;
/** With the next enemy so far off, and out of sight, there is time for repairs and crates, m. */
const QUIET = 70;
/** Of an enemy on the minimap. */
const RED = '#ff746c';
const METRES_PER_PIXEL = 220 / MINIMAP_SIZE;
/** The heavy round reaches far back, m. */
const HEAVY_FROM = 50;
/** He fires when the mark on the ground is so near to what he wants to hit, as a share of the blast's radius. */
const CLOSE_ENOUGH = 0.5;
/** Less charge throws a round higher: over a hill or a house. */
const CHARGES = [1, 0.5, 0.25];

/** Fights the waves with a player's means, and knows no more than the screen shows him. */
export class GlobeFighter {
  private readonly screen: Screen<GameEntity>;
  private readonly pilot: GlobePilot;
  private time = 0;
  private looked = Number.NEGATIVE_INFINITY;
  private lastMet = 0;
  private lastHurt = Number.NEGATIVE_INFINITY;
  private hull = 0;

  constructor(private readonly globe: GlobeGame) {
    const { world } = globe;
    this.pilot = new GlobePilot(globe);
    this.screen = new Screen(globe, {
      things: () => world.content.entities.filter((thing) => thing.alive && matters(thing)),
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
    this.pilot.steer();
  }

  private decide(): void {
    const { time, pilot } = this;
    const { player } = this.globe.game;
    if (player.hp < this.hull) this.lastHurt = time;
    this.hull = player.hp;
    const enemy = this.nearest('enemy', 'traffic');
    const threats = this.enemiesOnMap();
    // The map doesn't show the armed carriers of the roads.
    if (enemy?.kind === 'traffic') threats.unshift(pilot.wayTo(enemy.at));
    if (enemy) {
      this.lastMet = time;
      this.shootAt(enemy);
    } else this.lookAt(threats[0]);
    this.drive(threats, enemy !== undefined);
  }

  private get isAlarmed(): boolean {
    return this.time < this.lastHurt + ALARM;
  }

  /** The camera looks where the gun points: all round while nobody is known, or somebody unseen has hit him. */
  private lookAt(enemy: Way | undefined): void {
    const bearing = 1.5 * Math.floor(this.time / 0.75);
    const way = enemy && !this.isAlarmed ? enemy : { x: 50 * Math.sin(bearing), z: 50 * Math.cos(bearing) };
    this.globe.world.globe.gunnery.solver.aimAt(this.pilot.placeOf(way));
  }

  private drive(threats: readonly Way[], isInSight: boolean): void {
    const { pilot, time } = this;
    const { combat, player } = this.globe.game;
    const [next] = threats;
    const isQuiet = !isInSight && !this.isAlarmed && !(next && Math.hypot(next.x, next.z) < QUIET);
    const isWading = pilot.leaveWater();
    const mends = isQuiet && !isWading && (combat.trackDamage.isDamaged || modulesDamaged(player));
    pilot.stand(mends);
    if (mends || isWading) return;
    const crate = isQuiet ? this.nearest('supply') : undefined;
    if (crate) pilot.approach(pilot.wayTo(crate.at));
    else if (next && time > this.lastMet + PATIENCE) pilot.approach(next);
    else {
      const planes = this.screen.sightings.filter(({ kind }) => kind === 'bomber');
      pilot.evade(threats, planes);
    }
  }

  private nearest(...wanted: string[]): Sighting | undefined {
    const { pos } = this.globe.game.player;
    const seen = this.screen.sightings.filter(({ kind }) => wanted.includes(kind));
    return seen.sort((a, b) => a.at.distanceTo(pos) - b.at.distanceTo(pos))[0];
  }

  /** The nearest first. */
  private enemiesOnMap(): Way[] {
    const dots = this.screen.marks.filter(({ colour }) => colour === RED);
    const ways = dots.map(({ x, y }) => ({ x: -METRES_PER_PIXEL * x, z: METRES_PER_PIXEL * y }));
    return ways.sort((a, b) => Math.hypot(a.x, a.z) - Math.hypot(b.x, b.z));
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

/** Besides what is hostile by its kind, he knows a road carrier by its turret. */
function matters({ kind, g }: GameEntity): boolean {
  return kind === 'enemy' || kind === 'supply' || kind === 'bomber' || (kind === 'traffic' && !!g?.userData.turret);
}
