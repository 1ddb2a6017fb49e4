import { MeshLambertMaterial } from 'three';
import { mottleTexture } from '../ground/drawing/land-patterns';

/** Veins, grit and lichen in the stone's own frame, so that they roll with it. */
const WEATHERING = /* glsl */ `
vec4 veins = texture2D( stoneMottle, 0.5 * vStone.xy + 0.37 * vStone.z ) - 0.5;
vec4 specks = texture2D( stoneMottle, 1.3 * vStone.zx + vec2( 0.9, -0.7 ) * vStone.y ) - 0.5;
diffuseColor.rgb *= 1.25 + 0.7 * veins.b + 0.45 * specks.a;
diffuseColor.rgb = mix( diffuseColor.rgb, vec3( 0.3, 0.33, 0.14 ), 0.7 * smoothstep( 0.08, 0.13, veins.a + 0.6 * specks.b ) );
normal = normalize( normal + vec3( 0.45 * veins.xy + 0.2 * specks.xy, 0.0 ) );
`;

/** For a form about 1 across. */
export function weatheredStone(colour: number): MeshLambertMaterial {
  const material = new MeshLambertMaterial({ color: colour, flatShading: true });
  material.onBeforeCompile = (shader) => {
    shader.uniforms.stoneMottle = { value: mottleTexture() };
    shader.vertexShader = shader.vertexShader
      .replace('#include <common>', '#include <common>\nvarying vec3 vStone;')
      .replace('#include <begin_vertex>', '#include <begin_vertex>\nvStone = position;');
    shader.fragmentShader = shader.fragmentShader
      .replace('#include <common>', '#include <common>\nuniform sampler2D stoneMottle;\nvarying vec3 vStone;')
      .replace('#include <normal_fragment_maps>', WEATHERING);
  };
  material.customProgramCacheKey = () => 'weathered-stone';
  return material;
}
