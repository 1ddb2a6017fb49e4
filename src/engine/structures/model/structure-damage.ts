import { Vector3 } from 'three';
import { copyPoint, type Point3 } from '../../../math/vectors';
import type { ExposureMap, PartImpact } from '../../contracts/game-entity';
import type { DestructibleStructure } from './destructible-structure';
import { densityOf } from './part-release';

/** m/s: how fast a blast throws a part at most, per damage, and always upwards. */
const BLAST_SPEED = 12;
const BLAST_SPEED_PER_DAMAGE = 0.08;
const BLAST_LIFT = 3;

/** kg and m/s for parts that are knocked out. */
const LIGHTEST = 25;
const KNOCK_SPEED = 8;
/** What is so many times heavier than the part it broke is hardly held up by it. */
const BREAKTHROUGH = 10;

const centre = new Vector3();
const away = new Vector3();
const up = new Vector3();

/** Takes hit points from every part in reach; what breaks flies off, and what it held follows. */
export function blastParts(
  structure: DestructibleStructure,
  at: Point3,
  radius: number,
  damage: number,
  exposures: ExposureMap,
): void {
  structure.syncParts();
  const broken: { id: number; velocity: Vector3 }[] = [];
  for (const part of structure.parts.values()) {
    away.copy(structure.partCentre(part, centre)).sub(at as Vector3);
    const distance = away.length();
    if (distance > radius) continue;
    part.hp -= damage * (1 - distance / radius) * (exposures.get(part) ?? 1);
    if (part.hp > 0) continue;
    const velocity = away
      .clone()
      .normalize()
      .multiplyScalar(Math.min(BLAST_SPEED, BLAST_SPEED_PER_DAMAGE * damage));
    broken.push({ id: part.id, velocity: velocity.addScaledVector(structure.worldUp(centre, up), BLAST_LIFT) });
  }
  for (const { id, velocity } of broken) structure.release(id, velocity, { cause: 'blast' });
  structure.settle();
}

/** One blow to one part. Returns how many parts were lost by it. */
export function impactPart(structure: DestructibleStructure, blow: PartImpact): number {
  const struck = [...structure.parts.values()].find(({ shape }) => shape === blow.shape);
  if (!struck) return 0;
  const before = structure.parts.size;
  struck.hp -= blow.damage;
  if (struck.hp > 0) return 0;

  const { x, y, z } = struck.m.scale;
  const mass = Math.max(LIGHTEST, x * y * z * densityOf(struck.m));
  const direction = copyPoint(blow.direction, new Vector3());
  breakThrough(blow, direction, mass);
  const speed = Math.min(KNOCK_SPEED, 0.65 * blow.speed, 0.5 * Math.sqrt((2 * blow.energy) / mass));
  structure.impactRoot = { root: blow.root, depth: blow.depth };
  try {
    structure.release(struck.id, direction.multiplyScalar(speed), { cause: 'impact' });
    structure.settle();
  } finally {
    structure.impactRoot = undefined;
  }
  return before - structure.parts.size;
}

/** Until now the part stood fast and stopped its striker, which gets back what so light a part can't have taken. */
function breakThrough({ body, speed }: PartImpact, direction: Vector3, mass: number): void {
  if (!body || body.mass < BREAKTHROUGH * mass) return;
  const { x, y, z } = direction;
  const { velocity } = body;
  const left = (speed * body.mass) / (body.mass + mass);
  const missing = left - (velocity.x * x + velocity.y * y + velocity.z * z);
  if (missing > 0) velocity.set(velocity.x + missing * x, velocity.y + missing * y, velocity.z + missing * z);
}
