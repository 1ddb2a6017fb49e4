import type { EnemyTierIndex } from '../../../catalogues/enemy-tiers';
import { clamp } from '../../../math/scalars';
import type { PlayerRecord } from '../../contracts/player-record';
import type { SetPieces } from '../../contracts/set-pieces';

interface WaveField {
  readonly player: Pick<PlayerRecord, 'alive' | 'hp' | 'hpMax'>;
  readonly enemyTanks: readonly { readonly alive: boolean; readonly guard?: object | null }[];
  readonly arcade: Pick<SetPieces, 'wave' | 'pending'>;
}

export const WAVE_REPAIR = 35;
export const FINAL_BONUS = 5000;
/** Least and most seconds between two air raids. */
export const RAID_PAUSE = [26, 44] as const;

const WAVE_COUNT = 8;
const FIRST_COUNTDOWN = 4;
const COUNTDOWN = 9;
/** Seconds between two enemies of a wave. */
const SPAWN_GAP = 0.7;
const BONUS_PER_WAVE = 400;

/** The pace of eight attacks, with a repair after each and air raids from the second on. A map says who comes where. */
export abstract class WaveCycle<Recruit> {
  /** 0 before the first one. */
  wave = 0;
  betweenWaves = true;
  waveCountdown = FIRST_COUNTDOWN;
  /** Seconds until the next air raid. */
  bomberTimer = 52;
  private readonly queue: { seconds: number; recruit: Recruit }[] = [];

  constructor(private readonly field: WaveField) {}

  get pendingSpawns(): number {
    return this.queue.length;
  }

  update(dt: number): void {
    this.releaseEnemies(dt);
    if (this.betweenWaves) {
      this.waveCountdown -= dt;
      if (this.waveCountdown <= 0 && this.field.player.alive) this.startWave();
    } else if (this.isCleared()) {
      if (this.wave >= WAVE_COUNT) {
        this.win();
        return;
      }
      this.endWave();
    }
    this.awaitRaid(dt);
  }

  startWave(): void {
    this.wave++;
    this.betweenWaves = false;
    this.field.arcade.wave(this.wave);
    const recruits = this.muster(Math.min(9, 1 + this.wave));
    for (const [index, recruit] of recruits.entries()) this.queue.push({ seconds: SPAWN_GAP * index, recruit });
  }

  /** Draws so many enemies for the wave that begins, and tells the player. */
  protected abstract muster(count: number): Recruit[];
  protected abstract spawn(recruit: Recruit): void;
  /** The last enemy may fall with the player: a wreck gets its points, but has not been repaired. */
  protected abstract cleared(bonus: number): void;
  /** Called in every step from the end of the last wave on. */
  protected abstract win(): void;
  /** Sends a bomber, and answers the seconds until the next. */
  protected abstract raid(): number;

  /** The roll lies in [0, 1). */
  protected tierOf(roll: number): EnemyTierIndex {
    if (this.wave >= 3 && roll < clamp(0.05 + 0.045 * this.wave, 0, 0.34)) return 2;
    return roll > 0.63 ? 0 : 1;
  }

  private releaseEnemies(dt: number): void {
    for (let index = this.queue.length - 1; index >= 0; index--) {
      const queued = this.queue[index]!;
      queued.seconds -= dt;
      if (queued.seconds > 0) continue;
      this.queue.splice(index, 1);
      this.spawn(queued.recruit);
    }
  }

  /** Guards of the map's sites belong to no wave. */
  private isCleared(): boolean {
    const { enemyTanks, arcade } = this.field;
    return this.queue.length === 0 && !arcade.pending && !enemyTanks.some((tank) => tank.alive && !tank.guard);
  }

  private endWave(): void {
    const { player } = this.field;
    this.betweenWaves = true;
    this.waveCountdown = COUNTDOWN;
    if (player.alive) player.hp = Math.min(player.hpMax, player.hp + WAVE_REPAIR);
    this.cleared(BONUS_PER_WAVE * this.wave);
  }

  private awaitRaid(dt: number): void {
    if (this.wave < 2 || !this.field.player.alive) return;
    this.bomberTimer -= dt;
    if (this.bomberTimer <= 0) this.bomberTimer = this.raid();
  }
}
