/*
 * Adapts the engine's plant shader to this planet by patching both stages: the vertex stage
 * flattens and tints, and passes the sunlight on to the fragment stage.
 */
import type { PlantFinish } from '../../../../../engine/library';
import { patchShader } from '../../../../../models/kit/patch-shader';
import { DAPPLE, type LivingGround } from '../ground-finish';

const VARYING = 'varying float vSunPatch;\n';

/**
 * Height is 8% within 3.5 m of the tank and full from 6.5 m. `step` limits the turf tint to dyes
 * at least as green as red.
 */
const DRESS = /* glsl */ `
transformed.y *= 0.08 + 0.92 * smoothstep(3.5, 6.5, distance(foot, groundTank));
dye *= mix(vec3(1.0), turfTint(foot), isTurf * step(dye.r, dye.g));
vSunPatch = sunPatch(foot);`;

/** The planet's plants lie down under the tank and stand in its dappled light; turf takes the ground's tints too. */
export function plantFinish(ground: LivingGround['live'], isTurf: boolean): PlantFinish {
  return {
    key: 'cell-planet',
    patch(shader) {
      // The ground's uniform objects are shared, not copied, so their later values arrive here
      // too.
      Object.assign(shader.uniforms, ground, { isTurf: { value: Number(isTurf) } });
      shader.vertexShader = patchShader(
        shader.vertexShader,
        { before: 'void main()', put: `${VARYING}uniform vec3 groundTank;\nuniform float isTurf;\n${DAPPLE}` },
        { before: '#include <project_vertex>', put: DRESS },
      );
      shader.fragmentShader = patchShader(
        shader.fragmentShader,
        { before: 'void main()', put: VARYING },
        { after: '#include <lights_fragment_end>', put: 'reflectedLight.directDiffuse *= vSunPatch;' },
      );
    },
  };
}
