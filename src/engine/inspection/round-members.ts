import { toTriple } from '../../math/vectors';
import type { RoundModel } from '../../models/rounds/round-model';
import type { FlatGame } from '../runtime/start/flat-game';

/** Rounds in flight over the flat map, what they leave behind, and the debris. */
export function roundMembers(game: FlatGame) {
  const { combat, physics, registry, layers, places } = game;
  const { projectiles: rounds, debrisPool, chainImpacts, explosions } = combat;
  return {
    shells: () =>
      rounds.projectiles
        .filter(({ owner }) => owner === 'p')
        .map(({ p, v, initial, t, ammo, clusterGroup, central, dmg, R, m }) => ({
          position: toTriple(p),
          velocity: toTriple(v),
          initial: toTriple(initial),
          age: t,
          ammo: ammo?.id,
          clusterGroup,
          central,
          damage: dmg,
          radius: R,
          visual: lookOf(m as RoundModel),
        })),

    projectileFX: () => (layers.current?.combatFx ?? game.shotEffects).state(),

    specialRounds: () => ({
      events: rounds.shotLog.map((event) => ({ ...event })),
      fires: registry.hazards
        .filter(({ roundFire }) => roundFire)
        .map(({ p, t, damageScale = 1 }) => ({ position: toTriple(p), remaining: t, damageScale })),
      embedded: rounds.projectiles.flatMap(({ ammo, p, embedded }) =>
        embedded ? [{ ammo: ammo?.id, remaining: embedded.remaining, position: toTriple(p) }] : [],
      ),
      penetrations: rounds.projectiles.flatMap(({ penetrations, dmg }) =>
        penetrations ? [{ count: penetrations, damage: dmg }] : [],
      ),
    }),

    clusterState: () => ({
      events: rounds.clusterOpenings.map((opening) => ({ ...opening })),
      budget: rounds.chargesInFlight(),
      max: rounds.chargeBudget,
    }),

    pearState: () => ({ bursts: rounds.pearBursts.count, last: rounds.pearBursts.last ?? null }),

    explosionState: () => explosions.queue.state(),
    fragmentState: () => debrisPool.state(),

    physicsSnapshot: () =>
      debrisPool.items.map(({ m, body, policy, slp }) => ({
        position: toTriple(m.position),
        mass: body?.mass ?? policy.mass,
        sleep: body?.sleepState ?? (slp ? 2 : 0),
        physical: body !== undefined,
        role: policy.role,
      })),

    dominoState: () => ({
      ...chainImpacts.state(),
      kinetics: physics.kinetics.size,
      kineticLimit: rounds.kineticRoundLimit,
      corners: places.chainSites.map(({ site, entities, target }) => {
        target.entity.syncParts();
        const part = target.entity.parts.get(target.id);
        return {
          site: { ...site },
          parts: entities.map(({ parts }) => parts.size),
          target: part ? toTriple(target.entity.partCentre(part)) : null,
        };
      }),
    }),
  };
}

/** `rotation` and `offset` are the roll and the wobble of the round's body about its line of flight. */
function lookOf(model: RoundModel) {
  const { skin, spin } = model.userData;
  let meshes = 0;
  model.traverse((node) => {
    if ('isMesh' in node) meshes++;
  });
  return {
    skin,
    meshes,
    rotation: toTriple(spin.rotation),
    offset: toTriple(spin.position),
    position: toTriple(model.position),
  };
}
