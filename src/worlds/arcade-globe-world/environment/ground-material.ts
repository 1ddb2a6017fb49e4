/*
 * Makes the ground's Lambert material by splicing GLSL into three's own shader when it is
 * compiled. The shared ground patch goes in first. Colours, grain, slopes and the dark sea bed are
 * then worked out ahead of the lights, and the rim's air is laid over the lit result. The pieces
 * hand local variables such as `afar`, `snow` and `sunken` on to one another, so their order
 * matters.
 */
import { type IUniform, MeshLambertMaterial } from 'three';
import { patchGround } from '../../../engine/library';
import { patchShader } from '../../../models/kit/patch-shader';
import { RIM_AIR } from './atmosphere';
import type { LandLook } from './land-look';

/** The sea's own test: declares `bool isSea( vec3 direction )`. */
export interface SeaTest {
  readonly uniforms: Record<string, IUniform>;
  /**
   * Goes in at global scope ahead of `main`, and has to declare the uniforms above too, as nothing
   * here does it for them.
   */
  readonly declarations: string;
}

/**
 * Both shaders get this same text, since a varying has to match on either side. Under flat shading
 * three passes no vertex normal on, so the grain brings its own.
 */
const VARYINGS = 'varying vec3 vGrainPlace;\nvarying vec3 vGrainNormal;\n';

/** What the land needs on a ball under a high sun. It follows the flat map's shading, whose values it uses. */
const ROUND_LAND = /* glsl */ `
// From orbit the turf's patches would be blots: there it is green by its height, with thickets and beaches of a sharp outline.
vec3 upland = mix( vec3( 0.15, 0.32, 0.09 ), vec3( 0.3, 0.43, 0.13 ), smoothstep( 2.0, 42.0, place.y + 8.0 * ridge ) );
vec4 shrub = texture2D( groundCrags, place.xz / 52.0 );
float thicket = smoothstep( 0.02, 0.045, broad.a + 0.2 * patchy.b + 0.06 * shrub.b - 0.1 * ridge - 0.04 );
upland *= mix( vec3( 1.05 ), vec3( 0.4, 0.6, 0.62 ) * ( 0.62 + 0.6 * shrub.a + 0.3 * shrub.b ), thicket );
upland = mix( vec3( 0.62, 0.54, 0.32 ), upland, smoothstep( 1.2, 2.0, place.y + 2.0 * patchy.a ) );
diffuseColor.rgb = mix( diffuseColor.rgb, upland, 0.85 * afar * untouched * ( 1.0 - farmed ) * ( 1.0 - snow ) * smoothstep( -0.1, 0.08, ( land.g - max( land.r, land.b ) ) / max( land.g, 0.01 ) ) );

// From behind, the hull hides most of the short shadow of a high sun: a wide pool of shade seats it on the ground.
vec3 fromHull = ( tankFrame * vec4( place, 1.0 ) ).xyz;
diffuseColor.rgb *= 1.0 - 0.5 * ( 1.0 - smoothstep( 2.4, 5.6, length( fromHull * vec3( 1.1, 1.3, 0.8 ) ) ) );

// The globe's sky light is strong and white: less of it and more sun give shadows their depth.
skyShare *= mix( 0.76, 0.92, snow );
sunShare *= 1.14 + 0.14 * afar;
skyShare = mix( skyShare, skyShare / ( 1.0 + 0.22 * ridge ), afar );
`;

/**
 * The three weights add up to one: a normal of (0.6, 0.8, 0) gives about 0.24, 0.76 and 0. The
 * grain is multiplied in after the fade to `vColor` at the map's edge, so the seam has it too.
 * `sunken` must stay at the top level of `main`, because the rim's air reads it later; at 7.25 m
 * below sea level it is 0.5, and 0 for an eye under the sea.
 */
const GLOBE_GROUND = /* glsl */ `
vec3 grainSides = pow( abs( normalize( vGrainNormal ) ), vec3( 4.0 ) );
grainSides /= max( grainSides.x + grainSides.y + grainSides.z, 0.0001 );
float globeGrain = grainSides.x * texture2D( groundGrain, 0.12 * vGrainPlace.yz ).r
  + grainSides.y * texture2D( groundGrain, 0.12 * vGrainPlace.xz ).r
  + grainSides.z * texture2D( groundGrain, 0.12 * vGrainPlace.xy ).r;

// The globe's lamps are brighter and whiter than those that the land's colours were chosen under.
diffuseColor.rgb *= mix( vec3( 1.0, 0.92, 0.95 ), vec3( 1.12, 1.06, 1.06 ), snow );
// A sun that stands high flattens hills: their slopes are lit as if they were steeper, and their hollows darker.
diffuseColor.rgb *= 1.0 + min( 0.26 * ridge, 0.06 ) * ( 1.0 - 0.7 * afar ) * ( 1.0 - near ) * ( 1.0 - 0.6 * snow ) * ( 1.0 - torn );
vec3 lit = mix( uneven * mat3( viewMatrix ) * axes, rounded + tilt, 0.4 * afar );
float relief = 1.7 + 0.6 * afar;
normal = normalize( mat3( viewMatrix ) * ( axes * ( lit * vec3( relief, 1.0, relief ) ) ) );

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

/**
 * Sunken ground takes less of the blue: at the very rim, from 600 m up, dry land gets 32 % and
 * half-sunken ground 16 %.
 */
const RIM = 'outgoingLight = underRimAir( outgoingLight, axes[ 1 ], 0.32 * ( 1.0 - sunken ) );';

/** The flat map's turf, sand, crags, snow and roads, shaded in map coordinates, under a grain from three sides. */
export function globeGroundMaterial(look: LandLook, sea: SeaTest): MeshLambertMaterial {
  const { space } = look;
  const material = new MeshLambertMaterial({ vertexColors: true, flatShading: true });
  material.defines = { groundRoughness: '0.0' };
  material.onBeforeCompile = (shader) => {
    patchGround(shader, look, space);
    // The uniform objects themselves are shared, so a new `value` set by the sea reaches the
    // ground without a recompile.
    Object.assign(shader.uniforms, sea.uniforms);
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { before: 'void main() {', put: VARYINGS },
      { after: '#include <begin_vertex>', put: 'vGrainPlace = position;\nvGrainNormal = normal;' },
    );
    // At the emissive chunk `normal` exists already and the lights are still to come, so changes
    // to it and to `diffuseColor` count in the lighting. `outgoingLight` is complete only just
    // before the opaque chunk.
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { before: 'void main() {', put: VARYINGS + RIM_AIR + sea.declarations },
      { before: '#include <emissivemap_fragment>', put: ROUND_LAND + GLOBE_GROUND },
      { before: '#include <opaque_fragment>', put: RIM },
    );
  };
  // By default three tells such materials apart by the text of `onBeforeCompile`, which is the
  // same for any globe. Radius and centre are written into the GLSL as constants, so they belong
  // in the key.
  material.customProgramCacheKey = () => `arcade-globe-ground-grain-v1:${space.key}`;
  return material;
}
