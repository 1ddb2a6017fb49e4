import { type Camera, type Material, Vector3 } from 'three';

/** Each part fades as a whole, by how near its upright cylinder comes to the line of sight: holes would leave shreds. */
const JUDGE = /* glsl */ `
  mat4 placed = modelMatrix;
  #ifdef USE_INSTANCING
    placed *= instanceMatrix;
  #endif
  vec3 middle = placed[3].xyz - cameraPosition;
  vec3 extent = 0.5 * sqrt(placed[0].xyz * placed[0].xyz + placed[1].xyz * placed[1].xyz + placed[2].xyz * placed[2].xyz);
  float reach = max(length(gapWay.xz), 0.001);
  float along = dot(middle.xz, gapWay.xz) / reach;
  vec3 aside = middle - gapWay * clamp(along / reach, 0.0, 1.0);
  float apart = max(length(aside.xz) - max(extent.x, extent.z), abs(aside.y) - extent.y - 2.0);
  // Trees beside and before the subject stay: the driver has to see what he runs into.
  float isBehind = reach < 1.0 ? 1.0 : 1.0 - smoothstep(reach - 2.0, reach - 1.0, along);
  vGone = isBehind * (1.0 - smoothstep(2.0, 2.8, apart));
`;

const THIN_OUT = /* glsl */ `
  if (vGone > fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))))) discard;
`;

/** Fades out the trees between the camera and the tank: the camera rides at the height of their crowns. */
export class SightGap {
  /** From the camera to its subject, m. */
  private readonly way = { value: new Vector3() };

  /** For a material that was not drawn yet. */
  cut(material: Material): void {
    const { onBeforeCompile } = material;
    const key = material.customProgramCacheKey();
    material.onBeforeCompile = (shader, renderer) => {
      onBeforeCompile.call(material, shader, renderer);
      shader.uniforms.gapWay = this.way;
      shader.vertexShader = shader.vertexShader
        .replace('#include <common>', '#include <common>\nuniform vec3 gapWay;\nvarying float vGone;')
        .replace('#include <project_vertex>', `#include <project_vertex>${JUDGE}`);
      shader.fragmentShader = shader.fragmentShader
        .replace('#include <common>', '#include <common>\nvarying float vGone;')
        .replace('#include <clipping_planes_fragment>', `#include <clipping_planes_fragment>${THIN_OUT}`);
    };
    material.customProgramCacheKey = () => `${key} sight-gap`;
  }

  /** Without a subject only what almost touches the camera gives way. */
  open({ position }: Camera, subject = position): void {
    this.way.value.subVectors(subject, position);
  }
}
