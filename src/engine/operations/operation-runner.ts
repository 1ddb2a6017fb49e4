import type { OperationId } from '../../catalogues/ids';
import { type OperationEntry, OperationTable } from '../../catalogues/operations';
import { type DescentSnapshot, DescentStory, type DescentStoryState } from './descent-story';

/** The world as the rules of the timed operations see it. */
export interface OperationSnapshot {
  /** `core`: whether the rocket's core part still exists. */
  rocket?: { phase: string; countdown?: number; core?: boolean };
  train?: {
    motor: boolean;
    /** The second one carries the cargo. */
    cars: readonly { alive: boolean; guided: boolean }[];
    /** m/s */
    speed: number;
    /** Metres that the cargo has come since the operation began. */
    travel: number;
  };
  sub?: { phase: string; remaining?: number };
  coop?: { released: boolean; escaped: number; alive: number };
  /** Torpedoes shot down, and torpedoes that went off. */
  interceptions: number;
  detonations: number;
}

/** How the runner reaches the world that plays the operation. */
export interface OperationContext {
  begin(id: OperationId): void;
  fail?(id: OperationId, reason: string): void;
  /** A `DescentSnapshot` in the descent operation. */
  snapshot(): OperationSnapshot | DescentSnapshot;
}

type OperationPhase = 'ready' | 'active' | 'celebrate' | 'failed' | 'done';

export interface OperationResult {
  success: boolean;
  reason: string;
}

export interface OperationState {
  id: OperationId;
  title: string;
  hint: string;
  phase: OperationPhase;
  time: number;
  /** Seconds; 0 for an operation without a clock. */
  remaining: number;
  untimed?: true;
  reason: string;
  story?: DescentStoryState;
  /** What the end screen offers next. */
  next: OperationId;
}

/** Seconds between the resolution and the end of the run. */
const SETTLE = 1.8;
export const SURPRISE_ARRIVED = 'СЮРПРИЗ ПРИБЫЛ В ДЕРЕВНЮ';
/** Metres to the village, and the train's speed in m/s. */
const FREIGHT_ROUTE = 240;
export const FREIGHT_SPEED = 4.5;
const BIRDS = 8;

const success = (reason: string): OperationResult => ({ success: true, reason });
const failure = (reason: string): OperationResult => ({ success: false, reason });

/** Holds the phase and the clock of one operation and decides from snapshots how it ends. */
export class OperationRunner {
  readonly item: Readonly<OperationEntry>;
  time = 0;
  phase: OperationPhase = 'ready';
  reason = '';
  settle = 0;
  /** Seconds that the freight train has stood without a motor. */
  stopped = 0;
  readonly story?: DescentStory;
  lastSnapshot?: OperationSnapshot | DescentSnapshot;
  remainingAtResolution?: number;

  constructor(
    operationId: string | undefined,
    readonly ctx: OperationContext,
  ) {
    this.item = OperationTable.find((entry) => entry.id === operationId) ?? OperationTable[0]!;
    if (this.item.id === 'descent') this.story = new DescentStory();
  }

  begin(): void {
    if (this.phase !== 'ready') return;
    this.phase = 'active';
    this.ctx.begin(this.item.id);
  }

  resolve(isSuccess: boolean, reason: string): void {
    if (this.phase !== 'active') return;
    // The clock must be read while it still runs: it stays at this value.
    this.remainingAtResolution = this.state().remaining;
    this.phase = isSuccess ? 'celebrate' : 'failed';
    this.reason = reason;
    this.settle = SETTLE;
    if (!isSuccess) this.ctx.fail?.(this.item.id, reason);
  }

  /** Answers the result once, a moment after the resolution. */
  update(dt: number): OperationResult | undefined {
    if (this.phase === 'ready' || this.phase === 'done') return undefined;
    if (this.phase !== 'active') return this.settleDown(dt);
    this.time += dt;
    // Resolved by the mission of the further world.
    if (this.item.worldMission) return undefined;
    const snapshot = this.ctx.snapshot();
    this.lastSnapshot = snapshot;
    if (this.story) {
      if (this.story.update(dt, snapshot as DescentSnapshot)) this.resolve(true, 'МОРЕ ВНИЗУ. САТАНА В КРОШКУ.');
      return undefined;
    }
    const outcome = this.judge(dt, snapshot as OperationSnapshot);
    if (outcome) this.resolve(outcome.success, outcome.reason);
    else if (this.time >= this.item.limit) this.resolve(false, 'ДАЧНАЯ СМЕНА ЗАКОНЧИЛАСЬ');
    return undefined;
  }

