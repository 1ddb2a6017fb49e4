import {
  DoubleSide,
  type IUniform,
  MeshDepthMaterial,
  MeshLambertMaterial,
  type Vector4,
  type WebGLProgramParametersWithUniforms,
} from 'three';
import { patchShader } from '../../../models/kit/patch-shader';
import type { Bed } from './flora';

/** The plots are looked over again after this way, m. So long before its reach ends, a plant has shrunk to nothing. */
export const STRIDE = 4;
/** Plants throw shadows up to here, m: further off nobody misses them. */
export const SHADOW_REACH = 30;

interface PlantUniforms {
  /** The place in view, and the reach round it. */
  readonly plantFocus: IUniform<Vector4>;
  /** Seconds of any steady clock. */
  readonly plantTime: IUniform<number>;
}

/** `plantKind` holds the sway, the share of the reach, and the furthest that it may be, m. */
const POSE_PARS = /* glsl */ `
uniform vec4 plantFocus;
uniform float plantTime;
uniform vec3 plantKind;`;

const POSE = /* glsl */ `
vec3 foot = instanceMatrix[ 3 ].xyz;
float gust = sin( 1.8 * plantTime + dot( foot, vec3( 0.22, 0.15, 0.2 ) ) );
transformed += plantKind.x * position.y * position.y * gust * normalize( vec3( 0.7, 0.4, 0.6 ) * mat3( instanceMatrix ) + 1e-6 );
transformed *= 1.0 - smoothstep( 0.78, 1.0, distance( foot, plantFocus.xyz ) / max( 0.01, min( plantKind.y * plantFocus.w, plantKind.z ) - ${STRIDE}.0 ) );
`;

const PAINT = /* glsl */ `
vColor.rgb = paint * mix( vec3( 1.0 ), dye, dyeAndGlow.x );
vGlow = dyeAndGlow.y;
`;

/** Plants sway, and shrink away towards the edge of their reach, so that none ever pops up. */
export function plantMaterial(bed: Bed, uniforms: PlantUniforms): MeshLambertMaterial {
  const material = new MeshLambertMaterial({ side: DoubleSide });
  material.customProgramCacheKey = () => `undergrowth-${bed.finish?.key ?? 'plain'}`;
  material.onBeforeCompile = (shader) => {
    pose(shader, bed, 1e6, uniforms);
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { after: '#include <common>', put: 'attribute vec3 paint;\nattribute vec2 dyeAndGlow;\nvarying float vGlow;' },
      { after: '#include <color_vertex>', put: 'vec3 dye = vColor.rgb;' },
      { after: '#include <project_vertex>', put: PAINT },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { after: '#include <common>', put: 'varying float vGlow;' },
      // A leaf is lit from both sides alike.
      { after: '#include <normal_fragment_begin>', put: 'normal = normalize( vNormal );' },
      { after: '#include <emissivemap_fragment>', put: 'totalEmissiveRadiance += diffuseColor.rgb * vGlow;' },
    );
    bed.finish?.patch(shader);
  };
  return material;
}

/** A shadow shrinks with its plant. */
export function plantShadowMaterial(bed: Bed, uniforms: PlantUniforms): MeshDepthMaterial {
  const material = new MeshDepthMaterial();
  material.customProgramCacheKey = () => 'undergrowth-shadow';
  material.onBeforeCompile = (shader) => pose(shader, bed, SHADOW_REACH, uniforms);
  return material;
}

function pose(
  shader: WebGLProgramParametersWithUniforms,
  { sway, reach }: Bed,
  furthest: number,
  uniforms: PlantUniforms,
): void {
  Object.assign(shader.uniforms, uniforms, { plantKind: { value: [sway, reach, furthest] } });
  shader.vertexShader = patchShader(
    shader.vertexShader,
    { after: '#include <common>', put: POSE_PARS },
    { after: '#include <begin_vertex>', put: POSE },
  );
}
