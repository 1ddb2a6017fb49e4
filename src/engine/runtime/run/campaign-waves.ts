import type { EnemyTierIndex } from '../../../catalogues/enemy-tiers';
import type { GameRandom } from '../../../math/random-streams';
import { clamp } from '../../../math/scalars';
import type { EnemyTankEntity } from '../../contracts/battle-context';
import type { GroundQueries } from '../../contracts/ground-queries';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Feed, RunScore } from '../../contracts/run-state';
import type { SetPieces } from '../../contracts/set-pieces';
import type { Sounds } from '../../contracts/sounds';
import type { RunLifecycle } from './run-lifecycle';

export interface CampaignContext {
  readonly run: Pick<RunLifecycle, 'started' | 'ended' | 'dying' | 'finishRun'>;
  readonly player: PlayerRecord;
  readonly score: RunScore;
  readonly feed: Feed;
  readonly sound: Sounds;
  /** The gameplay stream: waves of a map differ only by what was played before. */
  readonly random: GameRandom;
  readonly ground: Pick<GroundQueries, 'terrainHeight' | 'terrainNormal' | 'insideDrivableArea'>;
  readonly enemyTanks: readonly EnemyTankEntity[];
  readonly arcade: Pick<SetPieces, 'wave' | 'pending'>;
  spawnEnemy(x: number, z: number, tier: EnemyTierIndex): void;
  callBomber(): void;
  dropSupplyCrate(): void;
}

const WAVE_COUNT = 8;
const FIRST_COUNTDOWN = 4;
const COUNTDOWN = 9;
/** Seconds between two enemies of a wave. */
const SPAWN_GAP = 0.7;
const REPAIR = 35;
const FINAL_BONUS = 5000;
const POSITION_TRIES = 80;
/** Cosine of the steepest ground on which a tank appears: on a cliff it would hang like a fly. */
const FLAT_ENOUGH = 0.82;

interface QueuedEnemy {
  /** Seconds until it comes. */
  t: number;
  x: number;
  z: number;
  tier: EnemyTierIndex;
}

/** Eight attacks, with a repair and a crate after each; clearing the last one wins the run. */
export class CampaignWaves {
  /** 0 before the first one. */
  wave = 0;
  betweenWaves = true;
  waveCountdown = FIRST_COUNTDOWN;
  /** Seconds until the next air raid; they begin with the second wave. */
  bomberTimer = 52;
  private readonly queue: QueuedEnemy[] = [];

  constructor(private readonly ctx: CampaignContext) {}

  get pendingSpawns(): number {
    return this.queue.length;
  }

  update(dt: number): void {
    this.releaseEnemies(dt);
    if (this.betweenWaves) {
      this.waveCountdown -= dt;
      if (this.waveCountdown <= 0 && this.ctx.player.alive) this.startWave();
    } else if (this.isCleared()) {
      if (this.wave >= WAVE_COUNT) {
        this.win();
        return;
      }
      this.reward();
    }
    this.raid(dt);
  }

  startWave(): void {
    const { arcade, feed, sound } = this.ctx;
    this.wave++;
    this.betweenWaves = false;
    arcade.wave(this.wave);
    const count = Math.min(9, 1 + this.wave);
    for (let index = 0; index < count; index++) {
      this.queue.push({ t: SPAWN_GAP * index, ...this.findPlace(), tier: this.drawTier() });
    }
    feed.showBigText(`ВОЛНА ${this.wave}`, 2.6);
    feed.message(`ПРОТИВНИК: ${count} ЕДИНИЦ БРОНЕТЕХНИКИ`);
    sound.tone(320, 180, 0.9, 0.2, 'square');
  }

  private releaseEnemies(dt: number): void {
    const { run, player, spawnEnemy } = this.ctx;
    for (let index = this.queue.length - 1; index >= 0; index--) {
      const enemy = this.queue[index]!;
      enemy.t -= dt;
      if (enemy.t > 0) continue;
      this.queue.splice(index, 1);
      if (run.started && !run.ended && player.alive) spawnEnemy(enemy.x, enemy.z, enemy.tier);
    }
  }

  /** Guards of the map's sites belong to no wave. */
  private isCleared(): boolean {
    const { enemyTanks, arcade } = this.ctx;
    return this.queue.length === 0 && !arcade.pending && !enemyTanks.some((tank) => tank.alive && !tank.guard);
  }

  private win(): void {
    const { run, score } = this.ctx;
    if (run.dying) return;
    score.score += FINAL_BONUS;
    run.finishRun(true);
  }

  private reward(): void {
    const { score, player, feed, sound, dropSupplyCrate } = this.ctx;
    const bonus = 400 * this.wave;
    this.betweenWaves = true;
    this.waveCountdown = COUNTDOWN;
    score.score += bonus;
    // The last enemy may fall with the player: a wreck is not repaired, and the news of its loss stays on the screen.
    if (!player.alive) return;
    player.hp = Math.min(player.hpMax, player.hp + REPAIR);
    feed.showBigText(`ВОЛНА ЗАЧИЩЕНА  +${bonus}`, 3);
    feed.message(`РЕМОНТ КОРПУСА +${REPAIR}`);
    sound.tone(440, 660, 0.5, 0.2, 'triangle');
    dropSupplyCrate();
  }

  private raid(dt: number): void {
    if (this.wave < 2) return;
    this.bomberTimer -= dt;
    if (this.bomberTimer > 0 || !this.ctx.player.alive) return;
    this.ctx.callBomber();
    this.bomberTimer = this.ctx.random.range(26, 44);
  }

  private findPlace(): { x: number; z: number } {
    const { random, player, ground } = this.ctx;
    for (let attempt = 0; attempt < POSITION_TRIES; attempt++) {
      const angle = random.range(0, 2 * Math.PI);
      const distance = random.range(130, 200);
      const x = player.pos.x + Math.sin(angle) * distance;
      const z = player.pos.z + Math.cos(angle) * distance;
      const isDry = ground.insideDrivableArea(x, z) && ground.terrainHeight(x, z) > 1;
      if (isDry && ground.terrainNormal(x, z).y > FLAT_ENOUGH) return { x, z };
    }
    return { x: random.range(-100, 100), z: random.range(-100, 100) };
  }

  private drawTier(): EnemyTierIndex {
    const roll = this.ctx.random.next();
    if (this.wave >= 3 && roll < clamp(0.05 + 0.045 * this.wave, 0, 0.34)) return 2;
    return roll > 0.63 ? 0 : 1;
  }
}