  state(): OperationState {
    const { id, title, hint, worldMission } = this.item;
    const { phase, time, reason } = this;
    if (worldMission) {
      const next = id === 'cave-light' ? 'cell-stranger' : id === 'cell-stranger' ? 'cell-orbit' : 'launch';
      return { id, title, hint, phase, time, remaining: 0, untimed: true, reason, next };
    }
    if (this.story) {
      const story = this.story.state();
      const texts = { title: story.title, hint: story.hint };
      return { id, ...texts, phase, time, remaining: 0, untimed: true, reason, story, next: 'launch' };
    }
    const following = OperationTable[OperationTable.indexOf(this.item) + 1] ?? OperationTable[0];
    return { id, title, hint, phase, time, remaining: this.remaining(), reason, next: following?.id ?? 'launch' };
  }

  private settleDown(dt: number): OperationResult | undefined {
    this.settle -= dt;
    if (this.settle > 0) return undefined;
    const result = { success: this.phase === 'celebrate', reason: this.reason };
    this.phase = 'done';
    return result;
  }

  private remaining(): number {
    if (this.remainingAtResolution !== undefined) return this.remainingAtResolution;
    const left = Math.max(0, this.item.limit - this.time);
    if (this.phase !== 'active' || !this.lastSnapshot) return left;
    return Math.max(0, Math.min(left, this.eventIn(this.lastSnapshot as OperationSnapshot)));
  }

  /** Seconds until the thing happens that the operation is there to prevent. */
  private eventIn({ rocket, train, sub }: OperationSnapshot): number {
    switch (this.item.id) {
      case 'launch':
        return rocket?.countdown ?? Infinity;
      case 'freight':
        return train ? (FREIGHT_ROUTE - train.travel) / FREIGHT_SPEED : Infinity;
      case 'fishing':
        return (sub?.phase === 'armed' ? sub.remaining : undefined) ?? Infinity;
      default:
        return Infinity;
    }
  }

  private judge(dt: number, snapshot: OperationSnapshot): OperationResult | undefined {
    switch (this.item.id) {
      case 'launch':
        return judgeLaunch(snapshot);
      case 'freight':
        return this.judgeFreight(dt, snapshot);
      case 'fishing':
        return judgeFishing(snapshot);
      case 'coop':
        return judgeCoop(snapshot);
      default:
        return undefined;
    }
  }

  private judgeFreight(dt: number, { train }: OperationSnapshot): OperationResult | undefined {
    const stands = train !== undefined && !train.motor && train.speed < 1;
    this.stopped = stands ? this.stopped + dt : 0;
    const cargo = train?.cars[1];
    if (cargo && !(cargo.alive && cargo.guided)) return success('ГРУЗ ДО ДАЧИ НЕ ДОЕХАЛ');
    if (this.stopped > 1.2) return success('МАШИНИСТУ ВЫХОДНОЙ');
    return train && train.travel > FREIGHT_ROUTE ? failure(SURPRISE_ARRIVED) : undefined;
  }
}

function judgeLaunch({ rocket }: OperationSnapshot): OperationResult | undefined {
  if (!rocket) return undefined;
  if (rocket.phase === 'aborted') return success('РОСКОСМОС В ОТПУСКЕ');
  if (rocket.phase === 'wreck' || rocket.phase === 'falling' || rocket.core === false) {
    return success('БАШНЯ ПОДПИСАЛА ОТКАЗ');
  }
  const isGone = rocket.phase === 'launch' || rocket.phase === 'departed';
  return isGone ? failure('РАКЕТА УЛЕТЕЛА БЕЗ СПРОСА') : undefined;
}

function judgeFishing({ sub, interceptions, detonations }: OperationSnapshot): OperationResult | undefined {
  if (detonations > 0) return failure('УЛОВ С ПЕРИОДОМ ПОЛУРАСПАДА');
  if (sub?.phase === 'disarmed' || sub?.phase === 'destroyed') return success('КАРАСИ ВЫДОХНУЛИ');
  return interceptions > 0 ? success('АТОМ ОТМЕНЯЕТСЯ') : undefined;
}

function judgeCoop({ coop }: OperationSnapshot): OperationResult | undefined {
  const isFree = coop?.released && coop.escaped === BIRDS && coop.alive === BIRDS;
  return isFree ? success('ВОСЬМЕРО СВАЛИЛИ. ПЕТУХ ГЛАВНЫЙ.') : undefined;
}
