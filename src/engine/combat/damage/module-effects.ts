import { Vector3 } from 'three';
import type { BattleContext } from '../../contracts/battle-context';
import type { CombatTank, TankHitResult } from '../../contracts/tank-hit';
import type { FurtherWorld } from '../../contracts/worlds/further-world';
import { damageSmokePoints, rigOf } from './tank-combat';

interface ModuleEffectsContext {
  battle: Pick<BattleContext, 'player' | 'effects' | 'explode'>;
  /** The further world that the player is in. */
  currentWorld(): FurtherWorld | undefined;
}

const point = new Vector3();

/** What a hit and its damage look like on a tank. */
export class ModuleEffects {
  constructor(private readonly ctx: ModuleEffectsContext) {}

  /** Smoke and flames of the modules that a hit has reached, and the blast of ammunition that went off. */
  moduleDamageEffects(tank: CombatTank & { hp: number }, result: TankHitResult): void {
    const { battle, currentWorld } = this.ctx;
    if (result.duplicate) return;
    const world = tank === battle.player ? currentWorld() : undefined;
    if (world) {
      world.combatHitFeedback(result);
      return;
    }
    const group = rigOf(tank)?.g;
    if (!group) return;
    group.updateWorldMatrix(true, false);
    for (const { name, after } of result.modules) {
      point.set(name === 'ammo' ? 1.7 : 0, name === 'turret' ? 3.6 : 2.4, name === 'engine' ? -2.4 : 0);
      group.localToWorld(point);
      battle.effects.smokePuff(point, 1);
      if (after < 35) battle.effects.firePuff(point, 1);
    }
    if (!result.secondaryExplosion || tank.hp <= 0) return;
    const { radius, damage } = result.secondaryExplosion;
    group.localToWorld(point.set(1.4, 2.4, 0));
    battle.effects.firePuff(point, 2);
    battle.explode(point, radius, damage, 0.4, { combatDirect: tank, combatSecondary: true });
  }

  /** On every step, for every living tank. */
  emitModuleSmoke(tank: CombatTank, dt: number): void {
    const { effects } = this.ctx.battle;
    for (const smoke of damageSmokePoints(tank, dt)) {
      effects.smokePuff(smoke.point, smoke.size);
      if (smoke.fire) effects.firePuff(smoke.point, smoke.size);
    }
  }
}
