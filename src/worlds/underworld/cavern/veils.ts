import { AdditiveBlending, BackSide, CylinderGeometry, DoubleSide, Mesh, ShaderMaterial, type Side } from 'three';
import { mottleTexture } from '../../../engine/library';
import type { ExitShaft } from '../layout/underworld-layout';
import type { TimeUniform } from './liquids';
import { WATERFALL } from './waterfall';

const VERTEX = /* glsl */ `
varying vec2 vUv;
varying vec3 vWorld, vOutward;
void main() {
  vUv = uv;
  vOutward = normal;
  vWorld = ( modelMatrix * vec4( position, 1.0 ) ).xyz;
  gl_Position = projectionMatrix * viewMatrix * vec4( vWorld, 1.0 );
}`;

/** A veil fades at its outline and near the eye, so that its tube is never seen as one. */
const fragment = (light: string) => /* glsl */ `
uniform sampler2D caveMottle;
uniform float caveTime;
varying vec2 vUv;
varying vec3 vWorld, vOutward;
void main() {
  vec3 sight = vWorld - cameraPosition;
  float body = abs( dot( normalize( sight.xz ), normalize( vOutward.xz ) ) );
  float far = length( sight );
  ${light}
  gl_FragColor = vec4( light * smoothstep( 3.0, 16.0, far ) * ( 1.0 - smoothstep( 300.0, 1100.0, far ) ), 1.0 );
}`;

const DAYLIGHT = /* glsl */ `
float rays = texture2D( caveMottle, vec2( 2.0 * vUv.x + 0.003 * caveTime, 0.03 * vUv.y + 0.002 * caveTime ) ).b;
vec3 light = vec3( 0.36, 0.62, 0.78 ) * body * body * ( 0.1 + 1.3 * rays * rays )
  * ( 0.3 * smoothstep( 0.0, 0.2, vUv.y ) + 0.55 * vUv.y * vUv.y );`;

/** Streaks that fall, and mist that boils up where they land. */
const SPRAY = /* glsl */ `
float streak = texture2D( caveMottle, vec2( 5.0 * vUv.x, vWorld.y / 260.0 + 0.075 * caveTime ) ).b;
float drops = texture2D( caveMottle, vec2( 11.0 * vUv.x, vWorld.y / 45.0 + 0.52 * caveTime ) ).a;
float mist = texture2D( caveMottle, vec2( 2.0 * vUv.x + 0.01 * caveTime, vWorld.y / 30.0 - 0.06 * caveTime ) ).a;
float water = smoothstep( 0.5, 0.78, 0.68 * streak + 0.42 * drops ) * smoothstep( 0.0, 0.45, body );
vec3 light = vec3( 0.5, 0.76, 0.84 ) * smoothstep( 0.0, 1.2, vWorld.y )
  * ( 0.3 * water + 0.55 * mist * mist * body * exp( - vWorld.y / 4.5 ) );`;

/** The day's light, standing in the dust from the shaft down to the floor. */
export function buildSunbeam({ x, z, radius }: ExitShaft, roof: number, time: TimeUniform): Mesh {
  const beam = veil(radius, 1.3 * radius, roof - 10, DAYLIGHT, BackSide, time);
  beam.position.setX(x).setZ(z);
  return beam;
}

/** What hangs between the waterfall's strands. */
export function buildSpray(roof: number, time: TimeUniform): Mesh {
  const spray = veil(0.85 * WATERFALL.radius, WATERFALL.radius, roof + 50, SPRAY, DoubleSide, time);
  spray.position.setX(WATERFALL.x).setZ(WATERFALL.z);
  return spray;
}

/** An upright tube of light that stands on the floor. */
function veil(top: number, bottom: number, height: number, light: string, side: Side, caveTime: TimeUniform): Mesh {
  return new Mesh(
    new CylinderGeometry(top, bottom, height, 32, 1, true).translate(0, height / 2, 0),
    new ShaderMaterial({
      uniforms: { caveTime, caveMottle: { value: mottleTexture() } },
      vertexShader: VERTEX,
      fragmentShader: fragment(light),
      blending: AdditiveBlending,
      transparent: true,
      depthWrite: false,
      forceSinglePass: true,
      side,
    }),
  );
}
