import { BackSide, Mesh, MeshBasicMaterial, ShaderMaterial, SphereGeometry, type Vector3 } from 'three';

type Planet = { readonly radius: number; readonly center: Vector3 };

/** m */
const SHELL_HEIGHT = 17;
const GLOW_HEIGHT = 260;

export function createAtmosphere({ radius, center }: Planet): Mesh<SphereGeometry, MeshBasicMaterial> {
  const atmosphere = new Mesh(
    new SphereGeometry(radius + SHELL_HEIGHT, 64, 40),
    new MeshBasicMaterial({ color: 0x9cc6db, transparent: true, opacity: 0.055, side: BackSide, depthWrite: false }),
  );
  atmosphere.name = 'arcade-earth-atmosphere';
  atmosphere.position.copy(center);
  atmosphere.userData.projectilePassThrough = true;
  return atmosphere;
}

/** For the fragment shaders of ground and sea: from orbit the air thickens towards the planet's rim. */
export const RIM_AIR = /* glsl */ `
vec3 underRimAir( vec3 light, vec3 up, float strength ) {
  float rim = 1.0 - max( 0.0, dot( mat3( viewMatrix ) * up, normalize( vViewPosition ) ) );
  float afar = smoothstep( 200.0, 600.0, distance( cameraPosition, GLOBE_CENTRE ) - GLOBE_RADIUS );
  return mix( light, vec3( 0.16, 0.42, 0.9 ), min( 1.0, strength * rim * rim * rim ) * afar );
}
`;

const GLOW_VERTEX = /* glsl */ `
varying vec3 vRay;
varying vec3 vToCentre;
void main() {
  vRay = ( modelMatrix * vec4( position, 1.0 ) ).xyz - cameraPosition;
  vToCentre = modelMatrix[ 3 ].xyz - cameraPosition;
  gl_Position = projectionMatrix * modelViewMatrix * vec4( position, 1.0 );
  // Behind everything, but never cut by the far plane.
  gl_Position.z = 0.99999 * gl_Position.w;
}
`;

/** The air is thickest along a ray that just grazes the sea. */
const GLOW_FRAGMENT = /* glsl */ `
uniform float radius;
uniform vec3 toSun;
varying vec3 vRay;
varying vec3 vToCentre;
void main() {
  vec3 ray = normalize( vRay );
  vec3 nearest = ray * max( 0.0, dot( ray, vToCentre ) ) - vToCentre;
  float height = max( 0.0, length( nearest ) - radius );
  float air = ( 0.35 * exp( - height / 18.0 ) + 0.65 * exp( - height / 85.0 ) ) * ( 1.0 - smoothstep( 50.0, ${GLOW_HEIGHT - 5}.0, height ) );
  float day = smoothstep( -0.9, 0.5, dot( normalize( nearest ), toSun ) );
  vec3 colour = mix( vec3( 0.18, 0.45, 1.0 ), vec3( 0.66, 0.87, 1.0 ), air * ( 0.4 + 0.6 * day ) );
  gl_FragColor = vec4( colour, min( 1.0, air * mix( 0.75, 1.25, day ) ) );
}
`;

/** The blue glow round the planet as it is seen from orbit. `toSun` is a unit vector, read for every frame. */
export function createLimbGlow({ radius, center }: Planet, toSun: Vector3): Mesh<SphereGeometry, ShaderMaterial> {
  const glow = new Mesh(
    new SphereGeometry(radius + GLOW_HEIGHT, 64, 40),
    new ShaderMaterial({
      uniforms: { radius: { value: radius }, toSun: { value: toSun } },
      vertexShader: GLOW_VERTEX,
      fragmentShader: GLOW_FRAGMENT,
      side: BackSide,
      transparent: true,
      depthWrite: false,
    }),
  );
  glow.name = 'arcade-globe-limb-glow';
  glow.position.copy(center);
  // Before the sea, which lets a little of it through at the rim.
  glow.renderOrder = -4;
  glow.visible = false;
  glow.userData.projectilePassThrough = true;
  return glow;
}
