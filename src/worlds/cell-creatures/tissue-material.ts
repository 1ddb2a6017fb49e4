import {
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  NoBlending,
  type WebGLProgramParametersWithUniforms,
} from 'three';
import { allowBatching } from '../../models/kit/allow-batching';
import { patchShader } from '../../models/kit/patch-shader';

/**
 * GLSL: how much of the microscope's two lamps a wet face mirrors into the eye, from its view-space normal and the
 * direction to the eye. The lamps hang beside the camera, so a glint is there from every side, also on a planet.
 */
export const WET_GLINT = `
float wetGlint(vec3 facing, vec3 toEye) {
  vec3 mirrored = reflect(-toEye, facing);
  float key = smoothstep(0.93, 0.985, dot(mirrored, vec3(-0.52, 0.74, 0.427)));
  float fill = smoothstep(0.8, 1.0, dot(mirrored, vec3(0.74, -0.56, -0.373)));
  return key + 0.3 * fill;
}`;

const GLOW = `
vec3 toEye = normalize(vViewPosition);
float grazing = pow(1.0 - saturate(abs(dot(normal, toEye))), 2.4);
float glint = wetGlint(normal, toEye) * saturate(1.1 - 1.6 * roughnessFactor);
// Light that has come through the body leaves it at the rim, deeper in colour than it went in.
vec3 through = diffuseColor.rgb * (0.55 + 0.9 * diffuseColor.rgb);
outgoingLight += through * (innerGlow + 0.8 * grazing) + vec3(0.5, 0.6, 0.56) * glint;
// A clear body is thickest along the line of sight at its rim. What fades out still ends at 0.
diffuseColor.a = min(1.0, diffuseColor.a * (1.0 + (1.0 - diffuseColor.a) * (2.6 * grazing + 2.0 * glint)));`;

/**
 * Living matter: it glows from within, most at its rim, and is wet. The cell scenes have no environment map, and a
 * plain lit material looks like dry plastic there. Being a class, the look survives `clone()`.
 */
export class TissueMaterial extends MeshStandardMaterial {
  /** Share of its own colour that it gives off in any light. Set before it is first drawn. */
  innerGlow = 0.14;

  constructor(parameters?: MeshStandardMaterialParameters) {
    super(parameters);
    // Solid and clear bodies, and pieces that fade, then share their shaders: three has others for what it blends normally.
    if (!this.transparent) this.blending = NoBlending;
    allowBatching(this);
  }

  override copy(source: TissueMaterial): this {
    this.innerGlow = source.innerGlow;
    return super.copy(source);
  }

  override customProgramCacheKey(): string {
    return 'cell-tissue';
  }

  override onBeforeCompile(shader: WebGLProgramParametersWithUniforms): void {
    shader.uniforms.innerGlow = { value: this.innerGlow };
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { before: 'void main() {', put: `uniform float innerGlow;\n${WET_GLINT}` },
      { before: '#include <opaque_fragment>', put: GLOW },
    );
  }
}
