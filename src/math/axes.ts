import { Vector3 } from 'three';

/** The world's +y, and any model's own up. Shared by everybody: copy it before changing it. */
export const UP: Readonly<Vector3> = new Vector3(0, 1, 0);
/** Where a model looks. */
export const FORWARD: Readonly<Vector3> = new Vector3(0, 0, 1);
/** A model's own +x, which its wheels and legs turn about. */
export const ACROSS: Readonly<Vector3> = new Vector3(1, 0, 0);
