import { Vector3 } from 'three';
import type { FleetForms } from '../../../models/fleet/fleet-forms';
import type { BattleContext, EnemyTankEntity } from '../../contracts/battle-context';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { ArcadeImpact, FlatArcadeContext, RailRoute } from '../../contracts/structure-context';
import { linkBody } from './body-links';
import type { RewardBanner } from './reward-banner';

export interface ArcadeContextParts {
  battle: BattleContext;
  terrain: FlatTerrain;
  forms: FleetForms;
  banner: RewardBanner;
  /** Where the classic map's straight rail lies. */
  railX: number;
  /** The wide map's ring. */
  railRoute?: RailRoute;
}

const BLOW_RADIUS = 6; // m

const centre = new Vector3();

/** How trains, rockslides and submarines reach the flat map. */
export function createArcadeContext(parts: ArcadeContextParts): FlatArcadeContext {
  const { battle, terrain, forms, banner, railX, railRoute } = parts;
  const { physics, scene, registry, feed, effects, sound, player, explode, detach } = battle;
  return {
    physics,
    scene,
    forms,
    half: terrain.halfZ,
    railX,
    railH: (z) => terrain.railHeight(z),
    railRoute,
    ground: (x, z) => terrain.terrainHeight(x, z),
    riverZ: (x) => terrain.riverZ(x),
    player: () => player.pos,
    register(entity) {
      registry.entities.push(entity);
      linkBody(entity);
    },
    detach,
    explode,
    effects,
    ring: (position, radius, seconds, colour) => effects.spawnShockRing(position, radius, seconds, colour),
    message: (text) => feed.message(text),
    sound: (from, to, seconds, gain, wave) => sound.tone(from, to, seconds, gain, wave),
    reward(points, name, chain) {
      feed.reward(points, name);
      banner.show(name, points, chain);
    },
    impact: (blow) => strike(battle, blow),
  };
}

/** True when an enemy tank died of it. */
function strike({ run, physics, player }: BattleContext, { target, position, damage, source }: ArcadeImpact): boolean {
  if (!run.started || run.ended) return false;
  if (target === physics.tank) {
    player.damage(damage, source);
    return false;
  }
  const entity = target.gameEntity;
  if (!entity?.alive || !entity.blast || entity.kind === 'boulder') return false;
  if (entity.kind !== 'enemy') {
    entity.blast(centre.copy(position), BLOW_RADIUS, damage);
    return false;
  }
  const tank = entity as EnemyTankEntity;
  tank.hp -= damage;
  tank.supp = Math.min(3, tank.supp + 1.6);
  tank.acq = Math.max(tank.acq, 0.8);
  if (tank.hp <= 0) tank.destroy();
  return !tank.alive;
}
