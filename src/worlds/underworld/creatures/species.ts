import type { ArmedCave } from '../blasts/cave-battle';
import type { SpawnSite } from '../cave-life';
import type { CreatureType } from '../layout/underworld-layout';
import { BRUTE_BUILD, SPIDER_BUILD } from '../movement/walker';
import { Bat } from './bat';
import type { Creature } from './creature';
import { Spider } from './spider';
import type { Species, WalkingSpecies } from './traits';

interface Kind extends Species {
  breed(cave: ArmedCave, site: SpawnSite): Creature;
}

const walking = (species: WalkingSpecies): Kind => ({
  ...species,
  breed: (cave, site) => new Spider(cave, site, species),
});

const flying = (species: Species): Kind => ({
  ...species,
  breed: (cave, site) => new Bat(cave, site, species),
});

const ON_EIGHT_LEGS = {
  flies: false,
  bodyHeight: 2,
  blastHeight: 3,
  sightHeight: 12,
  stagger: 0.65,
  aimNode: 'spine_2',
  hitClip: 'Hit',
  deathClip: 'Death',
};

/** Everything in which the kinds differ. */
export const SPECIES: Readonly<Record<CreatureType, Kind>> = {
  spider: walking({
    ...ON_EIGHT_LEGS,
    name: 'ПАУК',
    mark: 2,
    rig: { id: 'spider', width: 12 },
    build: SPIDER_BUILD,
    gait: { walkCycle: 0.52, windup: 1.8, leap: 0.65, strikeRadius: 5.5, strikeDamage: 10 },
    eyes: 0.12,
    hp: 85,
    radius: 3.5,
    speed: 5,
    reward: 75,
    pieces: 36,
  }),
  brute: walking({
    ...ON_EIGHT_LEGS,
    name: 'ОХРАНА ВЫРАБОТКИ',
    mark: 3,
    rig: { id: 'spider', width: 19, brute: true },
    build: BRUTE_BUILD,
    gait: { walkCycle: 1.37, windup: 2.2, leap: 0.8, strikeRadius: 8.5, strikeDamage: 20 },
    eyes: 0.18,
    hp: 280,
    radius: 5,
    speed: 3,
    reward: 250,
    pieces: 48,
  }),
  bat: flying({
    flies: true,
    name: 'ЛЕТУЧАЯ ТВАРЬ',
    mark: 2,
    rig: { id: 'bat', width: 15 },
    build: SPIDER_BUILD,
    hp: 52,
    radius: 3.6,
    speed: 9,
    bodyHeight: 2.5,
    blastHeight: 2.5,
    sightHeight: 50,
    stagger: 0.55,
    reward: 75,
    pieces: 36,
    aimNode: 'Nose',
    hitClip: 'Bat_Hit',
    deathClip: 'Bat_Death',
  }),
};
