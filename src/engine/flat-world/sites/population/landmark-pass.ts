import type { WorldSite } from '../../../contracts/flat-terrain';
import type { LandmarkContext } from '../../../contracts/structure-context';
import { climateAt } from '../../ground/climates';
import { buildDish } from '../big-dish';
import { Cableway } from '../cableway';
import { buildPocketSpaceport } from '../pocket-spaceport';
import { buildAirfield } from './airfield-pass';
import { placeLandmark } from './landmark-placer';
import type { PopulationContext } from './population-context';
import { buildSiloSite } from './silo-site';
import { buildWideLandmarks } from './wide-landmarks';

/** From the dish, m. */
const UPPER_STATION = 13;

/** The big single things of either map, and the guards that some of them have. The tasks need none of it. */
export function buildLandmarkSites(context: PopulationContext): void {
  const { profile, places, contexts } = context;
  const ctx = contexts.landmark();
  const isClassic = profile.id === 'classic';
  if (isClassic) buildClassicLandmarks(context, ctx);
  else buildWideLandmarks(context, ctx);
  buildDishAndCableway(context, ctx);
  buildSiloSite(context, ctx);
  listGuards(context);
  for (const site of places.sites) site.climate = climateAt(profile, site.x, site.z).id;
}

function buildClassicLandmarks(context: PopulationContext, ctx: LandmarkContext): void {
  const { places, recording, contexts } = context;
  const port = placePocketPort(context);
  if (port) {
    places.pocketPort = recording.recordFactory(
      'buildPocketSpaceport',
      { site: { ...port } },
      buildPocketSpaceport(ctx, port),
    );
    places.landmarks.push(...places.pocketPort.entities);
  }
  const label = { id: 'hangar', name: 'КАРМАННЫЙ АНГАР', hint: 'Самолёт, вертолёт и НЛО из большого мира.' };
  const hangar = placeLandmark(context, label, { x: 130, z: -125 }, 33);
  if (hangar) buildAirfield(context, contexts.structure(), hangar, 0);
}

/** In the player's first minute the rocket stands next door. */
function placePocketPort(context: PopulationContext): WorldSite | undefined {
  const { places } = context;
  if (places.firstMinute) {
    const site = {
      ...places.firstMinute,
      id: 'miniport',
      name: 'СОСЕДСКИЙ КОСМОДРОМ',
      hint: 'Выбей опору. Башня падает своим весом.',
    };
    places.sites.push(site);
    return site;
  }
  const label = {
    id: 'miniport',
    name: 'КОСМОДРОМ В КАРМАН',
    hint: 'Питание, горючее и настоящая падающая башня.',
  };
  return placeLandmark(context, label, { x: 130, z: 125 }, 24);
}

function buildDishAndCableway(context: PopulationContext, ctx: LandmarkContext): void {
  const { profile, places, recording } = context;
  const small = profile.id === 'classic';
  const label = {
    id: 'bigdish',
    name: 'ТАРЕЛКА / ФУНИКУЛЁР',
    hint: 'Выбей привод тарелки. Разбей опоры станции — кабина падает.',
  };
  const dish = small
    ? placeLandmark(context, label, { x: -155, z: 140 }, 15, 45)
    : placeLandmark(context, label, { x: -380, z: -200 }, 21, 85);
  if (!dish) return;
  const site = { ...dish };
  places.landmarks.push(recording.recordFactory('buildDish', { site, small }, buildDish(ctx, dish, small)));

  const base = {
    id: 'cablebase',
    name: 'НИЖНЯЯ СТАНЦИЯ',
    hint: 'Кабина ходит туда и обратно. Две опоры держат канат.',
  };
  const wish = small ? { x: dish.x + 58, z: dish.z - 53 } : { x: -380, z: -90 };
  const lower = placeLandmark(context, base, wish, 10);
  if (!lower) return;
  // On the side that the cable comes from: on the other one the cabin would run into the dish.
  const [dx, dz] = [lower.x - dish.x, lower.z - dish.z];
  const share = UPPER_STATION / Math.hypot(dx, dz);
  // The stations stand across the cable, so that the cabin passes between their poles.
  const yaw = Math.atan2(dx, dz);
  const ends = {
    lower: { ...lower, yaw },
    upper: { ...dish, x: dish.x + share * dx, z: dish.z + share * dz, yaw },
  };
  const cableway = new Cableway(ctx, ends.lower, ends.upper);
  places.cableway = recording.recordFactory('Cableway', ends, cableway);
  // The contract for the cabin is done when its cable breaks.
  places.landmarks.push(...cableway.supports, Object.assign(cableway.cabin, { cableway }));
}

function listGuards({ profile, terrain, places }: PopulationContext): void {
  const isClassic = profile.id === 'classic';
  const guarded = isClassic ? ['miniport', 'silo'] : ['spaceport', 'airport', 'bigdish', 'silo', 'oil'];
  for (const id of guarded) {
    const site = places.site(id);
    if (site) places.guards.push({ id, site, spawned: false, enemies: [] });
  }
  if (isClassic) return;
  // On the shore before the ships.
  for (const [id, x, z] of [
    ['icebreaker', -285, -385],
    ['cruiser', 270, 330],
  ] as const) {
    places.guards.push({ id, site: { x, y: terrain.terrainHeight(x, z), z }, spawned: false, enemies: [] });
  }
}
