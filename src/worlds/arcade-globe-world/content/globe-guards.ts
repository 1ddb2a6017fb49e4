import type { Vector3 } from 'three';
import type { OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import { GUARD_RULES, GUARD_SKINS, searchGuardRing } from '../../../engine/library';
import type { GlobeEnemyTank } from '../actors/globe-enemy-tank';
import type { ContentContext } from './content-context';
import type { Reinforcements } from './reinforcements';

export interface GuardGroup {
  readonly id: string;
  /** On the flat map, and on the globe. */
  readonly site: OriginalWorldSnapshot['guards'][number]['site'];
  readonly position: Vector3;
  spawned: boolean;
  readonly enemies: GlobeEnemyTank[];
}

const TIERS = [0, 1, 2] as const;
/** Cosine of the steepest ground on which a guard appears. */
const LEVEL_ENOUGH = 0.7;
/** After a search that found no room, s. */
const RETRY = 0.5;

/** Sends the guards of a big site when the player first comes near it. */
export class GlobeGuards {
  readonly groups: readonly GuardGroup[];
  private pause = 0;

  constructor(
    private readonly ctx: ContentContext,
    private readonly reinforcements: Pick<Reinforcements, 'spawnEnemy'>,
  ) {
    const { originalWorld, chart } = ctx.surface;
    this.groups = originalWorld.guards.map(({ id, site }) => {
      return { id, site, position: chart.point(site.x, site.z, site.y), spawned: false, enemies: [] };
    });
  }

  update(dt: number): void {
    const { hostile, player } = this.ctx;
    this.pause -= dt;
    if (this.pause > 0 || !hostile()) return;
    for (const group of this.groups) {
      if (group.spawned || group.position.distanceTo(player()) > GUARD_RULES.waking) continue;
      this.send(group);
      group.spawned = group.enemies.length > 0;
      if (!group.spawned) this.pause = RETRY;
    }
  }

  private send(guard: GuardGroup): void {
    for (const tier of TIERS) {
      const place = searchGuardRing(guard.site, tier / TIERS.length, this.freePlace);
      const enemy = place && this.reinforcements.spawnEnemy(tier, place, { skin: GUARD_SKINS[tier], guard });
      if (enemy) guard.enemies.push(enemy);
    }
  }

  private readonly freePlace = (x: number, z: number): Vector3 | undefined => {
    const { surface, railRoute, player, canOccupy } = this.ctx;
    const height = surface.heightAt(x, z);
    const place = surface.chart.point(x, z, height);
    const isFit =
      height > GUARD_RULES.lowestGround &&
      place.distanceTo(player()) >= GUARD_RULES.outOfSight &&
      !surface.waterAt(place).liquid &&
      surface.normalAt(place).dot(surface.upAt(place)) >= LEVEL_ENOUGH &&
      railRoute.nearest(place).distance >= GUARD_RULES.offRail &&
      canOccupy(place, null);
    return isFit ? place : undefined;
  };
}
