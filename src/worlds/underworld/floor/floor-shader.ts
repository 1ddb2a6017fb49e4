import { Color, type MeshLambertMaterial, type Texture, Vector4 } from 'three';
import { cragTexture, mottleTexture } from '../../../engine/library';
import { editShaders } from '../../../models/kit/patch-shader';
import type { HeightGrid } from '../../underworld-terrain';
import { CAUSEWAY_HALF_WIDTH } from '../foundry/lava-cooling';
import { LOWEST_DRY_GROUND } from '../layout/floor-profile';
import { SEA } from './ground-kinds';
import { LAVA_PATTERN } from './lava-pattern';

/** What the floor's shader is told for every frame. */
export interface FloorUniforms {
  /** The world's clock, s. */
  lavaTime: { value: number };
  /** The causeway: z of its two ends, the speed of the water's front in m/s, and the seconds since it set out. */
  quench: { value: Vector4 };
  /** The tank's ground point; it darkens the floor under it. */
  tankPlace: { value: Vector4 };
}

/** The causeway's rock, without the green that the lava's light would bring out in it. */
const COOLED = new Color(0x303237);

const number = (value: number) => value.toFixed(1);

const PARS = /* glsl */ `
uniform sampler2D caveCrags, caveMottle, caveHeat;
uniform vec4 heatFrame, quench, tankPlace;
uniform vec3 cooled;
uniform float lavaTime;
varying vec3 vCave;
${LAVA_PATTERN}`;

/** Plates of basalt under drifts of ash, lit from the side by the lava. */
const BASALT = /* glsl */ `
vec3 facing = inverseTransformDirection( normal, viewMatrix );
vec2 at = facing.y > 0.55 ? vCave.xz : abs( facing.x ) > abs( facing.z ) ? vCave.zy : vCave.xy;
vec4 drift = texture2D( caveMottle, at / 190.0 );
vec4 grit = texture2D( caveMottle, at / 17.0 );
vec4 plate = texture2D( caveCrags, at / 44.0 + 0.016 * grit.ba );
float ash = smoothstep( 0.44, 0.62, drift.b + 0.35 * ( grit.a - 0.5 ) );
float crack = ( 1.0 - smoothstep( 0.0, 0.13, plate.a ) ) * ( 1.0 - 0.9 * ash );
// Tone mapping leaves only the blue of so dark a stone: it is drawn lighter and warmer than it is given.
diffuseColor.rgb *= vec3( 2.3, 1.8, 1.45 ) * mix( vec3( 0.72 + 0.42 * plate.b ), vec3( 1.42, 1.3, 1.16 ), ash )
  * ( 0.8 + 0.4 * grit.b ) * ( 0.7 + 0.6 * drift.a ) * ( 1.0 - 0.6 * crack );
vec2 tilt = ( plate.rg - 0.5 ) * 0.34 * ( 1.0 - ash ) + ( grit.rg - 0.5 ) * 0.36;
normal = normalize( normal + mat3( viewMatrix ) * vec3( tilt.x, 0.0, tilt.y ) );

// The cliffs round the spiral take the shaft's cold light, the more the higher they reach.
totalEmissiveRadiance += diffuseColor.rgb * vec3( 0.16, 0.36, 0.75 ) * smoothstep( 6.0, 150.0, vCave.y ) * ( 1.0 + 3.0 * tilt.x );

vec3 fromTank = vCave - tankPlace.xyz;
vec2 underHull = vec2( dot( fromTank.xz, vec2( cos( tankPlace.w ), - sin( tankPlace.w ) ) ), dot( fromTank.xz, vec2( sin( tankPlace.w ), cos( tankPlace.w ) ) ) );
diffuseColor.rgb *= 0.35 + 0.65 * smoothstep( 0.0, 2.2, length( max( abs( underHull ) - vec2( 1.9, 3.0 ), 0.0 ) ) + 0.4 * abs( fromTank.y ) );

// Fresh basalt comes up red, and goes black from the plates' middles towards the cracks.
float sinceWater = quench.w - ( vCave.z - quench.x ) / quench.z;
float ragged = 7.0 * ( grit.b - 0.5 );
float fresh = step( 0.001, quench.w ) * smoothstep( -0.6, 0.0, sinceWater )
  * ( 1.0 - smoothstep( -2.0, 3.0, abs( vCave.x ) + ragged - ${number(CAUSEWAY_HALF_WIDTH)} ) )
  * smoothstep( 0.0, 6.0, min( vCave.z - quench.x, quench.y - vCave.z ) + ragged );
diffuseColor.rgb = mix( diffuseColor.rgb, cooled * ( 0.6 + 0.7 * plate.b ) * ( 0.4 + 0.6 * smoothstep( 0.0, 0.15, plate.a ) ), fresh );

float heat = texture2D( caveHeat, vCave.xz * heatFrame.xy + heatFrame.zw ).r * exp( - 0.05 * max( 0.0, vCave.y ) );
totalEmissiveRadiance += vec3( 4.2, 0.85, 0.15 ) * diffuseColor.rgb * sqrt( heat ) * ( 0.55 + 1.5 * ( tilt.x + tilt.y ) * heat );
totalEmissiveRadiance += vec3( 1.5, 0.2, 0.02 ) * crack * smoothstep( 0.12, 0.5, heat );
// A crater holds too little lava to light the floor, but its own sides glow.
totalEmissiveRadiance += vec3( 0.32, 0.045, 0.006 ) * ( 0.5 + 3.0 * crack ) * smoothstep( 0.0, 0.06, heat ) * smoothstep( 0.1, 2.0, - vCave.y );

float ember = exp( - 0.32 * max( 0.0, sinceWater ) );
totalEmissiveRadiance += vec3( 1.7, 0.2, 0.02 ) * fresh * ember * ( 1.0 - smoothstep( 0.0, 0.08 + 1.6 * ember * ember, plate.a ) );`;

