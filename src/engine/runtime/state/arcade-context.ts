import type { FleetForms } from '../../../models/fleet/fleet-forms';
import type { BattleContext } from '../../contracts/battle-context';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { ArcadeImpact, FlatArcadeContext, RailRoute } from '../../contracts/structure-context';
import { linkBody } from '../../structures/model/body-links';
import { strikeEntity } from '../../structures/set-pieces/heavy-blow';
import type { RewardBanner } from './reward-banner';

interface ArcadeContextParts {
  battle: BattleContext;
  terrain: FlatTerrain;
  forms: FleetForms;
  banner: RewardBanner;
  /** Where the classic map's straight rail lies. */
  railX: number;
  /** The wide map's ring. */
  railRoute?: RailRoute;
}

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
function strike({ run, physics, player }: BattleContext, blow: ArcadeImpact): boolean {
  if (!run.started || run.ended) return false;
  if (blow.target !== physics.tank) return strikeEntity(blow);
  player.damage(blow.damage, blow.source);
  return false;
}
