import { Vector3 } from 'three';
import { type RoundSpec, roundSpec } from '../../../catalogues/round-spec';
import type { PlayerCombatContext } from '../../../engine/contracts/world-context';
import type { Point3 } from '../../../math/vectors';
import type { Round, RoundRules, Rounds } from '../../heightfield-kit';
import type { HeightGrid } from '../../underworld-terrain';
import { spitFlame } from '../creatures/spit-flame';

/** The gun waits while more rounds fly. */
export const MOST_IN_FLIGHT = 60;

/** Rounds this far beyond the world's edge are lost, m. */
const OUTSIDE = 20;
const SPIT: RoundSpec = { ...roundSpec('incendiary'), damage: 11, radius: 4 };
/** m/s towards the target, and upwards besides. */
const SPIT_SPEED = 37;
const SPIT_LIFT = 4;

const velocity = new Vector3();

function hasPiercedCrystal({ hitEntities }: Round): boolean {
  for (const { kind } of hitEntities) if (kind === 'cave-ceiling-crystal') return true;
  return false;
}

export function caveRoundRules({ half, halfZ }: HeightGrid, ctx: Pick<PlayerCombatContext, 'damage'>): RoundRules {
  return {
    idPrefix: 'cave-shot-',
    most: 72,
    lifetime: 14,
    isOutside: ({ x, z }) => Math.abs(x) > half + OUTSIDE || Math.abs(z) > halfZ + OUTSIDE,
    countsEveryContact: false,
    // Parts, creatures, fungi and crystals: everything but the rock.
    isPierced: (target, { part }) => part !== undefined || target.hit !== undefined,
    pierceClearance: 0.05,
    explodesWhenSpent: true,
    fuseHitsDirectly: false,
    // The roof behind a crystal would wipe out the word of the crystal with "no damage".
    isReported: (target, round) =>
      target.surfaceKind !== 'ceiling' || round.ammo.crater > 0 || !hasPiercedCrystal(round),
    nameOf: ({ kind }) => kind,
    strikeTank: ({ id, v, ammo }, { point, normal }) =>
      ctx.damage(ammo.damage, 'ОГНЕННЫЙ ПЛЕВОК', {
        source: 'direct',
        hitId: id,
        point,
        normal,
        direction: v.clone().normalize(),
        velocity: v,
        ammo,
      }),
  };
}

/** A bat spits fire at a point. */
export function enemyShot(rounds: Pick<Rounds, 'shot' | 'shots'>, from: Point3, target: Point3): void {
  velocity.copy(target).sub(from).setLength(SPIT_SPEED);
  velocity.y += SPIT_LIFT;
  // It flies and hurts like an incendiary shell, but must not look like one.
  if (rounds.shot(from, velocity, SPIT, 'enemy')) rounds.shots.at(-1)!.m.clear().add(spitFlame());
}
