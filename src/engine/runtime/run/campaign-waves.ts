import type { EnemyTierIndex } from '../../../catalogues/enemy-tiers';
import type { GameRandom } from '../../../math/random-streams';
import { FINAL_BONUS, RAID_PAUSE, WAVE_REPAIR, WaveCycle } from '../../combat/enemies/wave-cycle';
import type { EnemyTankEntity } from '../../contracts/battle-context';
import type { GroundQueries } from '../../contracts/ground-queries';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Feed, RunScore } from '../../contracts/run-state';
import type { SetPieces } from '../../contracts/set-pieces';
import type { Sounds } from '../../contracts/sounds';
import type { RunLifecycle } from './run-lifecycle';

interface CampaignContext {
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

const POSITION_TRIES = 80;
/** Cosine of the steepest ground on which a tank appears: on a cliff it would hang like a fly. */
const FLAT_ENOUGH = 0.82;

interface Recruit {
  x: number;
  z: number;
  tier: EnemyTierIndex;
}

/** The flat map's waves, with a crate after each; clearing the last one wins the run. */
export class CampaignWaves extends WaveCycle<Recruit> {
  constructor(private readonly ctx: CampaignContext) {
    super(ctx);
  }

  protected muster(count: number): Recruit[] {
    const { random, feed, sound } = this.ctx;
    const recruits = Array.from({ length: count }, () => ({ ...this.findPlace(), tier: this.tierOf(random.next()) }));
    feed.showBigText(`ВОЛНА ${this.wave}`, 2.6);
    feed.message(`ПРОТИВНИК: ${count} ЕДИНИЦ БРОНЕТЕХНИКИ`);
    sound.tone(320, 180, 0.9, 0.2, 'square');
    return recruits;
  }

  protected spawn({ x, z, tier }: Recruit): void {
    const { run, player, spawnEnemy } = this.ctx;
    if (run.started && !run.ended && player.alive) spawnEnemy(x, z, tier);
  }

  protected win(): void {
    const { run, score } = this.ctx;
    if (run.dying) return;
    score.score += FINAL_BONUS;
    run.finishRun(true);
  }

  protected cleared(bonus: number): void {
    const { score, player, feed, sound, dropSupplyCrate } = this.ctx;
    score.score += bonus;
    // The news of the tank's loss stays on the screen.
    if (!player.alive) return;
    feed.showBigText(`ВОЛНА ЗАЧИЩЕНА  +${bonus}`, 3);
    feed.message(`РЕМОНТ КОРПУСА +${WAVE_REPAIR}`);
    sound.tone(440, 660, 0.5, 0.2, 'triangle');
    dropSupplyCrate();
  }

  protected raid(): number {
    this.ctx.callBomber();
    return this.ctx.random.range(...RAID_PAUSE);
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
}
