import { Vector3 } from 'three';
import { type Triple, toTriple } from '../../math/vectors';
import type { GameEntity } from '../contracts/game-entity';
import type { FlatGame } from '../runtime/start/flat-game';
import type { DestructibleStructure } from '../structures/model/destructible-structure';

/** The flat map's houses in the order of their building. */
export function housesOf({ registry }: FlatGame): DestructibleStructure[] {
  return registry.entities.filter(({ kind }) => kind === 'house') as DestructibleStructure[];
}

/** The one that a kind names: the submarine afloat, or the first landmark of that kind. */
export function landmarkOf({ places, arcade }: FlatGame, kind: string): DestructibleStructure | undefined {
  const found: GameEntity | null | undefined =
    kind === 'submarine' ? arcade.sub : places.landmarks.find((landmark) => landmark.kind === kind);
  return (found as DestructibleStructure | null) ?? undefined;
}

/** What stands on the flat map, part by part. */
export function structureMembers(game: FlatGame) {
  const { places, registry, physics, combat, arcade } = game;
  return {
    structures: () => [...places.landmarks, ...housesOf(game)].map((structure) => structure.snapshot?.()),

    structurePoint(kind: string, tag: string): Triple | null {
      const structure = places.landmarks.find((landmark) => landmark.kind === kind && landmark.alive);
      structure?.syncParts?.();
      const part = [...(structure?.parts?.values() ?? [])].find((candidate) => candidate.tag === tag);
      return part ? toTriple(part.m.getWorldPosition(new Vector3())) : null;
    },

    objectParts(kind: string, index = 0) {
      const structure = kind === 'house' ? housesOf(game)[index] : landmarkOf(game, kind);
      structure?.syncParts();
      return [...(structure?.parts.values() ?? [])].map(({ id, tag, hp, m }) => ({
        id,
        tag,
        hp,
        position: toTriple(m.getWorldPosition(new Vector3())),
      }));
    },

    buildings: () =>
      housesOf(game).map(({ pos, parts, width, depth, wallHeight }) => ({
        position: toTriple(pos),
        blocks: parts.size,
        width,
        depth,
        height: wallHeight,
      })),

    /** How roofs come down. */
    roofState: () => ({
      links: physics.links.state(),
      constraints: physics.world.constraints.length,
      houses: housesOf(game).map(({ pos, parts }) => ({
        position: toTriple(pos),
        parts: parts.size,
        roof: [...parts.values()].filter(({ tag }) => tag === 'roof').length,
      })),
      fragments: combat.debrisPool.items
        .filter(({ releaseCause }) => releaseCause)
        .map(({ releaseCause, m, body }) => ({
          cause: releaseCause,
          position: toTriple(m.position),
          quaternion: m.quaternion.toArray(),
          physical: body !== undefined,
        })),
    }),

    vehicles: () => registry.entities.filter(({ kind }) => kind === 'traffic').map((vehicle) => vehicle.snapshot?.()),

    arcade: () => arcade.state(),
    airship: () => game.airship.snapshot(),
    poultry: () => ({
      coop: game.coop.snapshot(),
      flock: game.coop.flock.state(),
      villages: places.villages.map((village) => ({ ...village })),
    }),
    boundary: () => game.boundary.state(),
  };
}
