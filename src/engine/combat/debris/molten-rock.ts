import {
  BoxGeometry,
  type BufferGeometry,
  Color,
  type ColorRepresentation,
  MeshStandardMaterial,
  Vector3,
  type WebGLProgramParametersWithUniforms,
} from 'three';
import { allowBatching } from '../../../models/kit/allow-batching';
import { patchShader } from '../../../models/kit/patch-shader';
import { cragTexture } from '../../flat-world/ground/drawing/land-patterns';

/** The fire in a block is its colour: at full heat it is all melt, later only the cracks glow, and last none. */
const CRUST = /* glsl */ `
  vec3 fire = diffuseColor.rgb;
  vec4 crag = texture2D(emissiveMap, 0.3 * vEmissiveMapUv + 0.1 * vFace);
  float crack = 1.0 - smoothstep(0.0, 0.22 + 3.2 * fire.g, crag.a);
  diffuseColor.rgb = crust * (0.5 + crag.b) * (1.0 - crack);
  totalEmissiveRadiance *= fire * crack * vec3(1.1, 0.5 + 5.0 * crack * crack, 1.0);`;

const BASALT = 0x403838;

/** Rock, or what was flesh, with fire in its cracks; for boxes. Tone mapping would turn the hot ones pink. */
export class MoltenRock extends MeshStandardMaterial {
  private readonly crust: Color;

  constructor(fire: ColorRepresentation = 0xffffff, crust: ColorRepresentation = BASALT) {
    super({ color: fire, emissive: 0xff681c, roughness: 0.92, metalness: 0.06, toneMapped: false });
    this.emissiveMap = cragTexture();
    this.crust = new Color(crust);
    allowBatching(this);
  }

  override onBeforeCompile(shader: WebGLProgramParametersWithUniforms): void {
    shader.uniforms.crust = { value: this.crust };
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { after: '#include <common>', put: 'varying float vFace;' },
      { after: '#include <begin_vertex>', put: 'vFace = dot(normal, vec3(1.0, 2.6, 4.1));' },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { after: '#include <common>', put: 'uniform vec3 crust;\nvarying float vFace;' },
      { replace: '#include <emissivemap_fragment>', put: CRUST },
    );
  }
}

/** A block of about the unit cube, with broken corners and no two faces alike. */
export function chippedBlock(): BufferGeometry {
  const geometry = new BoxGeometry(1, 1, 1, 2, 2, 2).toNonIndexed();
  const places = geometry.getAttribute('position');
  const place = new Vector3();
  for (let index = 0; index < places.count; index++) {
    const { x, y, z } = place.fromBufferAttribute(places, index);
    const chip = 0.5 + 0.5 * Math.sin(17 * x + 29 * y + 43 * z + 1);
    place.multiplyScalar(1 - place.lengthSq() * (0.1 + 0.42 * chip));
    // Sheared, so that it never stands square however it is turned about the vertical.
    places.setXYZ(index, place.x + 0.2 * place.y, place.y - 0.22 * place.z, place.z + 0.12 * place.x);
  }
  geometry.computeVertexNormals();
  return geometry;
}
