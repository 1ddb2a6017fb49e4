import { Vector3 } from 'three';

/** The world's +y, and any model's own up. Shared by everybody: copy it before changing it. */
export const UP: Readonly<Vector3> = new Vector3(0, 1, 0);
/** Where a model looks. */
export const FORWARD: Readonly<Vector3> = new Vector3(0, 0, 1);
