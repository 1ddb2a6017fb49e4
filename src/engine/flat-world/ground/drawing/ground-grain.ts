import { type Matrix4, type MeshLambertMaterial, ShaderChunk, type Texture, type Vector3 } from 'three';
import { patchShader } from '../../../../models/kit/patch-shader';
import { GROUND_PARS, GROUND_SKY, GROUND_SUN, GROUND_SURFACE } from './ground-shader';
import type { LandMap } from './land-map';
import { cragTexture, mottleTexture } from './land-patterns';
import type { ShadeMap } from './shade-map';

/** What the ground is drawn from besides its triangles. */
export interface GroundLook {
  /** Speckles the ground where its `groundRoughness` asks for it. */
  readonly grain: Texture;
  readonly land: LandMap;
  readonly shade: ShadeMap;
  /** From the map into the frame of the player's tank, which shades the ground below it. */
  readonly tankFrame: Matrix4;
}

const SUN_IS_READ = 'getDirectionalLightInfo( directionalLight, directLight );';

/**
 * Makes turf, sand, rock, snow and road of a plain material. Nothing is drawn within the hole: x and z of its middle,
 * and its radius. The material's define `GROUND_FINE` adds the finest patterns, `GROUND_HOLE` allows for the hole.
 */
export function applyGroundGrain<M extends MeshLambertMaterial>(material: M, look: GroundLook, hole: Vector3): M {
  const { grain, land, shade, tankFrame } = look;
  material.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, {
      groundGrain: { value: grain },
      groundHole: { value: hole },
      groundMottle: { value: mottleTexture() },
      groundCrags: { value: cragTexture() },
      groundShade: { value: shade.texture },
      groundPaint: { value: land.paint },
      groundCover: { value: land.cover },
      groundForm: { value: land.form },
      groundFrame: { value: land.frame },
      groundSize: { value: shade.size },
      tankFrame: { value: tankFrame },
    });
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { after: '#include <common>', put: 'attribute float groundRoughness;\nvarying vec4 vGround;' },
      {
        after: '#include <project_vertex>',
        put: 'vGround = vec4( ( modelMatrix * vec4( transformed, 1.0 ) ).xyz, groundRoughness );',
      },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { after: '#include <common>', put: GROUND_PARS },
      { replace: '#include <normal_fragment_maps>', put: GROUND_SURFACE },
      {
        replace: '#include <lights_fragment_begin>',
        put: patchShader(ShaderChunk.lights_fragment_begin, { after: SUN_IS_READ, put: GROUND_SUN }),
      },
      { replace: '#include <aomap_fragment>', put: GROUND_SKY },
    );
  };
  material.customProgramCacheKey = () => 'world-ground-grain-v6';
  return material;
}
