import { Vector3 } from 'three';
import { fromLevel } from '../../../../math/attitude';
import type { Point3 } from '../../../../math/vectors';
import type { ParticleOptions } from '../../../contracts/effects';
import type { ArcadeContext } from '../../../contracts/structure-context';
import { scaledUp } from './places';

const DROPS: ParticleOptions = { gr: 12, dg: 0.3, grow: 1.2, add: false };
const FOAM: ParticleOptions = { gr: 0, dg: 2.5, grow: 2.6, add: false };
const DROPS_PER_SPLASH = 5;
/** Drops of one splash fly apart by this angle, so that no two fall together, rad. */
const GOLDEN_ANGLE = 2.4;

const up = new Vector3();
const place = new Vector3();
const flight = new Vector3();

interface Splash {
  /** m/s upwards. */
  strength: number;
  /** It covers the water so far round its middle, m. */
  spread: number;
  /** Tells one splash from the next. */
  turn: number;
}

/** Water thrown up where something heavy breaks its surface. */
export function spray(ctx: ArcadeContext, point: Point3, { strength, spread, turn }: Splash): void {
  const { effects } = ctx;
  if (!effects) return;
  scaledUp(ctx, point, 1, up);
  for (let drop = 0; drop < DROPS_PER_SPLASH; drop++) {
    const angle = GOLDEN_ANGLE * (DROPS_PER_SPLASH * turn + drop);
    const away = spread * (0.6 + 0.4 * Math.sin(7 * angle));
    const [across, along] = [Math.cos(angle), Math.sin(angle)];
    const { x, y, z } = fromLevel(up, away * across, 0, away * along, place).add(point);
    const rise = strength * (0.9 + 0.4 * Math.sin(5 * angle));
    const size = 0.2 + 0.05 * strength;
    const life = 0.2 * strength;
    fromLevel(up, across, rise, along, flight);
    effects.spawnParticle(x, y, z, flight.x, flight.y, flight.z, 0.88, 0.95, 0.97, 0.5, size, life, DROPS);
    if (drop % 2 === 1) continue;
    flight.copy(up).multiplyScalar(0.15);
    effects.spawnParticle(x, y, z, flight.x, flight.y, flight.z, 0.86, 0.94, 0.95, 0.3, 2 * size, 2.2, FOAM);
  }
}
