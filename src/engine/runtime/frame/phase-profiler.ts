import { getOrMake } from '../../../math/maps';

const RING_LENGTH = 1024;
const RENDER_PHASE = 'render-total';

interface PhaseRow {
  /** The latest samples in ms. */
  readonly samples: Float64Array;
  /** Over all samples ever. */
  count: number;
  sum: number;
  max: number;
}

type Operation = (...args: unknown[]) => unknown;

interface Hook {
  readonly target: Record<string, unknown>;
  readonly key: string;
  readonly original: Operation;
  /** False for a method of the target's class: taking the wrapper away uncovers it again. */
  readonly isOwn: boolean;
  readonly wrapped: Operation;
}

const newRow = (): PhaseRow => ({ samples: new Float64Array(RING_LENGTH), count: 0, sum: 0, max: 0 });

/** Measures operations of running objects by wrapping them until it is stopped. */
export class PhaseProfiler {
  readonly rows = new Map<string, PhaseRow>();
  readonly hooks: Hook[] = [];
  readonly started: number;
  stopped?: number;
  lastRender?: number;

  constructor(
    private readonly active: () => boolean = () => true,
    private readonly clock: () => number = () => performance.now(),
  ) {
    this.started = clock();
  }

  /** Does nothing when the target has no operation of that name. */
  wrap(target: object, key: string, phase: string): void {
    const members = target as Record<string, unknown>;
    const original = members[key];
    if (typeof original !== 'function') return;
    const profiler = this;
    const wrapped = function (this: unknown, ...args: unknown[]): unknown {
      if (profiler.stopped !== undefined || !profiler.active()) return original.apply(this, args);
      const start = profiler.clock();
      if (phase === RENDER_PHASE) profiler.frameStarted(start);
      try {
        return original.apply(this, args);
      } finally {
        profiler.add(phase, profiler.clock() - start);
      }
    };
    this.hooks.push({
      target: members,
      key,
      original: original as Operation,
      isOwn: Object.hasOwn(target, key),
      wrapped,
    });
    members[key] = wrapped;
  }

  add(phase: string, ms: number): void {
    const row = getOrMake(this.rows, phase, newRow);
    row.samples[row.count % RING_LENGTH] = ms;
    row.count++;
    row.sum += ms;
    row.max = Math.max(row.max, ms);
  }

  stop(): void {
    if (this.stopped !== undefined) return;
    this.stopped = this.clock();
    for (const { target, key, original, isOwn, wrapped } of this.hooks) {
      if (target[key] !== wrapped) continue;
      if (isOwn) target[key] = original;
      else delete target[key];
    }
    this.hooks.length = 0;
  }

  state() {
    return {
      active: this.stopped === undefined,
      elapsedMs: (this.stopped ?? this.clock()) - this.started,
      scope: 'CPU wall time, nested phases overlap; percentiles over latest1024calls',
      phases: Object.fromEntries([...this.rows].map(([phase, row]) => [phase, timesOf(row)])),
    };
  }

  private frameStarted(now: number): void {
    if (this.lastRender !== undefined) this.add('frame-interval', now - this.lastRender);
    this.lastRender = now;
  }
}

function timesOf(row: PhaseRow) {
  const held = row.samples.slice(0, Math.min(RING_LENGTH, row.count)).sort();
  const percentile = (share: number): number => held[Math.min(held.length - 1, Math.floor(held.length * share))] ?? 0;
  return {
    calls: row.count,
    avgMs: row.sum / row.count,
    p50Ms: percentile(0.5),
    p95Ms: percentile(0.95),
    p99Ms: percentile(0.99),
    maxMs: row.max,
  };
}
