import { Vector3 } from 'three';
import { type CombatEffects, FirePatches } from '../../engine/library';
import { beats } from '../../math/scalars';
import type { Point3 } from '../../math/vectors';

interface FiresParts {
  time: { readonly clock: number };
  effects: Pick<CombatEffects, 'puff' | 'clouds'>;
  /** With one more the oldest goes out. */
  most: number;
  /** What a fire does to its surroundings, twice a second. */
  burn(position: Vector3): void;
}

const PUFFS_PER_SECOND = 10;
/** With so many clouds about, fires leave the rest to shots and blasts. */
const CROWDED = 70;
const FLAME = 0xff6c1a;
const SMOKE = 0x544d45;
const FLAME_DRIFT = new Vector3(0, 3, 0);
const SMOKE_DRIFT = new Vector3(0.2, 2, 0.1);
const GLOWING = { additive: true };

const at = new Vector3();

/** The spots where the ground of a further world burns. */
export function fieldFires({ time, effects, most, burn }: FiresParts): FirePatches {
  function puff(position: Point3, dt: number): void {
    if (!beats(time.clock, dt, PUFFS_PER_SECOND) || effects.clouds.length >= CROWDED) return;
    at.set(Math.sin(5 * time.clock), 0.8, Math.cos(4 * time.clock)).add(position);
    effects.puff(at, FLAME_DRIFT, 1.1, 0.75, FLAME, GLOWING);
    effects.puff(at.set(0, 2, 0).add(position), SMOKE_DRIFT, 2.2, 3, SMOKE);
  }
  return new FirePatches(puff, most, burn);
}
