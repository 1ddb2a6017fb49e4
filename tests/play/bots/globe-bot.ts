import type { PointXZ } from '../../../src/math/vectors';
import type { GlobeGame } from '../games/globe-game';
import { distance } from './flat-map/driver';
import { findRoute } from './flat-map/route';
import { GlobeHelm } from './globe-helm';

const LOOKS_AHEAD = 9; // m
const FASTEST = 12; // m/s

/** Drives to a place of the map with a player's means: he reads the way off the flat map, and steers on the globe. */
export class GlobeBot {
  private route: PointXZ[];
  private readonly helm: GlobeHelm;

  constructor(
    private readonly globe: Pick<GlobeGame, 'game' | 'world'>,
    private readonly goal: PointXZ,
  ) {
    this.route = findRoute(globe.game, this.place, goal);
    this.helm = new GlobeHelm(globe, (off) => FASTEST * Math.max(0.15, 1 - Math.abs(off)));
  }

  get place(): PointXZ {
    const { x, z } = this.globe.world.surface.chart.fromWorld(this.globe.game.player.pos);
    return { x: x!, z: z! };
  }

  /** One step; true once he is there. */
  drive(): boolean {
    const { game, world } = this.globe;
    const { place, route } = this;
    if (distance(place, this.goal) < 2 * LOOKS_AHEAD) {
      game.publicGame.move(0, 0);
      return true;
    }
    while (route.length > 1 && distance(route[0]!, place) < LOOKS_AHEAD) route.shift();
    const isFree = this.helm.steer(world.surface.chart.point(route[0]!.x, route[0]!.z));
    if (isFree) this.route = findRoute(game, place, this.goal);
    return false;
  }
}
