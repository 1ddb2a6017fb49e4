/*
 * Builds the callbacks through which a resolved strike acts on the world. Damage and reports go to
 * the context, pierced armour to the effects, and the blast to the world's own explosion. Removal
 * and cluster opening go back to the list of rounds.
 */
import type { ShotEffects } from '../../engine/contracts/effects';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import type { FirePatches, StrikeWorld } from '../../engine/library';
import type { Explode, Round, RoundRules } from './round';

export interface StrikeParts {
  ctx: Pick<HeightfieldWorldContext, 'player' | 'damage' | 'hitReport'>;
  effects: ShotEffects;
  fires: Pick<FirePatches, 'light'>;
  explode: Explode;
}

type StruckRounds = Pick<StrikeWorld<Round>, 'openCluster' | 'onContact'> & { remove(round: Round): void };

/** What a further world on a height field shows and burns where a round strikes. */
export function fieldStrikes(parts: StrikeParts, rules: RoundRules, rounds: StruckRounds): StrikeWorld<Round> {
  const { ctx, effects, fires, explode } = parts;
  return {
    rules,
    battle: ctx,
    damagePlayer: (amount, reason, hit) => ctx.damage(amount, reason, hit),
    hitReport: ctx.hitReport,
    // Looked up on `rounds` at each call, whereas `onContact` is read once here and must exist by
    // now.
    openCluster: (round, point) => rounds.openCluster(round, point),
    onContact: rounds.onContact,
    onPierce: ({ ammo, v }, { point }) => effects.impact(point, ammo, v),
    onSpent: (round) => rounds.remove(round),
    onBurst: (round) => rounds.remove(round),
    explode({ ammo, R, dmg, owner }, { trigger, point, contact, entity, tank }) {
      const isDirect = trigger === 'contact' || rules.fuseHitsDirectly;
      // A copy, because `ammo` is a catalogue entry that other rounds share.
      const blast = tank ? { ...ammo, ignorePlayerDamage: true } : ammo;
      explode(point, R, dmg, isDirect ? entity : undefined, blast, isDirect ? contact : undefined);
      // Enemy rounds light no fire, even with ammunition that burns.
      if (ammo.burn && owner === 'p') fires.light(point, ammo.burn);
    },
  };
}
