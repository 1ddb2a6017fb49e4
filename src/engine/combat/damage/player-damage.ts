import type { Body } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { BattleContext } from '../../contracts/battle-context';
import type { PlayerRecord } from '../../contracts/player-record';
import type { TankHitInput, TankHitResult } from '../../contracts/tank-hit';
import type { FurtherWorld } from '../../contracts/worlds/further-world';
import type { CollideEvent } from '../blasts/contact-sides';
import type { HitReport } from './hit-report';
import type { ModuleEffects } from './module-effects';
import { resolveTankHit } from './tank-hit-model';
import type { TrackDamage } from './track-damage';

interface PlayerDamageContext {
  battle: Pick<
    BattleContext,
    'player' | 'physics' | 'effects' | 'sound' | 'score' | 'feed' | 'replay' | 'run' | 'godMode'
  >;
  hitReport: HitReport;
  trackDamage: TrackDamage;
  moduleEffects: ModuleEffects;
  /** The further world that the player is in. */
  currentWorld(): FurtherWorld | undefined;
  /** No hull is left: the reason becomes the run's. */
  destroyPlayerTank(reason: string): void;
}

const SHIELD = 0.35;
/** Less shakes the crew too little to stop a repair or to redden the screen. */
const FELT_DAMAGE = 4;
const SAFE_FALL = 9; // m/s

const local = new Vector3();
const turn = new Quaternion();

/** All harm to the player's tank, in every world. */
export class PlayerDamage {
  /** What the tank has run into in this physics step, and how hard, m/s. */
  private readonly crashes = new Map<Body, number>();

  constructor(private readonly ctx: PlayerDamageContext) {}

  /** Nothing happens to a dead tank, in god mode and while a replay plays. */
  readonly damage: PlayerRecord['damage'] = (
    amount: number,
    reason: string,
    hit: TankHitInput = {},
  ): TankHitResult | undefined => {
    const { battle, hitReport, trackDamage, moduleEffects } = this.ctx;
    const { player, effects, sound, score } = battle;
    if (!player.alive || battle.godMode() || battle.replay.active) return undefined;
    const result = resolveTankHit(player, { ...hit, damage: amount });
    if (result.duplicate) return result;

    if (player.shieldT > 0) result.damage *= SHIELD;
    const { damage } = result;
    player.hp -= damage;
    result.destroyed = player.hp <= 0;
    Object.assign(player.combat.lastHit ?? {}, { damage, destroyed: result.destroyed });
    if (damage > 0) effects.addShake(clamp(0.035 * damage, 0.05, 1.2));
    if (damage > FELT_DAMAGE) {
      trackDamage.interrupt();
      sound.hit(0);
      score.damageFlash = Math.min(1, score.damageFlash + damage / 60);
    }
    moduleEffects.moduleDamageEffects(player, result);
    if (result.source === 'direct') hitReport.tank(result, { incoming: true });
    if (result.destroyed && player.alive) {
      player.hp = 0;
      player.alive = false;
      this.ctx.destroyPlayerTank(reason);
    }
    return result;
  };

  /** A heavy hit at a world point may throw a track off. */
  playerTrackImpact(point: Point3, damage: number): void {
    const { battle, trackDamage, currentWorld } = this.ctx;
    const tank = (currentWorld()?.physics ?? battle.physics).tank;
    if (battle.godMode() || !tank) return;
    local.subVectors(point, tank.position).applyQuaternion(turn.copy(tank.quaternion).invert());
    if (!trackDamage.impact(local, damage)) return;
    // Seen from behind, the side at −x is the right one.
    battle.feed.message(local.x < 0 ? 'ПРАВАЯ ГУСЕНИЦА СЛЕТЕЛА' : 'ЛЕВАЯ ГУСЕНИЦА СЛЕТЕЛА');
  }

  /** Makes hard landings and collisions of the tank's own body count. */
  watchCrashes(tank: Body): void {
    tank.addEventListener('collide', this.noteCrash);
  }

  /** Right after the flat physics step: a deadly crash breaks bodies, which the step itself would not survive. */
  applyCrashes(): void {
    for (const speed of this.crashes.values()) this.damage((speed - SAFE_FALL) * 1.1, 'УДАР');
    this.crashes.clear();
  }

  /** cannon-es tells of every point in which two bodies begin to touch: the hardest one is the crash. */
  private readonly noteCrash = ({ body, contact }: CollideEvent): void => {
    const { run } = this.ctx.battle;
    if (!contact?.enabled || !run.started || run.paused) return;
    const speed = Math.abs(contact.getImpactVelocityAlongNormal());
    if (speed > Math.max(SAFE_FALL, this.crashes.get(body) ?? 0)) this.crashes.set(body, speed);
  };
}
