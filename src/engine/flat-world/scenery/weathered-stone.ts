import { MeshLambertMaterial } from 'three';
import { editShaders } from '../../../models/kit/patch-shader';
import { mottleTexture } from '../ground/drawing/land-patterns';

/** Each face is seen along the axis that it faces most. */
const UNFOLD = /* glsl */ `
vec3 facing = abs( normal );
vStone = facing.x > max( facing.y, facing.z ) ? position.yz : facing.y > facing.z ? position.zx : position.xy;
`;

/** Veins, grit and lichen in the stone's own frame, so that they roll with it. */
const WEATHERING = /* glsl */ `
vec4 veins = texture2D( stoneMottle, 0.55 * vStone ) - 0.5;
vec4 specks = texture2D( stoneMottle, 1.9 * vStone.yx ) - 0.5;
diffuseColor.rgb *= vec3( 0.98, 1.08, 1.14 ) * ( 1.1 + 0.7 * veins.b + 0.45 * specks.a );
diffuseColor.rgb = mix( diffuseColor.rgb, vec3( 0.24, 0.3, 0.13 ), 0.7 * smoothstep( 0.08, 0.13, veins.a + 0.6 * specks.b ) );
normal = normalize( normal + vec3( 0.45 * veins.xy + 0.2 * specks.xy, 0.0 ) );
`;

/** For a form about 1 across whose faces have normals of their own. */
export function weatheredStone(colour: number): MeshLambertMaterial {
  const material = new MeshLambertMaterial({ color: colour, flatShading: true });
  return editShaders(material, 'weathered-stone', {
    uniforms: () => ({ stoneMottle: { value: mottleTexture() } }),
    vertex: [
      { after: '#include <common>', put: 'varying vec2 vStone;' },
      { after: '#include <begin_vertex>', put: UNFOLD },
    ],
    fragment: [
      { after: '#include <common>', put: 'uniform sampler2D stoneMottle;\nvarying vec2 vStone;' },
      { replace: '#include <normal_fragment_maps>', put: WEATHERING },
    ],
  });
}
