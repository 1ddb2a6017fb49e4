/*
 * Builds the faint blue shell round the planet and holds the GLSL that tints ground and sea blue
 * towards the rim. A shader that takes in the tint must already declare `vViewPosition`,
 * `GLOBE_CENTRE` and `GLOBE_RADIUS`.
 */
import { BackSide, Mesh, MeshBasicMaterial, SphereGeometry, type Vector3 } from 'three';

type Planet = { readonly radius: number; readonly center: Vector3 };

/** m */
const SHELL_HEIGHT = 17;

export function createAtmosphere({ radius, center }: Planet): Mesh<SphereGeometry, MeshBasicMaterial> {
  // Only inner faces are drawn: from outside, the planet covers the middle of them and leaves a
  // ring.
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
