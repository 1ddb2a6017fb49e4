import { BackSide, type IUniform, Mesh, ShaderMaterial, SphereGeometry } from 'three';
import { mottleTexture } from '../../../../engine/library';
import { RAY_VERTEX } from './space-rays';

/** Wider than any orbit of the camera, m. */
const SHELL = 8000;

/** In the screen's own colours, premultiplied: the air covers, the stars add. */
const FRAGMENT = /* glsl */ `
uniform float radius;
uniform vec3 toSun;
uniform sampler2D mottle;
varying vec3 vRay;
varying vec3 vToCentre;

vec3 scatter( vec3 cell ) {
  vec3 mixed = fract( cell * vec3( 0.1031, 0.103, 0.0973 ) );
  mixed += dot( mixed, mixed.yxz + 33.33 );
  return fract( ( mixed.xxy + mixed.yxx ) * mixed.zyx );
}

vec3 galaxy( vec3 ray ) {
  // Round the galaxy and off its plane. The band is gone long before the poles, where the picture would pinch.
  vec3 turned = ray * mat3( 0.8, -0.6, 0.0, 0.0, 0.0, 1.0, 0.6, 0.8, 0.0 );
  vec2 spot = vec2( atan( turned.y, abs( turned.x ) + 1e-4 ), turned.z );
  vec4 wide = textureLod( mottle, 0.45 * spot, 0.0 ) - 0.5;
  vec4 wisps = textureLod( mottle, 1.3 * spot + 0.1 * wide.ba, 0.0 ) - 0.5;
  float off = turned.z + 0.16 * wide.a;
  float band = exp( - 14.0 * off * off );
  float dust = 1.0 - 0.7 * exp( - 260.0 * off * off ) * smoothstep( -0.2, 0.15, wisps.a );
  vec3 light = mix( vec3( 0.03, 0.085, 0.17 ), vec3( 0.13, 0.085, 0.2 ), smoothstep( -0.2, 0.25, wide.b ) );
  light *= band * dust * max( 0.0, 0.8 + 1.6 * wisps.b );

  vec3 cell = floor( 70.0 * ray );
  vec3 luck = scatter( cell );
  float pixel = max( 70.0 * length( fwidth( ray ) ), 0.06 );
  float star = 1.0 - smoothstep( 0.0, min( 0.25, 0.75 * pixel ), length( 70.0 * ray - cell - 0.25 - 0.5 * luck ) );
  return light + star * ( 0.3 + 0.6 * band ) * mix( vec3( 0.6, 0.75, 1.0 ), vec3( 1.0, 0.85, 0.65 ), luck.y );
}

void main() {
  vec3 ray = normalize( vRay );
  // The air is thickest along a ray that just grazes the sea.
  vec3 nearest = ray * max( 0.0, dot( ray, vToCentre ) ) - vToCentre;
  float height = max( 0.0, length( nearest ) - radius );
  float day = smoothstep( -0.7, 0.5, dot( nearest, toSun ) / max( length( nearest ), 1.0 ) );
  float air = ( 0.35 * exp( - height / 18.0 ) + 0.65 * exp( - height / 85.0 ) ) * ( 1.0 - smoothstep( 50.0, 300.0, height ) );
  vec3 colour = mix( vec3( 0.18, 0.45, 1.0 ), vec3( 0.66, 0.87, 1.0 ), air * ( 0.25 + 0.75 * day ) );
  air = min( 1.0, air * mix( 0.4, 1.35, day ) );
  gl_FragColor = vec4( mix( galaxy( ray ), colour, air ), air );
}
`;

/** What lies behind the planet: the blue glow of its air, and a galaxy's band between the atlas's own stars. */
export function createDeepSpace(radius: number, toSun: IUniform): Mesh<SphereGeometry, ShaderMaterial> {
  return new Mesh(
    new SphereGeometry(SHELL, 16, 12),
    new ShaderMaterial({
      uniforms: { radius: { value: radius }, toSun, mottle: { value: mottleTexture() } },
      vertexShader: RAY_VERTEX,
      fragmentShader: FRAGMENT,
      side: BackSide,
      transparent: true,
      premultipliedAlpha: true,
      depthWrite: false,
    }),
  );
}
