import { MathUtils, Vector3 } from 'three';
import type { OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import { clamp } from '../../../math/scalars';
import type { Occupant } from '../battle/combat-callbacks';
import type { GlobeSurface } from '../ground/globe-surface';

/** Lengths in m, `angleStep` in rad, `maxSlope` in degrees, `maxGrade` in m per m. */
const CORRIDOR = {
  length: 100,
  halfWidth: 3.6,
  halfLength: 4.8,
  step: 1,
  angleStep: Math.PI / 36,
  maxSlope: 25,
  maxGrade: 0.4,
  minHeight: 3,
  maxHeightRange: 18,
  clearanceStep: 4,
};

type Corridor = typeof CORRIDOR;

interface EntryOptions extends Partial<Corridor> {
  surface: GlobeSurface;
  canOccupy?(point: Vector3, entity: Occupant): boolean;
  entity?: Occupant;
}

type RoomTest = (place: Vector3, direction: Vector3) => boolean;

type Refusal = 'boundary' | 'non-finite' | 'water' | 'low-ground' | 'steep' | 'height-range' | 'obstacle';

/** One heading that was tried. The lower its score, the better. */
type EntryCandidate = ReturnType<typeof untried>;

/** Half the span over which a slope is measured, m. */
const SLOPE_SPAN = 0.1;
/** A road farther off counts no worse, m. */
const FAR_FROM_ROADS = 200;

const point = new Vector3();
const up = new Vector3();
const east = new Vector3();
const west = new Vector3();
const south = new Vector3();
const north = new Vector3();

const turnBetween = (a: number, b: number): number => Math.abs(Math.atan2(Math.sin(a - b), Math.cos(a - b)));

/** The best straight way out of the start: dry, even, free, and if possible towards a road and as the tank stood. */
export function chooseSourceEntry({ surface, canOccupy, entity, ...options }: EntryOptions) {
  const corridor = checked({ ...CORRIDOR, ...options });
  const { x, z, yaw: originalYaw } = surface.sourceSpawn;
  if (!Number.isFinite(x + z)) throw new Error('Source entry spawn is not finite');
  const { angleStep, length } = corridor;
  const round = Array.from({ length: Math.ceil((2 * Math.PI) / angleStep) }, (_, index) => index * angleStep);
  const headings = [originalYaw, ...round.filter((yaw) => turnBetween(yaw, originalYaw) > 1e-9)];

  const isFree: RoomTest = (place, direction) => canOccupy?.(place, { ...entity, direction }) ?? true;
  const candidates = headings.map((yaw) => {
    const candidate = survey(surface, corridor, yaw);
    if (candidate.safe && canOccupy) walk(surface, corridor, candidate, isFree);
    const { roads } = surface.originalWorld;
    candidate.roadDistance = distanceToRoads(x + length * Math.sin(yaw), z + length * Math.cos(yaw), roads);
    candidate.score = scoreOf(candidate, originalYaw);
    return candidate;
  });
  const ranked = [...candidates].sort((a, b) => a.score - b.score || a.yaw - b.yaw);
  const metrics = ranked.find(({ safe }) => safe);
  const yaw = metrics?.yaw ?? mostOpenHeading(surface, corridor, ranked, isFree);
  const clearanceChecked = metrics?.clearanceChecked ?? false;
  const found = clearanceChecked ? 'terrain-and-colliders' : 'terrain-only';
  const reason = metrics ? found : 'no-safe-corridor';
  const forward = surface.chart.heading(x, z, yaw);
  return { safe: metrics !== undefined, reason, originalYaw, yaw, forward, clearanceChecked, metrics, candidates };
}

export function distanceToRoads(x: number, z: number, roads: OriginalWorldSnapshot['roads']): number {
  let nearest = Number.POSITIVE_INFINITY;
  for (const { points, unavailable } of roads) {
    for (let index = 1; index < points.length && !unavailable; index++) {
      const from = points[index - 1]!;
      const dx = points[index]!.x - from.x;
      const dz = points[index]!.z - from.z;
      const share = clamp(((x - from.x) * dx + (z - from.z) * dz) / (dx * dx + dz * dz || 1), 0, 1);
      nearest = Math.min(nearest, Math.hypot(x - from.x - share * dx, z - from.z - share * dz));
    }
  }
  return nearest;
}

function checked(corridor: Corridor): Corridor {
  const { length, halfWidth, halfLength, step, angleStep, clearanceStep } = corridor;
  const hasSize = length >= 70 && halfWidth >= 0 && halfLength >= 0;
  const hasSteps = step > 0 && angleStep > 0 && angleStep <= Math.PI / 4 && clearanceStep > 0 && clearanceStep <= 4;
  if (hasSize && hasSteps && Object.values(corridor).every(Number.isFinite)) return corridor;
  throw new Error(
    'Source entry needs the captured spawn, chart and a corridor of at least 70 metres with finite positive sampling steps',
  );
}

function untried(yaw: number, { length, halfWidth }: Corridor) {
  return {
    yaw,
    safe: true,
    /** The first thing that was wrong with it. */
    reason: null as Refusal | null,
    length,
    halfWidth,
    clearanceChecked: false,
    minHeight: Number.POSITIVE_INFINITY,
    maxHeight: Number.NEGATIVE_INFINITY,
    maxSlope: 0,
    maxGrade: 0,
    wetSamples: 0,
    terrainSamples: 0,
    clearanceSamples: 0,
    roadDistance: 0,
    score: 0,
  };
}

function refuse(candidate: EntryCandidate, reason: Refusal): void {
  candidate.safe = false;
  candidate.reason ??= reason;
}

/** Samples the ground under the middle and both edges of the corridor, from behind the tank to beyond its end. */
function survey(surface: GlobeSurface, corridor: Corridor, yaw: number): EntryCandidate {
  const { length, halfWidth, halfLength, step } = corridor;
  const { chart, sourceSpawn: spawn } = surface;
  const candidate = untried(yaw, corridor);
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
  const overhang = Math.ceil(halfLength / step) * step;
  for (let along = -overhang; along <= length + overhang + 1e-9; along += step) {
    for (let side = -1; side <= 1; side++) {
      const x = spawn.x + along * sin + side * halfWidth * cos;
      const z = spawn.z + along * cos - side * halfWidth * sin;
      if (chart.outside(x, z) > 0) {
        refuse(candidate, 'boundary');
        continue;
      }
      const height = surface.heightAt(x, z);
      const slope = slopeAt(surface, x, z);
      const grade = Math.abs(surface.heightAt(x + step * sin, z + step * cos) - height) / step;
      const { liquid, immersion } = surface.waterAt(chart.point(x, z, height, point));
      candidate.terrainSamples++;
      candidate.minHeight = Math.min(candidate.minHeight, height);
      candidate.maxHeight = Math.max(candidate.maxHeight, height);
      candidate.maxSlope = Math.max(candidate.maxSlope, slope);
      candidate.maxGrade = Math.max(candidate.maxGrade, grade);
      if (!Number.isFinite(height + slope + grade)) refuse(candidate, 'non-finite');
      if (liquid || immersion > 0) {
        candidate.wetSamples++;
        refuse(candidate, 'water');
      }
      if (height < corridor.minHeight) refuse(candidate, 'low-ground');
      if (slope > corridor.maxSlope || grade > corridor.maxGrade) refuse(candidate, 'steep');
    }
  }
  if (candidate.maxHeight - candidate.minHeight > corridor.maxHeightRange) refuse(candidate, 'height-range');
  return candidate;
}

function groundAt(surface: GlobeSurface, x: number, z: number, out: Vector3): Vector3 {
  return surface.chart.point(x, z, surface.heightAt(x, z), out);
}

/** On the sphere, where the chart has drawn the hills together; degrees. */
function slopeAt(surface: GlobeSurface, x: number, z: number): number {
  groundAt(surface, x + SLOPE_SPAN, z, east).sub(groundAt(surface, x - SLOPE_SPAN, z, west));
  groundAt(surface, x, z + SLOPE_SPAN, south).sub(groundAt(surface, x, z - SLOPE_SPAN, north));
  return MathUtils.radToDeg(south.cross(east).angleTo(surface.chart.direction(x, z, up)));
}

function walk(
  surface: GlobeSurface,
  { length, clearanceStep }: Corridor,
  candidate: EntryCandidate,
  isFree: RoomTest,
): void {
  const { yaw } = candidate;
  candidate.clearanceChecked = true;
  for (let along = 0; along <= length && candidate.safe; along += clearanceStep) {
    const x = surface.sourceSpawn.x + along * Math.sin(yaw);
    const z = surface.sourceSpawn.z + along * Math.cos(yaw);
    candidate.clearanceSamples++;
    if (!isFree(groundAt(surface, x, z, new Vector3()), surface.chart.heading(x, z, yaw)))
      refuse(candidate, 'obstacle');
  }
}

/** In hilly country no corridor is safe to its end, and the captured heading may face a cliff: the longest open run. */
function mostOpenHeading(
  surface: GlobeSurface,
  { length, clearanceStep, maxGrade }: Corridor,
  ranked: readonly EntryCandidate[],
  isFree: RoomTest,
): number {
  const { chart, sourceSpawn: spawn } = surface;
  const best = { yaw: spawn.yaw, run: 0 };
  for (const { yaw } of ranked) {
    let before = surface.heightAt(spawn.x, spawn.z);
    for (let run = clearanceStep; run <= length; run += clearanceStep) {
      const x = spawn.x + run * Math.sin(yaw);
      const z = spawn.z + run * Math.cos(yaw);
      const height = surface.heightAt(x, z);
      const place = chart.point(x, z, height);
      if (Math.abs(height - before) > maxGrade * clearanceStep || surface.waterAt(place).liquid) break;
      if (!isFree(place, chart.heading(x, z, yaw))) break;
      if (run > best.run) Object.assign(best, { yaw, run });
      before = height;
    }
  }
  return best.yaw;
}

function scoreOf(candidate: EntryCandidate, originalYaw: number): number {
  const { maxSlope, maxGrade, minHeight, maxHeight, roadDistance, yaw } = candidate;
  const roughness = 2 * maxSlope + 30 * maxGrade + 0.25 * (maxHeight - minHeight);
  return roughness + 0.08 * Math.min(FAR_FROM_ROADS, roadDistance) + turnBetween(yaw, originalYaw) / Math.PI;
}
