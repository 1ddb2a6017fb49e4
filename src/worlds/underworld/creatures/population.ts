import type { CreatureSite } from '../layout/underworld-layout';
import type { CaveLife, SpawnSite } from '../life/cave-life';
import type { GuardPosts } from '../movement/guard-posts';
import type { CaveRoom } from '../rock/room-plan';
import { Bat } from './bat';
import type { Creature } from './creature';
import type { Habitat } from './habitat';
import { Spider } from './spider';

/** The index of the first room's guard on the ground, and in the air. */
const FIRST_GUARD = { walker: 60, bat: 80 };

export function breedCreature(habitat: Habitat, site: SpawnSite): Creature {
  return site.type === 'bat' ? new Bat(habitat, site) : new Spider(habitat, site);
}

/** The free creatures of the foundry, then a guard for every room and a bat for every second one. */
export function populate(
  habitat: Habitat,
  life: CaveLife,
  { free, rooms, posts }: { free: readonly CreatureSite[]; rooms: readonly CaveRoom[]; posts: GuardPosts },
): void {
  life.breed = (site) => breedCreature(habitat, site);
  for (const site of free) life.spawn(site);
  rooms.forEach((room, index) => {
    const post = (type: SpawnSite['type'], id: number): Creature => {
      const guard = breedCreature(habitat, { ...posts.galleryGuardPosition(room, type), type, id });
      life.creatures.push(guard);
      return guard;
    };
    const walker = post(index % 3 === 0 ? 'brute' : 'spider', FIRST_GUARD.walker + index);
    const soles = walker.rig.feet.map(({ position }) => position);
    posts.galleryGuardFeet(walker, soles);
    if (index % 2 === 0) post('bat', FIRST_GUARD.bat + index);
  });
}
