import type { Material } from 'three';

/**
 * Darkens each part of a tree towards its lower end: crowns gain volume, and trunks stand in their own shade. The mean
 * stays as it is, so that a tree which begins to fall and draws itself doesn't change its colour.
 */
export function shadeCrowns<M extends Material>(material: M): M {
  material.onBeforeCompile = (shader) => {
    shader.vertexShader = shader.vertexShader
      .replace('#include <common>', '#include <common>\nvarying float vCrownLight;')
      .replace('#include <begin_vertex>', '#include <begin_vertex>\nvCrownLight = 1.0 + 0.44 * position.y;');
    shader.fragmentShader = shader.fragmentShader
      .replace('#include <common>', '#include <common>\nvarying float vCrownLight;')
      .replace('#include <color_fragment>', '#include <color_fragment>\ndiffuseColor.rgb *= vCrownLight;');
  };
  material.customProgramCacheKey = () => 'crown-shade';
  return material;
}
