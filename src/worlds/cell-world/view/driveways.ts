import { segmentWithinRadius } from '../../../math/segments';
import type { PointXZ } from '../../../math/vectors';
import type { ArtSampling } from '../../cell-creatures/flora/placement';
import type { CellLayout } from '../layout';

/** Where the ways to the three pores part. */
const HUB = { x: 0, z: 45 };
/** Where the macrophage and the guard wait, with their clearings. */
const LAIRS = [
  [{ x: -42, z: 5 }, 18],
  [{ x: 34, z: -15 }, 14],
] as const;

/** Keeps the flora off the places where the tank drives, and out of its line of fire. */
export function drivewayTest({ own, fold, pores, firing, enemy }: CellLayout): ArtSampling['isDriveway'] {
  const level = ({ x, z }: PointXZ) => ({ x, y: 0, z });
  const corridor = (from: PointXZ, to: PointXZ, reach: number) => ({ from: level(from), to: level(to), reach });
  const disc = (centre: PointXZ, reach: number) => corridor(centre, centre, reach);
  const clearings = [
    disc(own, own.radius + 3),
    disc(fold, fold.radius + 3),
    ...pores.flatMap((pore) => [disc(pore, 13), corridor(HUB, pore, 8)]),
    ...LAIRS.map(([centre, reach]) => disc(centre, reach)),
    corridor(fold, HUB, 8),
    corridor(fold, firing, 11),
    corridor(firing, enemy, 5),
  ];
  return (u, v, { radius }) =>
    clearings.some(({ from, to, reach }) => segmentWithinRadius(from, to, { x: u, y: 0, z: v }, reach + radius));
}
