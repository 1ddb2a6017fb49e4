import { onWindowEvent } from '../../../../catalogues/window-events';
import type { TextStore } from '../../../../store/safe-storage';
import type { PageHost } from '../../../contracts/page-host';
import type { Feed } from '../../../contracts/run-state';
import type { LayerName } from '../../../contracts/sub-world';
import { type CaveMissionWorld, caveLightObjective } from '../cave-light-objective';
import { type CellMissionWorld, cellStrangerObjective } from '../cell-stranger-objective';
import {
  type Bearing,
  bearingTo,
  isFiniteNumber,
  type MissionObjective,
  type MissionPlayer,
  type MissionScenario,
  type MissionTarget,
} from '../mission-objective';
import { appendMissionPanel, drawMissionPanel, PANEL } from './world-mission-view';

/** How one attempt at a world's mission ended. */
export interface MissionResult {
  scenario: MissionScenario;
  success: boolean;
  reason: string;
  /** The panel's own number of the attempt. */
  attemptId: number;
  seed?: number;
  profile: string;
}

type AttemptStatus = 'active' | 'complete' | 'failed';

interface MissionAttempt {
  id: number;
  status: AttemptStatus;
  /** Seconds while it was active, and since it ended. */
  elapsed: number;
  terminalAge: number;
  events: { stage: string; time: number }[];
  /** As it was when the attempt was last active. */
  data: MissionObjective;
  dnaLost: number;
  dnaLossRemaining: number;
  result?: MissionResult;
  reward: number;
  rewardError?: string;
}

export interface WorldMissionState extends Omit<Partial<MissionObjective>, 'attemptId'>, Bearing {
  active: LayerName;
  enabled: boolean;
  status: 'idle' | AttemptStatus;
  complete: boolean;
  visible: boolean;
  time: number;
  attemptId?: number;
  worldAttemptId?: string;
  /** The key that remembers the reward; none without a seed or a profile. */
  scopeKey?: string;
  alreadyClaimed: boolean;
  reward: number;
  rewardError?: string;
  result?: MissionResult;
  events: readonly { stage: string; time: number }[];
  /** Own DNA lost a moment ago. */
  dnaLoss: number;
}

interface WorldMissionContext {
  readonly page: PageHost;
  /** The window. */
  readonly events: EventTarget;
  readonly storage: TextStore;
  readonly player: MissionPlayer;
  readonly feed: Pick<Feed, 'reward' | 'message'>;
}

interface MissionWorlds {
  active?: LayerName;
  lower?: CaveMissionWorld;
  cell?: CellMissionWorld;
  paused?: boolean;
}

const REWARD = 600;
/** The panel stays this long after the end of an attempt, s. */
const LINGER = 5;
const LOSS_SHOWN = 2;
const KEPT_EVENTS = 16;

const nothingYet: WorldMissionState = {
  active: 'surface',
  enabled: true,
  status: 'idle',
  complete: false,
  visible: false,
  time: 0,
  alreadyClaimed: false,
  reward: 0,
  events: [],
  dnaLoss: 0,
};

/** Follows the mission of whichever further world the player is in, and pays for it once. */
export class WorldMissionPanel {
  /** What is shown now: made anew at each step, never changed afterwards. */
  current = nothingYet;
  private enabled = true;
  private ended = false;
  private disposed = false;
  private attempts = 0;
  private readonly byWorld = new WeakMap<object, Map<string, MissionAttempt>>();
  /** Holds for the page's life when the store does not. */
  private readonly claimedKeys = new Set<string>();

  constructor(private readonly ctx: WorldMissionContext) {
    appendMissionPanel(ctx.page);
    ctx.page.bodyClass('world-mission-ended', false);
    onWindowEvent(ctx.events, 'korvant:end', () => {
      if (this.disposed) return;
      this.ended = true;
      ctx.page.bodyClass('world-mission-ended', true);
      this.render();
    });
  }

  setEnabled(on = true): boolean {
    this.enabled = on && !this.disposed;
    this.render();
    return this.enabled;
  }

  key({ scenario, profile, seed }: Pick<MissionObjective, 'scenario' | 'profile' | 'seed'>): string | undefined {
    if (!isFiniteNumber(seed) || !profile) return undefined;
    return `tank_world_mission_v1:${scenario}:${encodeURIComponent(profile)}:${seed}`;
  }

  claimed(key: string | undefined): boolean {
    return key !== undefined && (this.claimedKeys.has(key) || this.ctx.storage.getItem(key) === 'done');
  }

  /** True when nobody claimed the key before. */
  claim(key: string | undefined): boolean {
    if (key === undefined || this.claimed(key)) return false;
    this.claimedKeys.add(key);
    this.ctx.storage.setItem(key, 'done');
    return true;
  }

