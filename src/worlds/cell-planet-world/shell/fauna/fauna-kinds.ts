export type FaunaKind = 'amoeba' | 'vesicle' | 'polyp';
export type FaunaPhase = 'feed' | 'notice' | 'retreat' | 'hide' | 'return' | 'settle';

export interface FaunaDefinition {
  readonly kind: FaunaKind;
  /** Its home in its region, m. */
  readonly u: number;
  readonly v: number;
  /** m from the tank at which it startles. */
  readonly notice: number;
  /** In flight, m/s. */
  readonly speed: number;
}

/** Every region has one of each. */
export const FAUNA_KINDS: readonly FaunaDefinition[] = [
  { kind: 'amoeba', u: -61, v: -26, notice: 25, speed: 2.4 },
  { kind: 'vesicle', u: -25, v: 28, notice: 29, speed: 1.65 },
  { kind: 'polyp', u: -56, v: -50, notice: 25, speed: 0 },
];

/** s. A polyp cannot run: it takes `close` and `reopen` for its flight and its way home. */
export const FAUNA_TIMES = {
  close: 0.65,
  reopen: 1.1,
  flight: 11,
  hide: 1.3,
  quiet: 1.4,
  settle: 0.7,
  calm: 4.5,
  stimulus: 2.5,
};

/** What a model shows of its creature. */
export interface FaunaPose {
  readonly moving: boolean;
  /** Of its gait, rad. */
  readonly stride: number;
  /** 0..1 */
  readonly feedPulse: number;
  /** 1 at ease, 0 drawn in. */
  readonly open: number;
}
