import { Vector3 } from 'three';
import { pushBounded } from '../../../math/lists';
import type { Point3 } from '../../../math/vectors';
import type { StructureContext } from '../../contracts/structure-context';

export interface FirePatch {
  readonly p: Vector3;
  /** s */
  readonly duration: number;
  remaining: number;
  readonly damageScale: number;
  /** s */
  sinceHarm: number;
}

const HARM_INTERVAL = 0.5; // s

/** Fires that burn by themselves for a while; the oldest goes out when there are too many. */
export class FirePatches {
  readonly list: FirePatch[] = [];

  constructor(
    /** In each step. */
    private readonly burn: NonNullable<StructureContext['fire']>,
    private readonly most: number,
    /** Twice a second, where fires do harm in blows. */
    private readonly harm?: (point: Vector3) => void,
  ) {}

  light(point: Point3, duration: number, damageScale = 1): void {
    const p = new Vector3().copy(point);
    pushBounded(this.list, { p, duration, remaining: duration, damageScale, sinceHarm: 0 }, this.most);
  }

  update(dt: number): void {
    for (let index = this.list.length - 1; index >= 0; index--) {
      const patch = this.list[index]!;
      patch.remaining -= dt;
      patch.sinceHarm += dt;
      if (patch.remaining <= 0) {
        this.list.splice(index, 1);
        continue;
      }
      this.burn(patch.p, dt, patch.duration - patch.remaining, patch.damageScale);
      if (patch.sinceHarm <= HARM_INTERVAL) continue;
      patch.sinceHarm = 0;
      // Last, because what it sets off may light another fire.
      this.harm?.(patch.p);
    }
  }
}
