import { type DescentStageId, DescentStageTable } from '../../catalogues/operations';
import { pushBounded } from '../../math/lists';
import type { LayerName } from '../contracts/sub-world';

/** Where the player and the story's places are, read afresh each step. */
export interface DescentSnapshot {
  layer: LayerName;
  gate?: { opened: boolean };
  /** Once the underworld was ever loaded. */
  lower?: {
    /** Furnaces whose core still stands. */
    remaining?: number;
    /** The sluice was set off. */
    sluice?: boolean;
    /** The helicopter flight is under way. */
    flight?: boolean;
    cooling?: { ready: boolean };
  };
  apocalypse?: { phase: string; boss: boolean };
}

export interface DescentStoryState {
  stage: DescentStageId;
  index: number;
  steps: number;
  title: string;
  hint: string;
  time: number;
  events: { stage: DescentStageId; time: number }[];
  complete: boolean;
}

const STEPS = 7;
const FURNACES = 3;
const KEPT_EVENTS = 16;
/** Seconds that the last card stays before the operation is won. */
const FAREWELL = 4.5;

/** Follows the player down below the sea and back, stage by stage. */
export class DescentStory {
  time = 0;
  stage: DescentStageId = 'ice';
  visitedLower = false;
  finishedAt?: number;
  events: { stage: DescentStageId; time: number }[] = [];
  last?: DescentSnapshot;

  /** True once the story has been over for a while. */
  update(dt: number, snapshot: DescentSnapshot): boolean {
    this.time += dt;
    this.last = snapshot;
    if (snapshot.layer === 'lower') this.visitedLower = true;
    const stage = this.stageOf(snapshot);
    if (stage === 'complete') this.finishedAt ??= this.time;
    if (stage !== this.stage) {
      this.stage = stage;
      pushBounded(this.events, { stage, time: this.time }, KEPT_EVENTS);
    }
    return this.finishedAt !== undefined && this.time - this.finishedAt > FAREWELL;
  }

  state(): DescentStoryState {
    const [index, title, hint] = DescentStageTable[this.stage];
    const taken = FURNACES - (this.last?.lower?.remaining ?? FURNACES);
    return {
      stage: this.stage,
      index,
      steps: STEPS,
      title,
      hint: this.stage === 'foundry' ? `${hint} Печи: ${taken}/${FURNACES}.` : hint,
      time: this.time,
      events: this.events.map((event) => ({ ...event })),
      complete: this.stage === 'complete',
    };
  }

  private stageOf({ layer, gate, lower, apocalypse }: DescentSnapshot): DescentStageId {
    if (apocalypse?.phase === 'defeated') return 'complete';
    if (layer === 'lower') {
      if (lower?.flight) return 'lift';
      if (!lower?.sluice) return 'sluice';
      if (lower.cooling && !lower.cooling.ready) return 'quench';
      return (lower.remaining ?? FURNACES) > 0 ? 'foundry' : 'dock';
    }
    if (!this.visitedLower) return gate?.opened ? 'descend' : 'ice';
    // Worlds on the way home tell no story of their own.
    if (layer !== 'surface') return this.stage;
    return apocalypse?.boss ? 'boss' : 'quake';
  }
}
