import type { CaveLife, SpawnSite } from '../cave-life';
import type { CreatureSite } from '../layout/underworld-layout';
import type { GuardPosts } from '../movement/guard-posts';
import type { CaveRoom } from '../rock/room-plan';
import { Bat } from './bat';
import type { Creature } from './creature';
import type { Habitat } from './habitat';
import { SPECIES } from './species';
import { Spider } from './spider';

/** The index of the first room's guard on the ground, and in the air. */
const FIRST_GUARD = { walker: 60, bat: 80 };

/** A walker that has no room where the layout puts it tries so many places, each a little farther out; m. */
const ROOM_SEARCH = { tries: 80, spacing: 3.5, goldenAngle: 2.4 };
const TRIAL_HEADINGS = [0, 0.5, 1, 1.5].map((turns) => turns * Math.PI);

function breedCreature(habitat: Habitat, site: SpawnSite): Creature {
  return site.type === 'bat' ? new Bat(habitat, site) : new Spider(habitat, site);
}

/** The layout knows nothing of halls and machines, and a walker born inside one would stand there for good. */
function withRoom({ movement, support }: Habitat, site: SpawnSite): SpawnSite {
  if (site.type === 'bat') return site;
  const { type, y = 0 } = site;
  for (let attempt = 0; attempt < ROOM_SEARCH.tries; attempt++) {
    const away = ROOM_SEARCH.spacing * Math.sqrt(attempt);
    const x = site.x + away * Math.sin(ROOM_SEARCH.goldenAngle * attempt);
    const z = site.z - away * Math.cos(ROOM_SEARCH.goldenAngle * attempt);
    const walker = { type, pos: { x, y: support(x, z, y + 5), z }, yaw: 0, radius: SPECIES[type].radius };
    const canLeave = (yaw: number): boolean =>
      movement.canWalk(walker, { x: x + Math.sin(yaw), y, z: z + Math.cos(yaw) });
    if (TRIAL_HEADINGS.every(canLeave)) return { ...site, x, z };
  }
  return site;
}

/** The free creatures of the foundry, then a guard for every room and a bat for every second one. */
export function populate(
  habitat: Habitat,
  life: CaveLife,
  { free, rooms, posts }: { free: readonly CreatureSite[]; rooms: readonly CaveRoom[]; posts: GuardPosts },
): void {
  life.breed = (site) => breedCreature(habitat, withRoom(habitat, site));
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