  /** One step of play; answers once for each attempt, at its end. */
  observe(dt: number, { active = 'surface', lower, cell, paused }: MissionWorlds): MissionResult | undefined {
    if (this.current.active !== active) this.current = { ...this.current, active };
    if (!this.enabled || (active !== 'lower' && active !== 'cell')) return this.hide();
    if (paused || !(dt > 0 && Number.isFinite(dt))) return undefined;
    const world = active === 'lower' ? lower : cell;
    const objective =
      active === 'lower'
        ? lower && caveLightObjective(lower, this.ctx.player)
        : cell && cellStrangerObjective(cell, this.ctx.player);
    if (!world || !objective) return this.hide();
    const attempt = this.attemptOf(world, objective);
    advance(attempt, dt, objective);
    const result = attempt.status !== 'active' && !attempt.result ? this.finish(attempt) : undefined;
    this.current = this.describe(attempt, active);
    this.render();
    return result;
  }

  /** Where the player is to go now; nothing once the attempt is over. */
  get target(): MissionTarget | undefined {
    const { visible, status, target } = this.current;
    return this.enabled && !this.ended && visible && status === 'active' ? target : undefined;
  }

  /** A copy for whoever asks from outside. */
  state(): WorldMissionState {
    const visible = this.enabled && !this.ended && this.current.visible;
    return structuredClone({ ...this.current, enabled: this.enabled, visible });
  }

  render(): void {
    const { active, visible } = this.current;
    const shown = this.enabled && !this.ended && visible && (active === 'lower' || active === 'cell');
    drawMissionPanel(this.ctx.page, this.current, shown);
  }

  dispose(): void {
    this.disposed = true;
    this.setEnabled(false);
    this.ctx.page.element(PANEL)?.remove();
  }

  private hide(): undefined {
    if (this.current.visible) this.current = { ...this.current, visible: false };
    this.render();
  }

  private attemptOf(world: object, data: MissionObjective): MissionAttempt {
    const attempts = this.byWorld.get(world) ?? new Map<string, MissionAttempt>();
    this.byWorld.set(world, attempts);
    const key = `${data.scenario}:${data.attemptId ?? 'world'}`;
    let attempt = attempts.get(key);
    if (!attempt) {
      const id = ++this.attempts;
      attempt = {
        id,
        status: 'active',
        elapsed: 0,
        terminalAge: 0,
        events: [],
        data,
        dnaLost: 0,
        dnaLossRemaining: 0,
        reward: 0,
      };
      attempts.set(key, attempt);
    }
    return attempt;
  }

  private finish(attempt: MissionAttempt): MissionResult {
    const { feed } = this.ctx;
    const { scenario, title, seed, profile } = attempt.data;
    const success = attempt.status === 'complete';
    attempt.result = { scenario, success, reason: title, attemptId: attempt.id, seed, profile };
    if (scenario !== 'cell-stranger') return attempt.result;
    if (success && this.claim(this.key(attempt.data))) {
      attempt.reward = REWARD;
      try {
        feed.reward(REWARD, 'СВОЯ ДНК СОХРАНЕНА');
      } catch (error) {
        attempt.rewardError = String(error);
      }
    }
    feed.message(title);
    return attempt.result;
  }

  private describe(attempt: MissionAttempt, active: LayerName): WorldMissionState {
    const { data, status, terminalAge, reward, rewardError } = attempt;
    const scopeKey = this.key(data);
    const { distance, direction } = bearingTo(data.position, data.target?.position);
    // Written out one by one: spreading the two records would leave 15 kB on the heap in every step.
    return {
      scenario: data.scenario,
      seed: data.seed,
      profile: data.profile,
      stage: data.stage,
      title: data.title,
      hint: data.hint,
      index: data.index,
      steps: data.steps,
      target: data.target,
      success: data.success,
      position: data.position,
      playerAlive: data.playerAlive,
      hp: data.hp,
      progress: data.progress,
      distance,
      direction,
      active,
      enabled: this.enabled,
      status,
      complete: status === 'complete',
      failed: status === 'failed',
      visible: status === 'active' || terminalAge < LINGER,
      time: attempt.elapsed,
      attemptId: attempt.id,
      worldAttemptId: data.attemptId,
      scopeKey,
      // Reading the store on every step would cost more than the mission.
      alreadyClaimed: attempt.result !== undefined && reward === 0 && this.claimed(scopeKey),
      reward,
      rewardError,
      result: attempt.result,
      events: attempt.events,
      dnaLoss: attempt.dnaLossRemaining > 0 ? attempt.dnaLost : 0,
    };
  }
}

function advance(attempt: MissionAttempt, dt: number, data: MissionObjective): void {
  attempt.dnaLossRemaining = Math.max(0, attempt.dnaLossRemaining - dt);
  if (attempt.status !== 'active') {
    attempt.terminalAge += dt;
    return;
  }
  const before = attempt.data.progress.ownDna;
  const now = data.progress.ownDna;
  if (isFiniteNumber(before) && isFiniteNumber(now) && now < before) {
    attempt.dnaLost = before - now;
    attempt.dnaLossRemaining = LOSS_SHOWN;
  }
  attempt.elapsed += dt;
  if (attempt.events.at(-1)?.stage !== data.stage) {
    attempt.events = [...attempt.events, { stage: data.stage, time: attempt.elapsed }].slice(-KEPT_EVENTS);
  }
  attempt.data = data;
  if (data.failed) attempt.status = 'failed';
  else if (data.success) attempt.status = 'complete';
}
