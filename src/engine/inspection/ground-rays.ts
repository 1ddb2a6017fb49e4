import { Vec3 } from 'cannon-es';
import { type Intersection, Raycaster, Vector3 } from 'three';
import type { FlatGame } from '../runtime/start/flat-game';

/** Rays fall from here, m. */
const TOP = 260;
const PHYSICAL_BOTTOM = -100;
const DRAWN_REACH = 360;

const down = new Vector3(0, -1, 0);

/** Where a body dropped on the flat map's ground would come to lie. */
export function physicalHeight({ physics }: FlatGame, x: number, z: number): number | null {
  let height: number | null = null;
  physics.world.raycastAll(new Vec3(x, TOP, z), new Vec3(x, PHYSICAL_BOTTOM, z), {}, ({ body, hitPointWorld }) => {
    if (body === physics.ground) height = hitPointWorld.y;
  });
  return height;
}

/** The first drawn ground under the sky. */
export function drawnGround({ tiles }: FlatGame, x: number, z: number): Intersection | undefined {
  const ray = new Raycaster(new Vector3(x, TOP, z), down, 0, DRAWN_REACH);
  return ray.intersectObjects(
    tiles.tiles.map(({ mesh }) => mesh),
    false,
  )[0];
}
