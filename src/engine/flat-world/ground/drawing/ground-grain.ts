import {
  type Matrix4,
  type MeshLambertMaterial,
  ShaderChunk,
  type Texture,
  Vector2,
  type Vector3,
  type WebGLProgramParametersWithUniforms,
} from 'three';
import { patchShader } from '../../../../models/kit/patch-shader';
import type { Fields } from './fields';
import {
  GROUND_PARS,
  GROUND_SKY,
  GROUND_SUN,
  GROUND_SURFACE,
  GROUND_VERTEX,
  GROUND_VERTEX_PARS,
} from './ground-shader';
import type { LandMap } from './land-map';
import { cragTexture, mottleTexture } from './land-patterns';
import { FLAT_SPACE, type MapSpace } from './map-space';
import type { ShadeMap } from './shade-map';

/** What the ground is drawn from besides its triangles. */
export interface GroundLook {
  /** Speckles the ground where its `groundRoughness` asks for it. */
  readonly grain: Texture;
  readonly land: LandMap;
  readonly shade: ShadeMap;
  readonly fields: Fields;
  /** From the map into the frame of the player's tank, which shades the ground below it. */
  readonly tankFrame: Matrix4;
}

const SUN_IS_READ = 'getDirectionalLightInfo( directionalLight, directLight );';

/** No deep ground is drawn in the hole once the material defines `GROUND_HOLE`: x and z of its middle, its radius. */
export function applyGroundGrain<M extends MeshLambertMaterial>(material: M, look: GroundLook, hole: Vector3): M {
  material.onBeforeCompile = (shader) => {
    shader.uniforms.groundHole = { value: hole };
    patchGround(shader, look, FLAT_SPACE);
  };
  material.customProgramCacheKey = () => 'world-ground-grain-v6';
  return material;
}

/** Makes turf, sand, rock, snow and road of a Lambert shader. The define `GROUND_FINE` adds the finest patterns. */
export function patchGround(shader: WebGLProgramParametersWithUniforms, look: GroundLook, space: MapSpace): void {
  const { grain, land, shade, fields, tankFrame } = look;
  Object.assign(shader.uniforms, {
    groundGrain: { value: grain },
    groundMottle: { value: mottleTexture() },
    groundCrags: { value: cragTexture() },
    groundShade: { value: shade.texture },
    groundPaint: { value: land.paint },
    groundCover: { value: land.cover },
    groundForm: { value: land.form },
    groundFrame: { value: land.frame },
    groundSize: { value: shade.size },
    shadeScale: { value: new Vector2(1 / shade.size.x, 1 / shade.size.y) },
    fieldCrops: { value: fields.texture },
    tankFrame: { value: tankFrame },
  });
  shader.vertexShader = patchShader(
    shader.vertexShader,
    { after: '#include <common>', put: space.glsl + GROUND_VERTEX_PARS },
    { after: '#include <project_vertex>', put: GROUND_VERTEX },
  );
  shader.fragmentShader = patchShader(
    shader.fragmentShader,
    { after: '#include <common>', put: space.glsl + GROUND_PARS },
    { replace: '#include <normal_fragment_maps>', put: GROUND_SURFACE },
    {
      replace: '#include <lights_fragment_begin>',
      put: patchShader(ShaderChunk.lights_fragment_begin, { after: SUN_IS_READ, put: GROUND_SUN }),
    },
    { replace: '#include <aomap_fragment>', put: GROUND_SKY },
  );
}
