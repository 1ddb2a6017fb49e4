import { Vector3 } from 'three';
import type { ActivitySite } from '../../../src/worlds/cell-planet-world/shell/frontier/activity-site';
import { isDamaged, RECEPTOR } from '../../../src/worlds/cell-planet-world/shell/frontier/receptor-actions';
import type { ShotTarget } from '../../../src/worlds/cell-planet-world/surface/shot-target';
import type { PlanetGame } from '../games/planet-game';
import { routeFinder } from './route-finder';
import { shootAt, steerTo } from './threat-bot';

/** m */
const FIRES_WITHIN = 55;
const PASSES_WAYPOINT = 6;
/** s between two looks round. */
const GLANCE = 0.5;

/** Wins the planet with stick, low gear, gun and E. He is never put down anywhere, and nobody spares him. */
export class ConquestBot {
  private readonly findRoute: ReturnType<typeof routeFinder>;

  constructor(private readonly at: PlanetGame) {
    this.findRoute = routeFinder(at.planet);
  }

  /** Hunts them down, the nearest first. */
  defeat(foes: readonly ShotTarget[]): void {
    const { pos } = this.at.game.player;
    for (let sorties = 0; sorties < 12; sorties++) {
      const [foe] = foes.filter(({ alive }) => alive).sort((a, b) => a.pos.distanceTo(pos) - b.pos.distanceTo(pos));
      if (!foe) return;
      this.advance(foe.pos, () => !foe.alive);
    }
  }

  /** Stops at a site's receptor, takes its ATP and spends it on the tank. */
  refit({ position }: ActivitySite): void {
    const { game, world, pass } = this.at;
    const { player } = game;
    const isThere = () => player.pos.distanceTo(position) < RECEPTOR.reach - 1;
    for (let tries = 0; tries < 5 && !isThere(); tries++) {
      this.advance(position, isThere);
      this.halt();
    }
    pass(0.1);
    do world.interact('activity');
    while (isDamaged(player) && world.interact('repair').ok);
  }

  /** Drives towards a place, and stops to shoot whatever shows itself on the way. */
  private advance(place: Vector3, isDone: () => boolean): void {
    const { game, pass } = this.at;
    const { player, publicGame: keys } = game;
    const route = [...this.findRoute(player.pos, place), place];
    const before = new Vector3();
    let crawlsFor = 0;
    for (let glances = 0; glances < 300 && route.length > 0 && !isDone() && player.alive; glances++) {
      if (this.fight()) continue;
      before.copy(player.pos);
      pass(GLANCE, () => {
        while (route[0] && route[0].distanceTo(player.pos) < PASSES_WAYPOINT) route.shift();
        if (!route[0] || isDone()) return true;
        steerTo(this.at, route[0], route.length > 3 ? 12 : 5);
        return false;
      });
      crawlsFor = before.distanceTo(player.pos) < 0.2 ? 6 : crawlsFor - 1;
      keys.crawl(crawlsFor > 0);
    }
    keys.crawl(false);
  }

  /** True when he has fired. */
  private fight(): boolean {
    const { game, world, planet } = this.at;
    const { raiders, enemies, activities } = planet;
    const away = ({ pos }: ShotTarget) => pos.distanceTo(game.player.pos);
    const hasClearShot = (foe: ShotTarget): boolean => {
      if (!world.aimAt(foe.aimPoint())) return false;
      const met = planet.targetSearch.contact(world.launch().origin, foe.aimPoint());
      return !met || met.hit === foe || met.hit.kind === 'planet-tree';
    };
    const foe = [...raiders.entities, ...activities.enemies.entities, ...enemies.entities, ...activities.targets]
      .filter((foe) => foe.alive && away(foe) < FIRES_WITHIN)
      .find(hasClearShot);
    if (!foe) return false;
    this.halt();
    if (!hasClearShot(foe)) return false;
    shootAt(this.at, () => foe.aimPoint());
    return true;
  }

  private halt(): void {
    const { player, publicGame: keys } = this.at.game;
    this.at.pass(3, () => {
      keys.move(-Math.sign(player.sp), 0);
      return Math.abs(player.sp) < 0.5;
    });
    keys.move(0, 0);
  }
}
