import { Vector3 } from 'three';
import { lerp } from '../../../../math/scalars';
import type { PointXZ } from '../../../../math/vectors';
import { findRockslideSite, rockslideFootprint } from '../../../structures/set-pieces/rockslide/rockslide-site';
import { findYardSite, YARD_RADIUS } from '../../../structures/set-pieces/yard/yard-site';
import { RAIL_X } from '../../ground/rail/straight-rail';
import { findFreeSpot } from '../free-spot';
import { surveyOf } from '../map-survey';
import { gradeTerrain } from '../terrain-grading';
import type { PopulationContext } from './population-context';

const START_TRIES = 400;
/** Rings round the start on which the first minute's spaceport may stand, m. */
const PORT_RINGS = [65, 80, 95];
/** The cutting from the start to that spaceport; m. */
const VIEW = { samples: 16, highestSwell: 1, halfWidth: 8, feather: 14 };
/** Rings round the yard from which its tasks may begin, m. */
const TASK_RINGS = [36, 44, 52];

/** Level, dry ground near the middle of the map; everything else keeps clear of it. */
export function placeStart(context: PopulationContext): void {
  const { terrain, places } = context;
  const spot = drawStart(context) ?? searchStart(context);
  if (!spot) throw new Error('Не удалось найти безопасную точку старта');
  const { x, z } = spot;
  const level = Math.max(4, terrain.terrainHeight(x, z));
  gradeTerrain(terrain, places, x, z, level, 9, { feather: 7 });
  places.firstStart.set(x, level, z);
  places.start.copy(places.firstStart);
  places.reserve({ x, z, r: 26, spawn: true });
}

function drawStart({ random, terrain }: PopulationContext): PointXZ | undefined {
  for (let attempt = 0; attempt < START_TRIES; attempt++) {
    const x = random.range(-90, 120);
    const z = random.range(-90, 120);
    const height = terrain.terrainHeight(x, z);
    if (height <= 4 || height >= 32 || 1 - terrain.terrainNormal(x, z).y >= 0.1) continue;
    if (terrain.railDistance(x, z) > 40) return { x, z };
  }
  return undefined;
}

function searchStart({ terrain }: PopulationContext): PointXZ | undefined {
  for (let z = -160; z <= 152; z += 8) {
    for (let x = -160; x <= 152; x += 8) {
      if (terrain.terrainHeight(x, z) <= 3 || terrain.terrainNormal(x, z).y <= 0.9) continue;
      if (terrain.railDistance(x, z) > 30) return { x, z };
    }
  }
  return undefined;
}

/** The physics yard lies in front of the start if the land allows. */
export function placeYard(context: PopulationContext): void {
  const { places } = context;
  const { x, z } = places.start;
  places.yard =
    findFreeSpot(context, x, z + 54, 25, YARD_RADIUS, 0.13) ??
    findFreeSpot(context, x, z, 115, YARD_RADIUS, 0.2) ??
    searchYard(context);
  if (!places.yard) throw new Error('Не удалось разместить физический двор');
}

function searchYard({ terrain, places }: PopulationContext): Vector3 | undefined {
  const site = findYardSite({ ...surveyOf(terrain, places), player: places.start });
  if (!site) return undefined;
  const { x, y, z } = site;
  places.reserve({ x, z, r: YARD_RADIUS });
  return new Vector3(x, y, z);
}

/** Ground for the small spaceport that a new player begins beside. */
export function placeFirstMinutePort(context: PopulationContext): void {
  const { terrain, places } = context;
  const { start } = places;
  for (const { x, z } of aroundRings(start, PORT_RINGS, 32)) {
    if (Math.abs(x) > terrain.half - 48 || Math.abs(z) > terrain.halfZ - 48) continue;
    if (terrain.railDistance(x, z) < 48 || !places.isFreeSpot(x, z, 30)) continue;
    places.firstMinute = { x, z, y: start.y + 0.05, r: 24 };
    places.reserve({ x, z, r: 33 });
    gradeTerrain(terrain, places, x, z, start.y, 26, { feather: 15 });
    openView(context, { x, z });
    return;
  }
  throw new Error('Не удалось разместить первый космодром');
}

/** A ridge left between the start and the spaceport would hide the target, and take the player's very first shot. */
function openView({ terrain, places }: PopulationContext, port: PointXZ): void {
  const { start } = places;
  for (let sample = 1; sample < VIEW.samples; sample++) {
    const x = lerp(start.x, port.x, sample / VIEW.samples);
    const z = lerp(start.z, port.z, sample / VIEW.samples);
    if (terrain.terrainHeight(x, z) < start.y + VIEW.highestSwell) continue;
    gradeTerrain(terrain, places, x, z, start.y, VIEW.halfWidth, { feather: VIEW.feather });
  }
}

/** The tasks begin beside the yard; without a good place there the tank stays at the first start. */
export function moveStartToYard({ terrain, places }: PopulationContext): void {
  const { start, yard } = places;
  if (!yard) return;
  const towardsStart = Math.atan2(start.x - yard.x, start.z - yard.z);
  for (const { x, z } of aroundRings(yard, TASK_RINGS, 16, towardsStart)) {
    const height = terrain.terrainHeight(x, z);
    if (Math.abs(x) >= terrain.half - 32 || Math.abs(z) >= terrain.halfZ - 32) continue;
    if (height <= 3 || height >= 44 || terrain.terrainNormal(x, z).y <= 0.93) continue;
    const corners = [-4, 4].flatMap((dx) => [-5, 5].map((dz) => terrain.terrainHeight(x + dx, z + dz)));
    if (Math.max(...corners) - Math.min(...corners) >= 2.5) continue;
    if (Math.abs(x - RAIL_X) <= 32 || !places.isFreeSpot(x, z, 14)) continue;
    start.set(x, height, z);
    places.reserve({ x, z, r: 14, spawn: true });
    return;
  }
}

function* aroundRings(centre: PointXZ, radii: readonly number[], headings: number, first = 0): Generator<PointXZ> {
  for (const radius of radii) {
    for (let heading = 0; heading < headings; heading++) {
      const angle = first + (heading * 2 * Math.PI) / headings;
      yield { x: centre.x + Math.sin(angle) * radius, z: centre.z + Math.cos(angle) * radius };
    }
  }
}

/** A hillside near the player, with the way that its rocks will take. */
export function placeRockslide({ terrain, places }: PopulationContext): void {
  const yard = places.yard as Vector3;
  const site = findRockslideSite({ ...surveyOf(terrain, places), player: places.start, yard });
  if (!site) return;
  places.rockslide = site;
  for (const disc of rockslideFootprint(site)) places.reserve(disc);
}
