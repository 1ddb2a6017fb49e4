import {
  AdditiveBlending,
  BackSide,
  BufferGeometry,
  CustomBlending,
  Float32BufferAttribute,
  GreaterDepth,
  type IUniform,
  Mesh,
  Points,
  ShaderMaterial,
  SphereGeometry,
  SrcColorFactor,
  type Vector3,
  ZeroFactor,
} from 'three';
import { RAY_VERTEX } from './space-rays';

/** `dayside`: 1 by day and 0 by night. Dusk comes early, or the map, which has the sun over it, would never see any. */
export const DAYSIDE = /* glsl */ `
uniform vec3 toSun;
float dayside( vec3 up ) {
  return smoothstep( -0.35, 0.4, dot( up, toSun ) );
}

/** Close to the land it is day everywhere: whoever comes down wants to see. */
float nightShown( float eyeHeight ) {
  return smoothstep( 200.0, 620.0, eyeHeight );
}
`;

/** About the height of the land, m; and a shell that holds the highest peak. */
const LAND = 18;
const SHELL = 260;

const VEIL = /* glsl */ `
uniform float radius;
varying vec3 vRay;
varying vec3 vToCentre;
${DAYSIDE}
void main() {
  vec3 ray = normalize( vRay );
  vec3 nearest = ray * dot( ray, vToCentre ) - vToCentre;
  float land = radius + ${LAND}.0;
  float day = dayside( normalize( nearest - ray * sqrt( max( 0.0, land * land - dot( nearest, nearest ) ) ) ) );
  vec3 light = mix( vec3( 0.34, 0.38, 0.5 ), vec3( 0.8, 0.76, 0.82 ), smoothstep( 0.0, 0.6, day ) );
  light = mix( light, vec3( 1.0 ), smoothstep( 0.45, 1.0, day ) );
  gl_FragColor = vec4( mix( vec3( 1.0 ), light, nightShown( length( vToCentre ) - radius ) ), 1.0 );
}
`;

/** Dusk and night over land, sea and all that stands there: it multiplies whatever has been drawn nearer than the stars. */
export function createNightVeil(radius: number, toSun: IUniform): Mesh<SphereGeometry, ShaderMaterial> {
  return new Mesh(
    new SphereGeometry(radius + SHELL, 24, 16),
    new ShaderMaterial({
      uniforms: { radius: { value: radius }, toSun },
      vertexShader: RAY_VERTEX,
      fragmentShader: VEIL,
      side: BackSide,
      transparent: true,
      depthWrite: false,
      depthFunc: GreaterDepth,
      blending: CustomBlending,
      blendSrc: ZeroFactor,
      blendDst: SrcColorFactor,
    }),
  );
}

const LAMP_VERTEX = /* glsl */ `
uniform float radius;
varying float vShine;
${DAYSIDE}
void main() {
  vec3 up = normalize( position );
  vec4 seen = modelViewMatrix * vec4( position, 1.0 );
  vShine = ( 1.0 - smoothstep( 0.6, 1.0, dayside( up ) ) ) * nightShown( distance( cameraPosition, modelMatrix[ 3 ].xyz ) - radius );
  gl_PointSize = 12.0;
  // Before its own roof.
  gl_Position = projectionMatrix * vec4( 0.985 * seen.xyz, 1.0 );
}
`;

const LAMP_FRAGMENT = /* glsl */ `
varying float vShine;
void main() {
  float glow = max( 0.0, 1.0 - 2.0 * length( gl_PointCoord - 0.5 ) );
  gl_FragColor = vec4( 1.0, 0.62 + 0.3 * glow, 0.2 + 0.4 * glow, vShine * ( 0.3 * glow + 1.5 * glow * glow * glow * glow ) );
}
`;

interface LitBuilding {
  readonly alive: boolean;
  readonly pos: Vector3;
}

/** The lights of the buildings on the night side. */
export class NightLamps {
  readonly points: Points<BufferGeometry, ShaderMaterial>;
  buildings: readonly LitBuilding[] = [];

  constructor(
    private readonly planet: { readonly radius: number; readonly center: Vector3 },
    toSun: IUniform,
  ) {
    this.points = new Points(
      new BufferGeometry(),
      new ShaderMaterial({
        uniforms: { radius: { value: planet.radius }, toSun },
        vertexShader: LAMP_VERTEX,
        fragmentShader: LAMP_FRAGMENT,
        blending: AdditiveBlending,
        transparent: true,
        depthWrite: false,
      }),
    );
    this.light();
  }

  /** Ruins stay dark. */
  light(): void {
    const { geometry } = this.points;
    const standing = this.buildings.filter(({ alive }) => alive);
    const places = standing.flatMap(({ pos }) => pos.clone().sub(this.planet.center).toArray());
    geometry.dispose();
    geometry.setAttribute('position', new Float32BufferAttribute(places, 3));
  }
}
