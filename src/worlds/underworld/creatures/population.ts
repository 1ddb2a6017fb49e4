import { Vector3 } from 'three';
import type { ArmedCave } from '../blasts/cave-battle';
import type { SpawnSite } from '../cave-life';
import type { GuardPosts } from '../movement/guard-posts';
import type { Walker } from '../movement/walker';
import type { Creature } from './creature';
import { SPECIES } from './species';

/** The index of the first room's guard on the ground, and in the air. */
const FIRST_GUARD = { walker: 60, bat: 80 };

/** Who has no room where the layout puts it tries so many places, each a little farther out; m. */
const ROOM_SEARCH = { tries: 160, spacing: 3.5, goldenAngle: 2.4 };
/** Close enough that no thin column slips between two of them. */
const TRIAL_HEADINGS = Array.from({ length: 12 }, (_, hour) => (hour / 6) * Math.PI);
/** A bat is born so high, and needs a free flight of this length on all sides; m. */
const AIRSPACE = { height: 12, reach: 20 };

/** What the layout peoples lies below, m. */
const HIGHEST_FLOOR = 5;

const way = new Vector3();

function canWalkAway({ movement }: ArmedCave, walker: Walker): boolean {
  const isFree = (yaw: number) => movement.canWalk(walker, way.set(Math.sin(yaw), 0, Math.cos(yaw)).add(walker.pos));
  return TRIAL_HEADINGS.every(isFree) && movement.navigation.canLeave(walker);
}

function canFlyAway({ movement }: ArmedCave, flier: Walker): boolean {
  const pos = { ...flier.pos, y: flier.pos.y + AIRSPACE.height };
  return TRIAL_HEADINGS.every((yaw) => {
    way.set(Math.sin(yaw), 0, Math.cos(yaw)).multiplyScalar(AIRSPACE.reach).add(pos);
    return movement.canFly({ ...flier, pos, yaw }, way);
  });
}

/**
 * The layout knows nothing of halls and machines, and whoever is born inside or behind one would stay there for good. A
 * site with a height has been chosen with care.
 */
function withRoom(cave: ArmedCave, site: SpawnSite): SpawnSite {
  if (site.y !== undefined) return site;
  const species = SPECIES[site.type];
  const canLeave = species.flies ? canFlyAway : canWalkAway;
  for (let attempt = 0; attempt < ROOM_SEARCH.tries; attempt++) {
    const away = ROOM_SEARCH.spacing * Math.sqrt(attempt);
    const x = site.x + away * Math.sin(ROOM_SEARCH.goldenAngle * attempt);
    const z = site.z - away * Math.cos(ROOM_SEARCH.goldenAngle * attempt);
    const pos = { x, y: cave.support(x, z, HIGHEST_FLOOR), z };
    if (canLeave(cave, { species, pos, yaw: 0, radius: species.radius })) return { ...site, x, z };
  }
  return site;
}

/** The free creatures of the foundry, then a guard for every room and a bat for every second one. */
export function populate(cave: ArmedCave, posts: GuardPosts): void {
  const { layout, expanse, life } = cave;
  life.breed = (site) => SPECIES[site.type].breed(cave, withRoom(cave, site));
  for (const site of layout.creatures) life.spawn(site);
  expanse.rooms.forEach((room, index) => {
    const post = (type: SpawnSite['type'], id: number): Creature => {
      const guard = SPECIES[type].breed(cave, { ...posts.galleryGuardPosition(room, type), type, id });
      life.creatures.push(guard);
      return guard;
    };
    const walker = post(index % 3 === 0 ? 'brute' : 'spider', FIRST_GUARD.walker + index);
    const soles = walker.rig.feet.map(({ position }) => position);
    posts.galleryGuardFeet(walker, soles);
    if (index % 2 === 0) post('bat', FIRST_GUARD.bat + index);
  });
}
