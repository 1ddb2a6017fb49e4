/** How a stalk sways: once for the shader that draws it, once for the rounds that must meet it there. */

import { type BufferAttribute, type Material, MeshDepthMaterial, RGBADepthPacking } from 'three';
import { clamp } from '../../../../math/scalars';
import { patchShader } from '../../../../models/kit/patch-shader';
import { PULSE_GLSL, type TissueWaves } from './tissue-waves';

/** In the plant's own space, m: it is anchored up to `foot`, and sways fully `bend` above that. */
const STALK = { foot: 0.45, bend: 4 };

/** In the plant's own space, m: no vertex sways farther. */
export const SWAY_REACH = 0.9;
/** A slow swing at the plant's own pace, a quick tremor, and the shake of a passing wave: m, rad/s and rad. */
const ALONG_X = { swing: 0.27, rate: 0.83, lag: 1, shift: 0, tremor: 0.095, quick: 1.41, quickLag: 1.7, shake: 0.21 };
const ALONG_Z = { swing: 0.19, rate: 0.59, lag: 0.73, shift: 0.7, tremor: 0.07, quick: 1.13, quickLag: 1, shake: 0.17 };
type Swing = typeof ALONG_X;

function swingAt(
  { swing, rate, lag, shift, tremor, quick, quickLag }: Swing,
  time: number,
  phase: number,
  pace: number,
) {
  return (
    swing * Math.sin(rate * pace * time + lag * phase + shift) + tremor * Math.sin(quick * time + quickLag * phase)
  );
}

function swingGlsl({ swing, rate, lag, shift, tremor, quick, quickLag }: Swing): string {
  return `${swing} * sin(${rate} * pace * cellLifeTime + float(${lag}) * phase + float(${shift}))
    + ${tremor} * sin(${quick} * cellLifeTime + float(${quickLag}) * phase)`;
}

const DECLARATIONS = `attribute vec2 cellLifePhase;\nvarying float vCellLifePulse;\n${PULSE_GLSL}`;

const SWAY = /* glsl */ `
float phase = cellLifePhase.x;
float pace = cellLifePhase.y;
float give = clamp((position.y - ${STALK.foot}) / float(${STALK.bend}), 0.0, 1.0);
vCellLifePulse = cellLifePulseAt((modelMatrix * instanceMatrix[3]).xyz);
transformed.x += give * give * (${swingGlsl(ALONG_X)} + ${ALONG_X.shake} * vCellLifePulse * sin(phase));
transformed.z += give * give * (${swingGlsl(ALONG_Z)} + ${ALONG_Z.shake} * vCellLifePulse * cos(phase));`;

const GLOW = 'totalEmissiveRadiance += vec3(0.3, 0.6, 0.43) * 0.38 * vCellLifePulse;';

export function swayVertices(
  { time, phase, pace, pulse }: Record<'time' | 'phase' | 'pace' | 'pulse', number>,
  rest: BufferAttribute,
  out: BufferAttribute,
): void {
  const x = swingAt(ALONG_X, time, phase, pace) + ALONG_X.shake * pulse * Math.sin(phase);
  const z = swingAt(ALONG_Z, time, phase, pace) + ALONG_Z.shake * pulse * Math.cos(phase);
  for (let vertex = 0; vertex < rest.count; vertex++) {
    const y = rest.getY(vertex);
    const weight = clamp((y - STALK.foot) / STALK.bend, 0, 1) ** 2;
    out.setXYZ(vertex, rest.getX(vertex) + weight * x, y, rest.getZ(vertex) + weight * z);
  }
}

/** A copy of a plant's material that sways and glows; without one, the material for its shadow. */
export function patchMaterial(waves: TissueWaves, source?: Material): Material {
  const material = source?.clone() ?? new MeshDepthMaterial({ depthPacking: RGBADepthPacking });
  material.onBeforeCompile = (shader, renderer) => {
    source?.onBeforeCompile(shader, renderer);
    Object.assign(shader.uniforms, waves.uniforms);
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { after: '#include <common>', put: DECLARATIONS },
      { after: '#include <begin_vertex>', put: SWAY },
    );
    if (!source) return;
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { after: '#include <common>', put: 'varying float vCellLifePulse;' },
      { after: '#include <emissivemap_fragment>', put: GLOW },
    );
  };
  material.customProgramCacheKey = () => (source ? 'cell-life-tissue-v1' : 'cell-life-depth-v1');
  return material;
}
