import type { Vector3 } from 'three';
import type { Projectiles } from './projectiles';
import type { ShotRecord } from './shot-record';

/** How long the camera stays with an impact, s. */
export const IMPACT_VIEW = 0.85;

/** The camera that flew with a round stays to see how it ends. */
export function frameImpact({ ctx: { view } }: Projectiles, shot: ShotRecord, point: Vector3): void {
  if (view.followedShell !== shot) return;
  view.impactFollow = { position: point, direction: shot.v.clone(), R: shot.R, time: IMPACT_VIEW };
}
