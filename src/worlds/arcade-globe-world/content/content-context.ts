import { type Object3D, Vector3 } from 'three';
import type { DebrisItem } from '../../../engine/contracts/debris';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { ArcadeImpact } from '../../../engine/contracts/structure-context';
import { type DebrisPool, type FireAndDust, strikeEntity } from '../../../engine/library';
import type { WorldCombatCallbacks } from '../battle/combat-callbacks';
import type { WaterDrain } from '../environment/sea';
import type { GlobeHost } from '../world/collaborators';
import { readGround } from './ground-reading';
import type { RailRoute } from './rail-route';

/** What the content needs of the combat runtime. */
export interface ContentCombat {
  readonly fragmentPool: DebrisPool;
  readonly fireAndDust: FireAndDust;
  attachWorld(): WorldCombatCallbacks;
}

export type ContentContext = ReturnType<typeof createContentContext>;

const up = new Vector3();
const place = { x: 0, z: 0 };

/**
 * How all that stands, drives and flies on the globe reaches it. Every function is bound, so builders may spread the
 * record. `height`, `ground` and `toWorld` take the flat map's coordinates: a world position gives a wrong answer.
 */
export function createContentContext(
  host: GlobeHost,
  combat: ContentCombat,
  railRoute: RailRoute,
  register: (entity: GameEntity) => void,
) {
  const { ctx, scene, surface, physics, environment, player, hostile, shake } = host;
  const { supportCollapse, partFalls, markReplay } = host;
  const { fragmentPool, fireAndDust } = combat;
  const { supplies, seed, reward, message, makeEnemyTank, enemyGunSound, enterLower, loadApocalypse } = ctx;
  const { chart, originalWorld } = surface;
  const callbacks = combat.attachWorld();
  const height = (x: number, z: number): number => originalWorld.terrain.sampleHeight(x, z);
  return {
    ...callbacks,
    ...{ scene, surface, physics, hostile, shake, supportCollapse, partFalls, markReplay, register },
    ...{ supplies, seed, reward, message, makeEnemyTank, enemyGunSound, enterLower, loadApocalypse },
    forms: supplies.forms,
    fireAndDust,
    effects: fireAndDust.effects,
    plumes: fireAndDust.plumes,
    railRoute,
    railDir: 1,
    height,
    ground: height,
    player: () => player.pos,
    warmup: (samples: readonly Object3D[]) => host.drawer.warmupWithNextFrame(samples),
    playerEntity: () => player,
    surfaceAt: (point: Vector3) => readGround(surface, point),
    setWaterDrain: (drain: WaterDrain) => environment.setWaterDrain(drain),
    toWorld: ({ x, y, z }: Vector3, out?: Vector3) => chart.point(x, z, y, out),
    toLocal(point: Vector3, out = new Vector3()): Vector3 {
      const altitude = point.distanceTo(chart.center) - chart.radius;
      chart.locate(chart.upAt(point, up), place);
      return out.set(place.x, altitude, place.z);
    },
    recycle(item: DebrisItem): void {
      const index = fragmentPool.items.indexOf(item);
      if (index >= 0) fragmentPool.drop(index);
    },
    /** A blow of a rock or a train; true when an enemy tank died of it. */
    impact(blow: ArcadeImpact): boolean {
      if (blow.target !== physics.tank) return strikeEntity(blow);
      callbacks.damagePlayer(blow.damage, blow.source);
      return false;
    },
  };
}
