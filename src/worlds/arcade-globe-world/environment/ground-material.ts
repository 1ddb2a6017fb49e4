import { type IUniform, MeshLambertMaterial } from 'three';
import { type GroundLook, type MapSpace, patchGround } from '../../../engine/library';
import { patchShader } from '../../../models/kit/patch-shader';
import { RIM_AIR } from './atmosphere';

/** The sea's own test: declares `bool isSea( vec3 direction )`. */
export interface SeaTest {
  readonly uniforms: Record<string, IUniform>;
  readonly declarations: string;
}

const VARYINGS = 'varying vec3 vGrainPlace;\nvarying vec3 vGrainNormal;\n';

/** It follows the flat map's shading, whose values it uses. */
const GLOBE_GROUND = /* glsl */ `
vec3 grainSides = pow( abs( normalize( vGrainNormal ) ), vec3( 4.0 ) );
grainSides /= max( grainSides.x + grainSides.y + grainSides.z, 0.0001 );
float globeGrain = grainSides.x * texture2D( groundGrain, 0.12 * vGrainPlace.yz ).r
  + grainSides.y * texture2D( groundGrain, 0.12 * vGrainPlace.xz ).r
  + grainSides.z * texture2D( groundGrain, 0.12 * vGrainPlace.xy ).r;

// The globe's lamps are brighter and whiter than those that the land's colours were chosen under.
diffuseColor.rgb *= mix( vec3( 1.0, 0.92, 0.95 ), vec3( 1.12, 1.06, 1.06 ), snow );
// A sun that stands high flattens hills: their slopes are lit as if they were steeper, and their hollows darker.
diffuseColor.rgb *= 1.0 + min( 0.26 * ridge, 0.06 ) * ( 1.0 - near ) * ( 1.0 - 0.6 * snow ) * ( 1.0 - torn );
normal = normalize( mat3( viewMatrix ) * ( axes * ( lit * vec3( 1.6, 1.0, 1.6 ) ) ) );

vec2 toRim = 0.5 * groundSize - abs( place.xz );
diffuseColor.rgb = mix( vColor.rgb, diffuseColor.rgb, smoothstep( 0.0, 45.0, min( toRim.x, toRim.y ) ) );
// Snow would look like gravel under all of the grain, and far slopes like cloth.
globeGrain = mix( 0.46, globeGrain, ( 0.75 - 0.6 * snow ) * ( 0.3 + 0.7 * near ) );
diffuseColor.rgb *= mix( 0.63, 1.12, globeGrain );

// Under deep water all ground is alike, or the ditch round the map would show through the sea.
float eyeHeight = distance( cameraPosition, GLOBE_CENTRE ) - GLOBE_RADIUS;
float sunken = smoothstep( 1.5, 13.0, - place.y ) * step( 0.0, eyeHeight );
if ( sunken > 0.0 && isSea( axes[ 1 ] ) ) {
  diffuseColor.rgb = mix( diffuseColor.rgb, vec3( 0.0, 0.03, 0.12 ), sunken );
  normal = normalize( mix( normal, mat3( viewMatrix ) * axes[ 1 ], sunken ) );
  skyShare = mix( skyShare, 1.0, sunken );
}
`;

const RIM = 'outgoingLight = underRimAir( outgoingLight, axes[ 1 ], 0.45 * ( 1.0 - sunken ) );';

/** The flat map's turf, sand, crags, snow and roads, shaded in map coordinates, under a grain from three sides. */
export function globeGroundMaterial(look: GroundLook, space: MapSpace, sea: SeaTest): MeshLambertMaterial {
  const material = new MeshLambertMaterial({ vertexColors: true, flatShading: true });
  material.defines = { groundRoughness: '0.0' };
  material.onBeforeCompile = (shader) => {
    patchGround(shader, look, space);
    Object.assign(shader.uniforms, sea.uniforms);
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { before: 'void main() {', put: VARYINGS },
      { after: '#include <begin_vertex>', put: 'vGrainPlace = position;\nvGrainNormal = normal;' },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { before: 'void main() {', put: VARYINGS + RIM_AIR + sea.declarations },
      { before: '#include <emissivemap_fragment>', put: GLOBE_GROUND },
      { before: '#include <opaque_fragment>', put: RIM },
    );
  };
  material.customProgramCacheKey = () => `arcade-globe-ground-grain-v1:${space.key}`;
  return material;
}
