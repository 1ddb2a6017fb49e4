import type { RoundSpec } from '../../../catalogues/round-spec';
import type { ShotRecord } from '../../../engine/library';
import { type Triple, toTriple } from '../../../math/vectors';
import type { RoundRecord } from '../../planet-trajectory';

/** One round over the globe. */
export interface GlobeShot extends ShotRecord {
  readonly ammo: RoundSpec;
  /** Physics time, s. */
  readonly created: number;
  /** Shares `p` and `v` with the shot. The physics flies it, unless the shot has a body. */
  readonly round: Pick<RoundRecord, 'id' | 'p' | 'v' | 'alive' | 'status' | 'age'>;
  readonly ignoreEntity?: object | null;
  /** Where a cluster round has struck: it opens once the physics has flown all rounds. */
  openAt?: GlobeShot['p'];
}

export type ShotEnd =
  'impact' | 'expired' | 'fuse' | 'cluster-open' | 'physical-impact' | 'physical-expired' | 'disposed';

export interface RoundEvent {
  type: 'fire' | 'tank-hit' | 'pierce' | 'embedded' | 'ricochet' | 'impact' | 'fire-patch' | 'cluster-open' | 'fuse';
  ammo: string;
  /** Physics time, s. */
  time?: number;
  position?: Triple;
  [detail: string]: unknown;
}

export function describeShot(shot: GlobeShot) {
  const { id, ammo, owner, p, v, initial, t, dmg, R, body, embedded, clusterGroup, central } = shot;
  return {
    id,
    ammo: ammo.id,
    owner,
    position: toTriple(p),
    velocity: toTriple(v),
    initial: toTriple(initial),
    age: t,
    damage: dmg,
    radius: R,
    physical: body !== undefined,
    bodyId: body?.id,
    mass: body?.mass,
    embedded: embedded !== undefined,
    clusterGroup,
    central,
    penetrations: shot.penetrations ?? 0,
    ricochets: shot.ric ?? 0,
  };
}
