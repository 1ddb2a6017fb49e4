import { Vector3 } from 'three';
import { levelled } from '../../../../math/attitude';
import { clamp } from '../../../../math/scalars';
import type { ChaseArm, PlanetPhysics } from '../../../planet-trajectory';
import type { CellPlanetProps } from '../../surface/colliders/cell-planet-props';
import type { Devourer } from './devourer';

interface CavityWorld {
  readonly physics: Pick<PlanetPhysics, 'groundContact' | 'groundDistance' | 'normalTerrain'>;
  readonly props: Pick<CellPlanetProps, 'contact'>;
}

/** Short and wide, to fit between the walls. */
export const CAVITY_ARMS: Readonly<Record<'near' | 'high', ChaseArm>> = {
  near: { up: 7, back: 12, ahead: 13, lookUp: 1, fov: 68 },
  high: { up: 15, back: 17, ahead: 13, lookUp: 1, fov: 68 },
};

/** m over the centre, from the walls, and over the ground. */
const ROOM = { lowest: 2, highest: 19, fromWalls: 3, overGround: 1.2 };
const CAMERA_RADIUS = 0.7;
/** Shares of the shell's size and of the camera's arm. */
const WITHIN_SHELL = 0.92;
const BACK_OFF = 0.03;

const normal = new Vector3();

/** Moves a camera's place so that it stays inside the devourer, and sees the anchor. */
export function constrainDevourerCamera(
  { physics, props }: CavityWorld,
  { centre, radius, softBody: { shell } }: Devourer,
  anchor: Vector3,
  place: Vector3,
): Vector3 {
  const height = clamp(place.sub(centre.position).dot(centre.normal), ROOM.lowest, ROOM.highest);
  levelled(place, centre.normal).clampLength(0, radius - ROOM.fromWalls);
  place.addScaledVector(centre.normal, height).add(centre.position);
  // The shell is a unit sphere in its own coordinates.
  shell.localToWorld(shell.worldToLocal(place).clampLength(0, WITHIN_SHELL));

  const hill = physics.groundContact(anchor, place, CAMERA_RADIUS)?.fraction ?? 1;
  const free = Math.min(hill, props.contact(anchor, place)?.fraction ?? 1);
  if (free < 1) place.lerp(anchor, 1 - Math.max(0, free - BACK_OFF));
  const lack = ROOM.overGround - physics.groundDistance(place);
  return lack > 0 ? place.addScaledVector(physics.normalTerrain(place, normal), lack) : place;
}
