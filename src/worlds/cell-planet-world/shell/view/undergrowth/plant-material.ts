/*
 * Makes the material for one species by patching three's Lambert shader. The vertex stage bends,
 * shrinks and flattens each plant by where its foot stands, then mixes its colour, and the
 * fragment stage applies sunlight and glow. Species differ by uniforms, while the ground's values
 * and the focus are shared objects.
 */
import { DoubleSide, type IUniform, MeshLambertMaterial, type Vector4 } from 'three';
import { patchShader } from '../../../../../engine/library';
import { DAPPLE, type LivingGround } from '../ground-finish';
import type { Species } from './species';

const VARYINGS = 'varying vec2 vGlowAndSun;';

const DECLARATIONS = /* glsl */ `
attribute vec3 paint;
attribute vec2 dyeAndGlow;
uniform vec3 groundTank;
uniform vec4 plantFocus;
uniform vec3 plantKind;`;

/** `plantKind` holds the sway, the share of the reach, and 1 for what has the turf's colour. */
const GROW = /* glsl */ `
vec3 foot = instanceMatrix[3].xyz;
float reach = plantKind.y * plantFocus.w;
float gust = sin(1.7 * groundTime + dot(foot, vec3(0.23, 0.19, 0.27)));
transformed += plantKind.x * position.y * position.y * gust * normalize(vec3(0.6, 0.5, 0.6) * mat3(instanceMatrix) + 1e-6);
transformed *= 1.0 - smoothstep(0.75 * reach, reach, distance(foot, plantFocus.xyz));
transformed.y *= 0.08 + 0.92 * smoothstep(3.5, 6.5, distance(foot, groundTank));
vec3 dye = vColor.rgb * mix(vec3(1.0), turfTint(foot), plantKind.z * step(vColor.r, vColor.g));
vColor.rgb = paint * mix(vec3(1.0), dye, dyeAndGlow.x);
vGlowAndSun = vec2(dyeAndGlow.y, sunPatch(foot));`;

/**
 * Dims direct light alone, so plants in shade keep their ambient light and glow.
 */
const SHINE = /* glsl */ `
reflectedLight.directDiffuse *= vGlowAndSun.y;
totalEmissiveRadiance += diffuseColor.rgb * vGlowAndSun.x;`;

/** Plants sway, lie down under the tank, and shrink away at the edge of `focus`: a place and a reach. */
export function plantMaterial(
  { sway, reach, colours }: Species,
  ground: LivingGround['live'],
  focus: IUniform<Vector4>,
): MeshLambertMaterial {
  const material = new MeshLambertMaterial({ side: DoubleSide });
  // One key lets all species share a program, so whatever differs between them must be a uniform
  // and not shader text.
  material.customProgramCacheKey = () => 'cell-undergrowth';
  material.onBeforeCompile = (shader) => {
    // `focus` goes in as the object itself, so one write to it reaches every species.
    Object.assign(shader.uniforms, ground, { plantFocus: focus, plantKind: { value: [sway, reach, colours ? 0 : 1] } });
    // `GROW` needs `transformed`, which `begin_vertex` declares. The instance matrix is applied
    // later, so the bending happens in the plant's own axes.
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { before: 'void main()', put: VARYINGS + DECLARATIONS + DAPPLE },
      { after: '#include <begin_vertex>', put: GROW },
    );
    // Resetting the normal undoes the flip on back faces, so both sides of a blade are lit alike.
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { before: 'void main()', put: VARYINGS },
      { after: '#include <normal_fragment_begin>', put: 'normal = normalize(vNormal);' },
      { after: '#include <lights_fragment_end>', put: SHINE },
    );
  };
  return material;
}
