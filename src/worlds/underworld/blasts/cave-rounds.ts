import { Vector3 } from 'three';
import { type RoundSpec, roundSpec } from '../../../catalogues/round-spec';
import type { Point3 } from '../../../math/vectors';
import type { RoundRules, Rounds } from '../../heightfield-kit';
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

const isCrystal = (target: object): boolean => 'kind' in target && target.kind === 'cave-ceiling-crystal';

export function caveRoundRules({ half, halfZ }: HeightGrid): RoundRules {
  return {
    idPrefix: 'cave-shot-',
    most: 72,
    lifetime: 14,
    isOutside: ({ x, z }) => Math.abs(x) > half + OUTSIDE || Math.abs(z) > halfZ + OUTSIDE,
    countsEveryContact: false,
    // Parts, creatures, fungi and crystals: everything but the rock.
    isPierced: (target, { part }) => part !== undefined || target.hit !== undefined,
    explodesWhenSpent: true,
    ridesOnTargets: false,
    fuseHitsDirectly: false,
    clearance: { pierced: 0.05, ricochet: 0.04, opening: 0 },
    // The roof behind a crystal would wipe out the word of the crystal with "no damage".
    isReported: (target, { ammo, hitEntities }) =>
      target.surfaceKind !== 'ceiling' || ammo.crater > 0 || ![...(hitEntities ?? [])].some(isCrystal),
    nameOf: ({ kind }) => kind,
  };
}

/** A bat spits fire at a point. */
export function enemyShot(rounds: Pick<Rounds, 'shot'>, from: Point3, target: Point3): void {
  velocity.copy(target).sub(from).setLength(SPIT_SPEED);
  velocity.y += SPIT_LIFT;
  const spit = rounds.shot(from, velocity, SPIT, { owner: 'e' });
  if (!spit) return;
  // It flies and hurts like an incendiary shell, but must not look like one.
  spit.m.clear().add(spitFlame());
  spit.reason = 'ОГНЕННЫЙ ПЛЕВОК';
}
