import { MeshStandardMaterial, type WebGLProgramParametersWithUniforms } from 'three';
import { allowBatching } from '../../../../models/kit/allow-batching';
import { patchShader } from '../../../../models/kit/patch-shader';
import { cragTexture, mottleTexture } from '../../../flat-world/ground/drawing/land-patterns';

/** In metres from the block's middle, so that snow and cracks stay with a block that falls. */
const VERTEX = /* glsl */ `
#ifdef USE_INSTANCING
  mat4 block = instanceMatrix;
#else
  mat4 block = modelMatrix;
#endif
vec3 blockSize = max(vec3(length(block[0].xyz), length(block[1].xyz), length(block[2].xyz)), 0.001);
vIce = position * blockSize;
vIceFace = normal / blockSize;
// Blocks of different heights are cut from different places.
vIceCut = 7.3 * blockSize.y;
vIceHeight = position.y;`;

const LOOK = /* glsl */ `
vec3 iceFace = normalize(vIceFace);
vec3 iceAxis = abs(iceFace);
vec2 icePlan = vIceCut + (iceAxis.y > max(iceAxis.x, iceAxis.z) ? vIce.xz : iceAxis.x > iceAxis.z ? vIce.zy : vIce.xy);
vec4 grain = texture2D(iceMottle, icePlan / 5.0) - 0.5;
vec4 drift = texture2D(iceMottle, icePlan / 31.0) - 0.5;
vec4 split = texture2D(iceCrags, icePlan / 62.0 + 0.04 * drift.ba);
vec4 chip = texture2D(iceCrags, icePlan.yx / 19.0 + 0.02 * grain.ba);
float blur = fwidth(icePlan.x) + fwidth(icePlan.y);
float crack = 1.0 - smoothstep(0.0, 0.07 + 0.05 * blur, split.a + 0.05 * grain.b);
float vein = (1.0 - smoothstep(0.0, 0.12, chip.a)) * (1.0 - smoothstep(0.15, 0.7, blur));

// Snow lies where it can, and caps the top. In the shade it has the sky's light.
float cap = smoothstep(0.2, 0.5, vIceHeight) * step(-0.1, iceFace.y);
float snow = smoothstep(0.5, 0.62, iceFace.y + 0.55 * cap + 0.5 * drift.b + 0.4 * grain.a);

// Old ice lies in bands, and the sun gets some metres into it.
float band = sin(1.1 * vIce.y + 5.0 * drift.a + vIceCut);
float through = pow(max(0.0, dot(normal, normalize(vViewPosition))), 1.6);
diffuseColor.rgb *= (0.92 + 0.5 * grain.b + 0.35 * (chip.b - 0.5)) * (1.0 + 0.1 * band) * (1.0 - 0.3 * vein);
diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.66, 0.72, 0.8) * (0.95 + 0.3 * grain.b), snow);
roughnessFactor = mix(roughnessFactor + 0.4 * vein, 0.95, snow);
float cloudy = max(0.2, 0.75 + 1.2 * drift.b + 0.2 * band + 0.9 * (chip.b - 0.5) + 0.9 * grain.b - 0.35 * vein);
vec3 inner = vec3(0.1, 0.3, 0.34) * through * cloudy + vec3(0.3, 0.75, 0.78) * crack;
totalEmissiveRadiance += mix(iceLight * inner, vec3(0.28, 0.36, 0.46), snow);
normal = normalize(normal + vec3(0.35 * grain.xy + 0.6 * (chip.xy - 0.5), 0.0) * (1.0 - 0.6 * snow));`;

/** Ice with grain, cracks and snow, lit from inside. All blocks share one program. */
export class IceMaterial extends MeshStandardMaterial {
  constructor(
    colour: number,
    /** How much of the light inside comes out. */
    readonly light: number,
  ) {
    super({
      color: colour,
      roughness: 0.24,
      metalness: 0.035,
      envMapIntensity: 0.9,
      flatShading: true,
      vertexColors: true,
    });
    allowBatching(this);
  }

  override customProgramCacheKey(): string {
    return 'ice';
  }

  override onBeforeCompile(shader: WebGLProgramParametersWithUniforms): void {
    const varyings = 'varying vec3 vIce, vIceFace;\nvarying float vIceCut, vIceHeight;';
    Object.assign(shader.uniforms, {
      iceMottle: { value: mottleTexture() },
      iceCrags: { value: cragTexture() },
      iceLight: { value: this.light },
    });
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { after: '#include <common>', put: varyings },
      { after: '#include <begin_vertex>', put: VERTEX },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      {
        after: '#include <common>',
        put: `uniform sampler2D iceMottle, iceCrags;\nuniform float iceLight;\n${varyings}`,
      },
      { replace: '#include <normal_fragment_maps>', put: LOOK },
    );
  }
}
