import type { Vector3 } from 'three';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import { smallestGap } from '../../models/kit/mesh-vertices';
import type { TankRig } from '../../models/tanks/tank-rig';

/** For inspection: how far the lowest point of each track, belt or link, is above the ground, m. */
export function beltClearances({ g, trackBelts }: TankRig, ground: HeightAt): number[] {
  g.updateMatrixWorld(true);
  const gapAt = ({ x, y, z }: Vector3): number => y - ground(x, z);
  return trackBelts.map(({ belt, links }) => smallestGap([belt, ...links], gapAt).minGap);
}
