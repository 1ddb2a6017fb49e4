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

/** A rotation in the order x, y, z, w, as plain data keeps it. */
export type Quadruple = [number, number, number, number];

/** A rotation as plain numbers. */
export interface Rotation {
  x: number;
  y: number;
  z: number;
  w: number;
}

/** Takes over a place or direction from either of its two notations. */
export function copyPoint<T extends Point3>(source: Point3 | Triple, out: T): T {
  if (Array.isArray(source)) {
    out.x = source[0];
    out.y = source[1];
    out.z = source[2];
  } else {
    out.x = source.x;
    out.y = source.y;
    out.z = source.z;
  }
  return out;
}

/** Takes over a rotation from either of its two notations. */
export function copyRotation<T extends Rotation>(source: Rotation | Quadruple, out: T): T {
  if (Array.isArray(source)) [out.x, out.y, out.z, out.w] = source;
  else {
    out.x = source.x;
    out.y = source.y;
    out.z = source.z;
    out.w = source.w;
  }
  return out;
}

export function toTriple(point: Point3): Triple {
  return [point.x, point.y, point.z];
}

export function toQuadruple(rotation: Rotation): Quadruple {
  return [rotation.x, rotation.y, rotation.z, rotation.w];
}

/** For what is asked hundreds of times in a step: it leaves no number on the heap, as a distance would. */
export function areCloserThan(a: Readonly<Point3>, b: Readonly<Point3>, reach: number): boolean {
  return (a.x - b.x) ** 2 + (a.y - b.y) ** 2 + (a.z - b.z) ** 2 < reach * reach;
}

export function isFinitePoint(point: Readonly<Point3> | undefined): point is Point3 {
  return !!point && Number.isFinite(point.x + point.y + point.z);
}
