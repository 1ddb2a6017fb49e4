import { Vector3 } from 'three';
import type { CombatEffects } from '../../engine/library';
import { pushBounded } from '../../math/lists';
import { beats } from '../../math/scalars';
import type { Point3 } from '../../math/vectors';

export interface Fire {
  readonly position: Vector3;
  /** Seconds left, and since it last did harm. */
  time: number;
  tick: number;
}

interface FiresParts {
  time: { readonly clock: number };
  effects: Pick<CombatEffects, 'puff' | 'clouds'>;
  /** With one more the oldest goes out. */
  most: number;
  /** What a fire does to its surroundings, twice a second. */
  burn(position: Vector3): void;
}

const TICK = 0.5; // s
const PUFFS_PER_SECOND = 10;
/** With so many clouds about, fires leave the rest to shots and blasts. */
const CROWDED = 70;
const FLAME = 0xff6c1a;
const SMOKE = 0x544d45;
const FLAME_DRIFT = new Vector3(0, 3, 0);
const SMOKE_DRIFT = new Vector3(0.2, 2, 0.1);
const GLOWING = { additive: true };

const at = new Vector3();

/** The spots where the ground burns. */
export class Fires {
  readonly list: Fire[] = [];

  constructor(private readonly parts: FiresParts) {}

  light(position: Point3, seconds: number): void {
    pushBounded(this.list, { position: new Vector3().copy(position), time: seconds, tick: 0 }, this.parts.most);
  }

  update(dt: number): void {
    const { list, parts } = this;
    const isPuffDue = beats(parts.time.clock, dt, PUFFS_PER_SECOND);
    for (let index = list.length - 1; index >= 0; index--) {
      const fire = list[index]!;
      fire.time -= dt;
      fire.tick += dt;
      if (fire.time <= 0) list.splice(index, 1);
      if (isPuffDue) this.puff(fire.position);
      if (fire.tick <= TICK) continue;
      fire.tick = 0;
      // Last, because what it sets off may light another fire.
      parts.burn(fire.position);
    }
  }

  private puff(position: Vector3): void {
    const { effects, time } = this.parts;
    if (effects.clouds.length >= CROWDED) return;
    at.set(Math.sin(5 * time.clock), 0.8, Math.cos(4 * time.clock)).add(position);
    effects.puff(at, FLAME_DRIFT, 1.1, 0.75, FLAME, GLOWING);
    effects.puff(at.set(0, 2, 0).add(position), SMOKE_DRIFT, 2.2, 3, SMOKE);
  }
}
