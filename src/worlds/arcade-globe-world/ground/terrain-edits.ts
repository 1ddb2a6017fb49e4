import type { Vector3 } from 'three';
import type { VolcanoPlan } from '../../../engine/contracts/worlds/apocalypse';
import { clamp } from '../../../math/scalars';

/** What every change of the ground tells its followers. */
interface EditReach {
  /** The surface's revision that it brought. */
  readonly id: number;
  /** Unit direction of its middle. */
  readonly normal: Vector3;
  /** Along the ground, m. */
  readonly radius: number;
}

export interface Crater extends EditReach {
  readonly kind?: undefined;
  /** m */
  readonly depth: number;
  /** Cosine of the angle from the middle to the rim. */
  readonly cosEdge: number;
}

export interface VolcanoNotice extends EditReach {
  readonly kind: 'volcano';
}

export type TerrainEdit = Crater | VolcanoNotice;

/** A place on the sphere with its tangent axes. */
export type SiteAxes = Readonly<Record<'normal' | 'right' | 'forward', Vector3>>;

export interface PlacedVolcano {
  /** The mask tells where its lava lies. */
  readonly plan: Pick<VolcanoPlan, 'radius' | 'height'> & Partial<Pick<VolcanoPlan, 'mask'>>;
  readonly site: SiteAxes;
  /** Of the ground at the site before it rose, m. */
  readonly elevation: number;
  readonly cosEdge: number;
}

/** How much a crater lowers the ground in a unit direction, m. */
export function depthDug(edit: Crater, globeRadius: number, direction: Vector3): number {
  const cosine = edit.normal.dot(direction);
  if (cosine <= edit.cosEdge) return 0;
  // The square of so small an angle, by its series: hundreds of craters may reach a place, and an arc cosine is dear.
  const short = 1 - Math.min(1, cosine);
  const angleSquared = 2 * short * (1 + short / 6 + (2 * short * short) / 45);
  return edit.depth * Math.max(0, 1 - angleSquared * (globeRadius / edit.radius) ** 2) ** 2;
}

/** A plan is drawn over the plane that touches the ground at its site; its height is put back on the radial line. */
export function volcanoHeight(
  { plan, site, elevation, cosEdge }: PlacedVolcano,
  globeRadius: number,
  height: number,
  direction: Vector3,
): number {
  const cosine = site.normal.dot(direction);
  if (cosine < cosEdge) return height;
  const metres = globeRadius * arcOverSine(cosine);
  const current = (globeRadius + height) * cosine - globeRadius - elevation;
  const planned = plan.height(site.right.dot(direction) * metres, site.forward.dot(direction) * metres, current);
  return (globeRadius + elevation + planned) / cosine - globeRadius;
}

/** How much of the ground in a unit direction a volcano has buried, 0 to 1. */
export function lavaShare({ plan, site, cosEdge }: PlacedVolcano, globeRadius: number, direction: Vector3): number {
  const cosine = direction.dot(site.normal);
  if (cosine < cosEdge || !plan.mask) return 0;
  const metres = globeRadius * arcOverSine(cosine);
  return plan.mask(direction.dot(site.right) * metres, direction.dot(site.forward) * metres);
}

function arcOverSine(cosine: number): number {
  const angle = Math.acos(clamp(cosine, -1, 1));
  return angle > 1e-8 ? angle / Math.sin(angle) : 1;
}
