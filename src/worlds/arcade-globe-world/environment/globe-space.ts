import { Matrix4, Vector3 } from 'three';
import type { MapSpace, OriginalWorldChart } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';

/** Over so many metres the chart's stretch is measured. */
const PROBE = 0.05;

const point = new Vector3();
const up = new Vector3();
const east = new Vector3();
const south = new Vector3();
const place = new Vector3();
const toMap = new Matrix4();

const number = (value: number): string => value.toFixed(4);

/** Between the globe and the flat map's coordinates (x, height, z), for shaders and for the game's side alike. */
export class GlobeSpace implements MapSpace {
  readonly key: string;
  readonly glsl: string;

  /** The chart's own axes must be the world's. */
  constructor(private readonly chart: OriginalWorldChart) {
    const centre = chart.center.toArray().map(number).join(', ');
    this.key = `globe ${chart.radius} at ${centre}`;
    this.glsl = /* glsl */ `
#define MAP_CURVATURE ( 1.0 / GLOBE_RADIUS )
#define TO_SUN ( vec4( directionalLights[ 0 ].direction, 0.0 ) * viewMatrix ).xyz
const float GLOBE_RADIUS = ${number(chart.radius)};
const vec3 GLOBE_CENTRE = vec3( ${centre} );

vec3 mapPlace( vec3 world ) {
  vec3 ray = world - GLOBE_CENTRE;
  float across = max( length( ray.xz ), 1e-4 );
  vec2 spot = ray.xz * ( atan( across, ray.y ) * GLOBE_RADIUS / across );
  return vec3( spot.x, length( ray ) - GLOBE_RADIUS, spot.y );
}

vec3 worldPlace( vec3 place ) {
  float away = max( length( place.xz ), 1e-4 );
  vec2 across = place.xz * ( sin( away / GLOBE_RADIUS ) / away );
  // Some graphics cards round sines coarsely: without the normalising, things would sink or hover.
  return GLOBE_CENTRE + normalize( vec3( across.x, cos( away / GLOBE_RADIUS ), across.y ) ) * ( GLOBE_RADIUS + place.y );
}

/** The shortest turn from the map's middle to the place: it keeps both directions in which the chart doesn't shear. */
mat3 mapAxes( vec3 world ) {
  vec3 up = normalize( world - GLOBE_CENTRE );
  vec3 lean = vec3( up.x, 1.0 + up.y, up.z ) / max( 1.0 + up.y, 1e-5 );
  return mat3( vec3( 1.0, 0.0, 0.0 ) - up.x * lean, up, vec3( 0.0, 0.0, 1.0 ) - up.z * lean );
}
`;
  }

  /** The antipode, which has no place, counts as far out at sea. */
  placeOf(world: Point3, out: Vector3): Vector3 {
    const { chart } = this;
    const height = up.subVectors(world, chart.center).length() - chart.radius;
    const farthest = (Math.PI - 0.01) * chart.radius;
    if (!chart.locate(up.normalize(), out)) out.set(farthest, 0, 0);
    return out.setY(0).clampLength(0, farthest).setY(height);
  }

  pointAt(x: number, z: number, height: number, out: Vector3): Vector3 {
    return this.chart.point(x, z, height, out);
  }

  /** A frame of the world as it lies on the map, stretched as the chart stretches its surroundings. */
  frameOnMap(frame: Matrix4, out: Matrix4): Matrix4 {
    const { chart } = this;
    const { x, y, z } = this.placeOf(point.setFromMatrixPosition(frame), place);
    chart.point(x, z, y, point);
    chart
      .point(x + PROBE, z, y, east)
      .sub(point)
      .divideScalar(PROBE);
    chart
      .point(x, z + PROBE, y, south)
      .sub(point)
      .divideScalar(PROBE);
    toMap.makeBasis(east, chart.upAt(point, up), south).invert();
    return out.multiplyMatrices(toMap, frame).setPosition(place);
  }
}
