/** A place, a direction or a velocity in world axes: metres or metres per second, +y up. */
export interface Point3 {
  x: number;
  y: number;
  z: number;
}

/** A place on the map, seen from above. */
export interface PointXZ {
  x: number;
  z: number;
}

/** Three numbers in the order x, y, z, as plain data keeps them. */
export type Triple = [number, number, number];

/** A rotation as plain numbers. */
export interface Rotation {
  x: number;
  y: number;
  z: number;
  w: number;
}
