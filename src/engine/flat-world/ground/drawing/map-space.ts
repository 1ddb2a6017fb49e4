import type { Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';

/**
 * How a map lies in its world. Shaders do all their looking up in the map's own coordinates (x, height, z),
 * and turn only normals and rays, so that one text serves the flat map and the globe.
 */
export interface MapSpace {
  /** Tells the compiled programs apart. */
  readonly key: string;
  /**
   * Declares `vec3 mapPlace( vec3 world )`, its inverse `worldPlace`, `mat3 mapAxes( vec3 world )`, which turns the map's
   * directions into the world's, `MAP_CURVATURE` (1/m), and `TO_SUN` in the world's axes.
   */
  readonly glsl: string;
  /** From the world to the map, and back. */
  placeOf(world: Point3, out: Vector3): Vector3;
  pointAt(x: number, z: number, height: number, out: Vector3): Vector3;
}

export const FLAT_SPACE: MapSpace = {
  key: 'flat',
  glsl: /* glsl */ `
#define MAP_CURVATURE 0.0
#define TO_SUN normalize( vec3( 134.0, 88.0, 76.0 ) )
vec3 mapPlace( vec3 world ) { return world; }
vec3 worldPlace( vec3 place ) { return place; }
mat3 mapAxes( vec3 world ) { return mat3( 1.0 ); }
`,
  placeOf: (world, out) => out.copy(world),
  pointAt: (x, z, height, out) => out.set(x, height, z),
};
