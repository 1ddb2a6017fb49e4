import { CombatEffects, DebrisPool } from '../../../src/engine/library';
import type { GlobeBattle, GlobeHost } from '../../../src/worlds/arcade-globe-world/world/collaborators';

const nothing = (): void => {};
const idle = { update: nothing, state: () => ({}), dispose: nothing };

/** A globe on which nothing stands and nothing flies. */
export function bareBattle({ scene, surface, physics, drawer, markBlast }: GlobeHost): GlobeBattle {
  const counters = { trains: 0, rockfalls: 0, submarines: 0, disarmed: 0, launches: 0, maxCombo: 0 };
  return {
    combatRuntime: {
      ...idle,
      gateway: null,
      fragmentPool: new DebrisPool({ scene, physics, surface }),
      projectileFX: new CombatEffects(scene, { surface }),
      contact: () => null,
      explode(point) {
        markBlast(point);
        return true;
      },
      fireNuclearPulse: nothing,
      smoke: nothing,
      returnFromLower: nothing,
      actionAvailable: () => false,
      action: nothing,
    },
    weapons: {
      ...idle,
      warmup: (renderer, camera) => drawer.warmup(renderer, camera),
      fire: () => false,
      contact: () => null,
      previewPhysics: () => null,
    },
    content: {
      ...idle,
      entities: [],
      enemies: [],
      guardGroups: [],
      owned: [],
      wave: 0,
      systems: {},
      arcade: {
        train: null,
        sub: null,
        focus: null,
        counters: { ...counters, interceptions: 0, detonations: 0, environmentKills: 0 },
        markers: () => [],
        state: () => ({ train: null, submarine: null }),
      },
      targets: () => [],
      surfaceAt(point) {
        const { liquid, signedDistance, immersion } = surface.waterAt(point);
        const isWet = liquid && signedDistance < 1;
        return { name: isWet ? 'ВОДА' : 'ЗЕМЛЯ', grip: isWet ? 0.68 : 1, viscosity: 0, immersion };
      },
      spawnSubmarine: () => false,
      startApocalypse: async () => null,
      shot: nothing,
      postStep: nothing,
      prepareView: nothing,
    },
  };
}
