import { MeshLambertMaterial, Vector3, type WebGLProgramParametersWithUniforms } from 'three';
import { patchShader } from '../../../models/kit/patch-shader';
import { FINISH_TEXTURE } from './finish-texture';

export type Finish = 'bricks' | 'tiles' | 'plates';

/** Which channel of the texture; metres to one repeat of it; how much wider than its part it is drawn, m. */
const FINISHES: Record<Finish, { channel: Vector3; repeat: number; overlap: number }> = {
  // The panels of a wall stand apart so that they can fall; drawn that way, daylight would scratch through the joints.
  bricks: { channel: new Vector3(1, 0, 0), repeat: 4.8, overlap: 0.04 },
  tiles: { channel: new Vector3(0, 1, 0), repeat: 4.4, overlap: 0 },
  plates: { channel: new Vector3(0, 0, 1), repeat: 8, overlap: 0 },
};

const MASONRY = new Set(['wall', 'column', 'gable']);
const PLATED = new Set(
  'foundation wall back booth roof deck platform gate hatch hullPlate bow bridge funnel turret'.split(' '),
);

/** It follows from kind and tag alone, so a captured structure gets it back when it is rebuilt. */
export function finishOf(kind: string, tag: string, isBox: boolean): Finish | undefined {
  if (kind === 'house') return tag === 'roof' ? 'tiles' : MASONRY.has(tag) ? 'bricks' : undefined;
  return isBox && kind !== 'coop' && PLATED.has(tag) ? 'plates' : undefined;
}

/** The pattern is laid out in metres from a corner of the part, so it stays the same however the part is drawn. */
const VERTEX = `
#ifdef USE_INSTANCING
  mat4 part = instanceMatrix;
#else
  mat4 part = modelMatrix;
#endif
vec3 partSize = max(vec3(length(part[0].xyz), length(part[1].xyz), length(part[2].xyz)), 0.001);
// Only panels as long as a bay have joints; any other would lie in its neighbour's plane and flicker.
transformed.xz *= 1.0 + finishOverlap * step(abs(partSize.xz - 4.0), vec2(1.0)) / partSize.xz;
vec3 metres = (position + 0.5) * partSize;
vec3 face = abs(normal);
vFinish = (face.y > 0.5 ? metres.zx : face.x > 0.5 ? metres.zy : metres.xy) / finishRepeat;`;

/** A plain colour with a pattern of light and shade in it. All finishes share one program. */
export class FinishedMaterial extends MeshLambertMaterial {
  finish: Finish = 'plates';

  override copy(source: FinishedMaterial): this {
    this.finish = source.finish;
    return super.copy(source);
  }

  override customProgramCacheKey(): string {
    return 'korvant-finish';
  }

  override onBeforeCompile(shader: WebGLProgramParametersWithUniforms): void {
    const { channel, repeat, overlap } = FINISHES[this.finish];
    Object.assign(shader.uniforms, {
      finishes: { value: FINISH_TEXTURE },
      finishChannel: { value: channel },
      finishRepeat: { value: repeat },
      finishOverlap: { value: overlap },
    });
    shader.vertexShader = `uniform float finishRepeat;\nuniform float finishOverlap;\nvarying vec2 vFinish;
${patchShader(shader.vertexShader, { after: '#include <begin_vertex>', put: VERTEX })}`;
    const shade = 'diffuseColor.rgb *= 2.0 * dot(texture2D(finishes, vFinish).rgb, finishChannel);';
    shader.fragmentShader = `uniform sampler2D finishes;\nuniform vec3 finishChannel;\nvarying vec2 vFinish;
${patchShader(shader.fragmentShader, { after: '#include <color_fragment>', put: shade })}`;
  }
}
