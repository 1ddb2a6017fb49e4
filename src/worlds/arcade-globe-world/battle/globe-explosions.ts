import { Vector3 } from 'three';
import type { BlastAmmo } from '../../../engine/contracts/structure-context';
import {
  blastShake,
  type ChainImpacts,
  type CombatEffects,
  craterOf,
  type DebrisPool,
  Explosions,
  type FireAndDust,
} from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import { copyPoint } from '../../../math/vectors';
import type { GlobeHost } from '../world/collaborators';
import type { BlastOptions, GlobeExplode } from './combat-callbacks';
import type { FragmentRelease } from './fragment-release';
import type { TargetIndex } from './target-index';

interface GlobeExplosionParts {
  index: TargetIndex;
  debris: DebrisPool;
  release: FragmentRelease;
  chains: ChainImpacts;
  fx: CombatEffects;
  fireAndDust: FireAndDust;
  onError(error: unknown): void;
}

const USUAL = { radius: 12, damage: 45, power: 1 };

const up = new Vector3();

export function createGlobeExplosions(host: GlobeHost, parts: GlobeExplosionParts): Explosions {
  const { ctx, player, physics, surface } = host;
  const { index, fx, fireAndDust, onError } = parts;

  function show(centre: Vector3, R: number, ammo: BlastAmmo): void {
    const { id = 'blast', color = 0xffb963, crater = 1 } = ammo;
    fx.impact(centre, { id, color }, surface.upAt(centre, up));
    // Before the hole is dug, or the blast would count as one in the air.
    fireAndDust.blast(centre, R, ammo);
    if (crater !== 0 && surface.signedDistance(centre) < Math.max(5, 0.35 * R)) {
      surface.crater(centre, ...craterOf(R, crater));
    }
    ctx.boom(centre, R);
    const away = centre.distanceTo(player.pos);
    host.shake(Math.max(blastShake(R, away), clamp(0.025 * R, 0.05, 0.7) * clamp(1 - away / 100, 0, 1)));
  }

  return new Explosions({
    ...parts,
    battle: { physics, player },
    name: 'arcade-globe-blast',
    near: index.near,
    show,
    hurtPlayer: (amount, hit) => ctx.damage(amount, 'ВЗРЫВ', hit),
    onTargetError: onError,
  });
}

/** Takes every form in which the globe's things ask for an explosion, and lets the replay hear of it first. */
export function globeExplode({ markBlast }: Pick<GlobeHost, 'markBlast'>, explosions: Explosions): GlobeExplode {
  return (position, radius, damage, power, ammo) => {
    const blast: BlastOptions = typeof radius === 'object' ? radius : { radius, damage, power, ammo };
    const centre = copyPoint(position, new Vector3());
    markBlast(centre);
    const R = blast.radius ?? USUAL.radius;
    return explosions.explode(centre, R, blast.damage ?? USUAL.damage, blast.power ?? USUAL.power, blast.ammo);
  };
}
