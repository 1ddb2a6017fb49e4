import { EnemyTierTable } from '../../catalogues/enemy-tiers';
import { clamp } from '../../math/scalars';
import { type Triple, toTriple } from '../../math/vectors';
import { combatSnapshot, repairModules } from '../combat/damage/tank-combat';
import { Bomber } from '../combat/enemies/bomber';
import { EnemyTank } from '../combat/enemies/enemy-tank';
import { SupplyCrate, type SupplyType } from '../combat/enemies/supply-crate';
import type { FlatGame } from '../runtime/start/flat-game';

/** Replaces what a bomber would come with. */
interface BomberOptions {
  position?: Triple;
  /** Of any length. */
  direction?: Triple;
  /** m/s */
  speed?: number;
  hp?: number;
  bombs?: number;
}

const TRACK = { left: -2, right: 2 } as const; // m
const ENEMY_DISTANCE = 60; // m
const CRATE_DISTANCE = 7; // m

/** Tanks, planes and supplies of the flat map. */
export function combatMembers(game: FlatGame) {
  const { player, registry, combat, battle, kit } = game;
  const enemies = () => registry.enemyTanks.filter((tank) => tank instanceof EnemyTank).filter(({ alive }) => alive);
  return {
    combat: () => ({
      player: combatSnapshot(player),
      enemies: enemies().map((tank) => ({ position: toTriple(tank.pos), hp: tank.hp, ...combatSnapshot(tank) })),
    }),

    combatRepair: () => repairModules(player),

    damagePlayer: (amount = 1000) => player.damage(amount, 'ПРОВЕРКА АВАРИИ'),

    damageTrack: (side: string, damage = 80) =>
      combat.trackDamage.impact({ x: side === 'left' ? TRACK.left : TRACK.right, y: -1, z: 0 }, damage),

    killAll() {
      for (const tank of enemies()) tank.destroy();
    },

    spawnEnemy(tier = 1, x = player.pos.x + ENEMY_DISTANCE, z = player.pos.z, skin?: string) {
      return game.spawnEnemy(x, z, clamp(Math.trunc(tier), 0, EnemyTierTable.length - 1) as 0 | 1 | 2, skin);
    },

    enemyState: () =>
      enemies().map(({ guard, skin, arc, hp, hpMax, maxSp, keep, soil, pos }) => ({
        guard: guard?.id,
        skin,
        name: arc.n,
        hp,
        hpMax,
        speed: maxSp,
        accuracy: arc.sprd,
        reload: [...arc.rl],
        keep,
        tactic: arc.pattern.tactic,
        soil: { ...soil },
        position: toTriple(pos),
      })),

    spawnBomber({ position, direction, speed = NaN, hp = NaN, bombs = NaN }: BomberOptions = {}) {
      const bomber = game.callBomber();
      if (position) bomber.pos.fromArray(position);
      if (direction) bomber.dir.fromArray(direction).normalize();
      if (Number.isFinite(speed)) bomber.speed = speed;
      if (Number.isFinite(hp)) bomber.hp = hp;
      if (Number.isFinite(bombs)) bomber.bombs = Math.max(0, bombs);
      bomber.pose();
      return bomber;
    },

    aircraftState: () =>
      registry.entities.filter((entity) => entity instanceof Bomber).map((bomber) => bomber.snapshot()),

    dropSupply: (kind: SupplyType = 'REPAIR') =>
      new SupplyCrate({ battle, ...kit }, player.pos.x + CRATE_DISTANCE, player.pos.z, kind),
  };
}
