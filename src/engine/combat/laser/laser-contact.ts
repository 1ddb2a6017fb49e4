import { Vector3 } from 'three';
import { groundNormal } from '../../../math/ground-normal';
import type { ContactHit } from '../../contracts/game-entity';
import type { HeightAt } from '../../contracts/ground-queries';
import { type ContactWorld, shotContact } from '../rounds/shot-contact';

const SAMPLE_STEP = 0.5; // m
const BISECTIONS = 24;
/** How far round a point the ground's slope is felt, m. */
const SLOPE_REACH = 0.05;

const sample = new Vector3();
const noGround: HeightAt = () => Number.NEGATIVE_INFINITY;
const beam = { owner: 'p', radius: 0 } as const;
const entitiesOnly: ContactWorld = { height: noGround, entities: [] };

/** The first thing that a beam meets in a world on a height field, the ground included. */
export function laserContact(a: Vector3, b: Vector3, { height, entities }: ContactWorld): ContactHit | undefined {
  entitiesOnly.entities = entities;
  const struck = shotContact(a, b, beam, entitiesOnly);
  const ground = groundFraction(a, b, height, struck?.fraction ?? 1);
  if (ground === undefined || (struck && struck.fraction <= ground)) return struck;
  const point = new Vector3().lerpVectors(a, b, ground);
  return { hit: 'g', point, normal: groundNormal(height, point, SLOPE_REACH, new Vector3()), fraction: ground };
}

/** Where the line first goes into the ground, up to the limit. */
function groundFraction(a: Vector3, b: Vector3, height: HeightAt, limit: number): number | undefined {
  const isBelow = (fraction: number): boolean => {
    const { x, y, z } = sample.lerpVectors(a, b, fraction);
    return y <= height(x, z, y);
  };
  const samples = Math.max(1, Math.ceil(a.distanceTo(b) / SAMPLE_STEP));
  const last = Math.min(samples, Math.ceil((limit + 1 / samples) * samples));
  for (let index = 1; index <= last; index++) {
    if (!isBelow(index / samples)) continue;
    let above = (index - 1) / samples;
    let below = index / samples;
    for (let halving = 0; halving < BISECTIONS; halving++) {
      const middle = (above + below) / 2;
      if (isBelow(middle)) below = middle;
      else above = middle;
    }
    return below;
  }
  return undefined;
}
