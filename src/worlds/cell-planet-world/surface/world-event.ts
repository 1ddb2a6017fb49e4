import type { Triple } from '../../../math/vectors';

/** What an emitter adds to an event. The fields that several listeners read have their types here. */
export interface EventFields {
  readonly id?: string | number;
  readonly position?: Triple;
  readonly contactPoint?: Triple;
  readonly damage?: number;
  readonly [field: string]: unknown;
}

/** Something that happened on the planet, as plain data. Emitters keep their last ones with `pushBounded`. */
export interface WorldEvent extends EventFields {
  /** Lower case, with hyphens. */
  readonly type: string;
  /** s on the emitter's own clock; absent where it has none. */
  readonly time?: number;
}
