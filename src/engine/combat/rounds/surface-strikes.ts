import { toTriple } from '../../../math/vectors';
import { isEnemyTank } from '../damage/tank-combat';
import { frameImpact } from './impact-view';
import type { Projectiles } from './projectiles';
import { blastOf } from './round-burst';
import { lightRoundFire } from './round-fire';
import type { StrikeRules, StrikeWorld } from './strike-world';

/** Under the open sky, on the flat map and on the globe. */
export const SURFACE_STRIKES: StrikeRules = {
  isPierced: ({ impact }, { part }) => part?.shape !== undefined && impact !== undefined,
  explodesWhenSpent: false,
  ridesOnTargets: true,
  // A tank is reported by its armour.
  isReported: (target) => !isEnemyTank(target),
  clearance: { pierced: 0.03, ricochet: 0.18, opening: 0.8 },
};

/** What the flat map shows, sounds and counts of a round's contacts. Its sparks draw from the map's stream. */
export function surfaceStrikes(rounds: Projectiles): StrikeWorld {
  const { battle, hitReport, chains, shotEffects, playerDamage } = rounds.ctx;
  return {
    rules: SURFACE_STRIKES,
    battle,
    damagePlayer: (amount, reason, hit) => battle.player.damage(amount, reason, hit),
    hitReport,
    chains,
    openCluster: (shot, point) => rounds.openCluster(shot, point, 'contact'),
    onEmbed(shot, point) {
      rounds.logShotEvent({ type: 'embedded', ammo: shot.ammo?.id, position: toTriple(point) });
      battle.effects.sparkBurst(point, false);
    },
    onTankHit(shot, tank, result, point, trigger) {
      if (shot.owner === 'p') {
        battle.score.stats.hits++;
        hitReport.tank(result);
      }
      if (trigger !== 'contact' || !result || result.duplicate) return;
      if (result.status === 'ricochet') battle.effects.sparkBurst(point, true);
      else if (tank === battle.player) playerDamage.playerTrackImpact(point, 0.8 * shot.dmg);
    },
    onPierce({ ammo, v, dmg, penetrations: count }, { point, part }, through) {
      battle.effects.sparkBurst(point, false);
      if (ammo) shotEffects.impact(point, ammo, v);
      if (through) battle.replay.mark(point);
      const what = through ? { target: through.kind, part: part?.id, damage: dmg } : { target: 'tank' };
      rounds.logShotEvent({ type: 'pierce', ammo: ammo?.id, count, ...what, position: toTriple(point) });
    },
    onRicochet({ owner }, point, off) {
      if (off !== 'rock') return;
      battle.effects.sparkBurst(point, true);
      battle.feed.message('РИКОШЕТ');
      if (owner === 'p') hitReport.show('ricochet', 'РИКОШЕТ', 'СНАРЯД УШЁЛ В СТОРОНУ');
    },
    onSpent(shot, point) {
      frameImpact(rounds, shot, point);
      rounds.remove(shot);
    },
    onBurst(shot, { trigger, point, entity, tank }) {
      const { ammo, owner } = shot;
      if (trigger === 'fuse') rounds.logShotEvent({ type: 'fuse', ammo: ammo?.id, position: toTriple(point) });
      else if (owner === 'p' && entity?.air) battle.score.stats.hits++;
      if (trigger === 'steel') rounds.logPearBurst(point, shot);
      if (trigger === 'contact' && (entity || tank)) {
        if (entity?.rock) battle.sound.hit(point.distanceTo(battle.player.pos));
        battle.effects.sparkBurst(point, entity?.rock === true);
      }
      if (ammo) shotEffects.impact(point, ammo, trigger === 'fuse' ? shot.initial : shot.v);
      frameImpact(rounds, shot, point);
      rounds.remove(shot);
    },
    explode(shot, burst) {
      blastOf(shot, burst, battle.explode);
      lightRoundFire(battle, shot, burst.point);
    },
  };
}
