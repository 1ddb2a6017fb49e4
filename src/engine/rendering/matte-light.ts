import { type Scene, ShaderChunk, ShaderLib } from 'three';
import { patchShader } from '../../models/kit/patch-shader';

/** Linear red, green and blue; a light may exceed 1. */
type Rgb = readonly [number, number, number];

/** Distance tints matte surfaces, with or without fog; the machines on them stay clear. */
export interface Haze {
  colour: Rgb;
  /** The share of its colour in what is very far, 0..1. */
  strength: number;
  /** Where it begins, and over what further distance it gains 63 % of its strength, m. */
  start: number;
  depth: number;
}

/** How a scene lights its Lambert materials beyond its lamps. What is left out is neutral. */
export interface MatteLight {
  /** An even light from all sides. */
  sky?: Rgb;
  /** Factor on the lamps' direct light. */
  sun?: Rgb;
  haze?: Haze;
}

const NONE: Rgb = [0, 0, 0];
const FULL: Rgb = [1, 1, 1];
const CLEAR_AIR: Haze = { colour: NONE, strength: 0, start: 0, depth: 1 };
const NEUTRAL: MatteLight = {};

// three copies a shader's uniforms for each material, but not typed arrays: one write reaches all materials.
const uniforms = {
  matteSky: { value: new Float32Array(NONE) },
  matteSun: { value: new Float32Array(FULL) },
  hazeColour: { value: new Float32Array(NONE) },
  /** Strength, start and depth. */
  hazeReach: { value: new Float32Array([0, 0, 1]) },
};

const HAZE = /* glsl */ `
outgoingLight = mix( outgoingLight, hazeColour, hazeReach.x * ( 1.0 - exp( - max( 0.0, vViewPosition.z - hazeReach.y ) / hazeReach.z ) ) );`;

/** The record is read for every frame, so its owner may change it at any time. */
export function setMatteLight(scene: Scene, light: MatteLight): void {
  scene.onBeforeRender = () => upload(light);
  scene.onAfterRender = () => upload(NEUTRAL);
}

/** For a replay's copy of a scene. */
export function shareMatteLight(from: Scene, to: Scene): void {
  to.onBeforeRender = from.onBeforeRender;
  to.onAfterRender = from.onAfterRender;
}

/**
 * Once, before the first shader is compiled. The environment map is made for metal and paint: on Lambert materials
 * (land, trees, houses) three would add all of it to the sun and burn them out, at the price of several texture reads
 * for every pixel of ground. They take their scene's matte light instead.
 */
export function installMatteLight(): void {
  const { lambert } = ShaderLib;
  if ('matteSky' in lambert.uniforms) return;
  Object.assign(lambert.uniforms, uniforms);
  const withoutEnvironment = patchShader(ShaderChunk.lights_fragment_maps, {
    replace: 'getIBLIrradiance( geometryNormal )',
    put: 'vec3( 0.0 )',
  });
  lambert.fragmentShader = patchShader(
    lambert.fragmentShader,
    { before: 'uniform vec3 diffuse;', put: 'uniform vec3 matteSky, matteSun, hazeColour, hazeReach;' },
    { replace: '#include <lights_fragment_maps>', put: `${withoutEnvironment}\nirradiance += matteSky;` },
    { after: '#include <lights_fragment_end>', put: 'reflectedLight.directDiffuse *= matteSun;' },
    { after: '#include <envmap_fragment>', put: HAZE },
  );
}

function upload({ sky = NONE, sun = FULL, haze = CLEAR_AIR }: MatteLight): void {
  uniforms.matteSky.value.set(sky);
  uniforms.matteSun.value.set(sun);
  uniforms.hazeColour.value.set(haze.colour);
  uniforms.hazeReach.value.set([haze.strength, haze.start, haze.depth]);
}
