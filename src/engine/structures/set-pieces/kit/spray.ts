import type { Point3 } from '../../../../math/vectors';
import type { ParticleOptions } from '../../../contracts/effects';
import type { ArcadeContext } from '../../../contracts/structure-context';

const DROPS: ParticleOptions = { gr: 12, dg: 0.3, grow: 1.2, add: false };
const FOAM: ParticleOptions = { gr: 0, dg: 2.5, grow: 2.6, add: false };
const DROPS_PER_SPLASH = 5;
/** Drops of one splash fly apart by this angle, so that no two fall together, rad. */
const GOLDEN_ANGLE = 2.4;

export interface Splash {
  /** m/s upwards. */
  strength: number;
  /** It covers the water so far round its middle, m. */
  spread: number;
  /** Tells one splash from the next. */
  turn: number;
}

/** Water thrown up where something heavy breaks its surface. */
export function spray({ effects }: ArcadeContext, { x, y, z }: Point3, { strength, spread, turn }: Splash): void {
  if (!effects) return;
  for (let drop = 0; drop < DROPS_PER_SPLASH; drop++) {
    const angle = GOLDEN_ANGLE * (DROPS_PER_SPLASH * turn + drop);
    const away = spread * (0.6 + 0.4 * Math.sin(7 * angle));
    const [across, along] = [Math.cos(angle), Math.sin(angle)];
    const [px, pz] = [x + away * across, z + away * along];
    const rise = strength * (0.9 + 0.4 * Math.sin(5 * angle));
    const size = 0.2 + 0.05 * strength;
    const life = 0.2 * strength;
    effects.spawnParticle(px, y, pz, across, rise, along, 0.88, 0.95, 0.97, 0.5, size, life, DROPS);
    if (drop % 2 === 0) effects.spawnParticle(px, y, pz, 0, 0.15, 0, 0.86, 0.94, 0.95, 0.3, 2 * size, 2.2, FOAM);
  }
}
