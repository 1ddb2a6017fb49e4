import { Vector3 } from 'three';
import { fibonacciDirection, GOLDEN_ANGLE } from '../../../../math/golden-spiral';
import type { Point3 } from '../../../../math/vectors';
import { type CellBodyRig, createCellBody, createMembraneArt, type MembraneArt } from '../../../cell-creatures';
import type { BarePlanet } from '../../surface/bare-planet';
import type { OrganellePlan } from '../../surface/organelles/cell-planet-organelles';

/** Nothing stands nearer to the meridian's plane, the route, or an organelle's sides and ends, m. */
const CLEAR = { meridian: 14, route: 12, side: 12, end: 14 };
const DRY = 0.03;
const FLORA = { compact: { count: 86, scale: 0.55 }, detailed: { count: 560, scale: 1 } };
/** Each size is a height above the base radius and a body's radius, m. */
const NEIGHBOURS = [
  { direction: [0.12, 1, 0.23], color: 0x71cbe4, compact: [48, 12], detailed: [92, 38] },
  { direction: [-0.2, 1, 0.34], color: 0xbca0e4, compact: [66, 17], detailed: [152, 68] },
  { direction: [0.38, 1, -0.18], color: 0xe99dac, compact: [90, 21], detailed: [185, 86] },
] as const;
/** Opacities: against a bright sky the usual envelope can hardly be seen, nor the holes that are shot into it. */
const DAYLIGHT_SKIN = { centre: 0.24, rim: 1.1 };

const offset = new Vector3();

export function decorExcluded({ locations, organellePlan }: BarePlanet, point: Readonly<Point3>): boolean {
  if (Math.abs(point.x) < CLEAR.meridian) return true;
  if (locations.expanded && locations.routeSample(point).distance < CLEAR.route) return true;
  const { liquid, wet } = locations.surface(point);
  return liquid || wet > DRY || organellePlan.some((plan) => isOnFootprint(plan, point));
}

function isOnFootprint(
  { normal, center, right, forward, width, length }: OrganellePlan,
  point: Readonly<Point3>,
): boolean {
  if (offset.copy(point).normalize().dot(normal) < 0.9) return false;
  offset.subVectors(point, center);
  return Math.abs(offset.dot(right)) < width / 2 + CLEAR.side && Math.abs(offset.dot(forward)) < length / 2 + CLEAR.end;
}

/** Stalks and buds, spread evenly over the whole sphere. */
export function plantGlobalArt(planet: BarePlanet): MembraneArt {
  const { scene, terrain } = planet;
  const { count, scale } = terrain.compact ? FLORA.compact : FLORA.detailed;
  const entries = Array.from({ length: count }, (_, index) => {
    const position = terrain.surfacePoint(fibonacciDirection(index, count));
    return {
      position,
      normal: terrain.normalAt(position),
      variant: index % 5,
      scale: scale * (2 + 0.32 * (index % 7)),
      yaw: GOLDEN_ANGLE * index,
      seed: 193 * index,
    };
  }).filter(({ position }) => !decorExcluded(planet, position));
  return createMembraneArt({ scene, entries, count: entries.length, particles: false });
}

/** The three cells that float over the arrival point. */
export function floatNeighbours({ scene, terrain: { radius, compact } }: BarePlanet): CellBodyRig[] {
  return NEIGHBOURS.map(({ direction, color, ...sizes }, index) => {
    const [height, bodyRadius] = compact ? sizes.compact : sizes.detailed;
    const position = new Vector3(...direction).setLength(radius + height);
    const cell = createCellBody(scene, {
      name: 'Плывущая клетка',
      position,
      radius: bodyRadius,
      color,
      phase: 1.7 * index,
      living: true,
    });
    if (compact) {
      const { centre, rim } = cell.envelopeMaterial.uniforms;
      centre.value = DAYLIGHT_SKIN.centre;
      rim.value = DAYLIGHT_SKIN.rim;
    }
    return cell;
  });
}