/** The searchlight only grazes the floor; rough stone has a thousand small faces that look back at it. */
const BACKSCATTER = /* glsl */ `
#if NUM_SPOT_LIGHTS > 0
  getSpotLightInfo( spotLights[ 0 ], geometryPosition, directLight );
  reflectedLight.directDiffuse += BRDF_Lambert( diffuseColor.rgb ) * 0.9 * directLight.color / ( 1.0 + 0.3 * directLight.color.r );
#endif`;

/** Whatever burns is drawn as lava, and nothing else is. */
const LAVA = /* glsl */ `
bool isSea = vCave.x > ${number(SEA.x0)} && vCave.x < ${number(SEA.x1)} && vCave.z > ${number(SEA.z0)} && vCave.z < ${number(SEA.z1)};
float sunk = ${number(LOWEST_DRY_GROUND)} - vCave.y;
vec3 lava = lavaColour( vCave.xz + 0.8 * sunk * facing.xz, lavaTime, 1.0 - smoothstep( 0.1, 0.3 + 0.7 * grit.b, sunk ) );
gl_FragColor.rgb = mix( gl_FragColor.rgb, lava, isSea ? 0.0 : smoothstep( -0.04, 0.04, sunk ) );`;

/** Makes basalt and lava of the tiles' plain material. */
export function applyFloorShader(material: MeshLambertMaterial, grid: HeightGrid, heat: Texture): FloorUniforms {
  const uniforms = { lavaTime: { value: 0 }, quench: { value: new Vector4() }, tankPlace: { value: new Vector4() } };
  const heatFrame = new Vector4(1 / (grid.width + grid.cell), 1 / (grid.depth + grid.cell), 0.5, 0.5);
  editShaders(material, 'cave-floor', {
    uniforms: () => ({
      ...uniforms,
      caveCrags: { value: cragTexture() },
      caveMottle: { value: mottleTexture() },
      cooled: { value: COOLED },
      caveHeat: { value: heat },
      heatFrame: { value: heatFrame },
    }),
    vertex: [
      { after: '#include <common>', put: 'varying vec3 vCave;' },
      { after: '#include <begin_vertex>', put: 'vCave = transformed;' },
    ],
    fragment: [
      { after: '#include <common>', put: PARS },
      { after: '#include <normal_fragment_maps>', put: BASALT },
      { after: '#include <lights_fragment_end>', put: BACKSCATTER },
      { before: '#include <fog_fragment>', put: LAVA },
    ],
  });
  return uniforms;
}
