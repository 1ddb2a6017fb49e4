import { MeshStandardMaterial, type WebGLProgramParametersWithUniforms } from 'three';
import { cragTexture, patchShader } from '../../../engine/library';

/** The fire in a block is its colour: at full heat it is all melt, later only the cracks glow, and last none. */
const CRUST = /* glsl */ `
  vec3 fire = diffuseColor.rgb;
  vec4 crag = texture2D(emissiveMap, 0.3 * vEmissiveMapUv + 0.1 * vFace);
  float crack = 1.0 - smoothstep(0.0, 0.22 + 2.2 * fire.g, crag.a);
  diffuseColor.rgb = vec3(0.05, 0.04, 0.04) * (0.5 + crag.b) * (1.0 - crack);
  totalEmissiveRadiance *= fire * crack * vec3(1.1, 0.5 + 5.0 * crack * crack, 1.0);`;

/** Basalt with fire in its cracks, for boxes. Tone mapping would turn the hot ones pink. */
export class MoltenRock extends MeshStandardMaterial {
  constructor(fire = 0xffffff) {
    super({ color: fire, emissive: 0xff681c, roughness: 0.92, metalness: 0.06, toneMapped: false });
    this.emissiveMap = cragTexture();
  }

  override onBeforeCompile(shader: WebGLProgramParametersWithUniforms): void {
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { after: '#include <common>', put: 'varying float vFace;' },
      { after: '#include <begin_vertex>', put: 'vFace = dot(normal, vec3(1.0, 2.6, 4.1));' },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { after: '#include <common>', put: 'varying float vFace;' },
      { replace: '#include <emissivemap_fragment>', put: CRUST },
    );
  }
}
