/*
 * Builds the material that paints the planet's membrane, once for the whole sphere and once for
 * the fine cap in a window. A compact planet gets a plain `LivingGround`. Otherwise three pieces
 * of GLSL run in turn after the base colour: membrane, then the caller's tint, then districts,
 * each working on the `diffuseColor` the last one left.
 */
import { Color, type IUniform, MeshStandardMaterial, type Vector3 } from 'three';
import { editShaders } from '../../../../models/kit/patch-shader';
import { CELL_PALETTE } from '../../../cell-creatures';
import type { BarePlanet } from '../../surface/bare-planet';
import { LivingGround } from './ground-finish';

/** Where the fine cap is drawn in place of the whole membrane. The shaders read `normal` live. */
export interface GroundWindow {
  /**
   * The uniform holds this same vector, so the window is moved by changing it in place.
   */
  readonly normal: Vector3;
  /**
   * Cosine of the cap's angle from its middle, so a greater value means a smaller cap. It goes
   * into the uniform as a plain number.
   */
  readonly cos: number;
}

/** A statement that may change `diffuseColor` by `membranePoint`, and what it needs. */
export interface GroundTint {
  shaderUniforms(): Record<string, IUniform>;
  shaderDeclarations(): string;
  /**
   * Runs in the same scope as the membrane code, so it may read `direction` and `height` but must
   * not declare these names again, nor `q`, `grain`, `fold` or `lipid`.
   */
  shaderFragment(): string;
}

/**
 * `DISTRICTS` is a define set with the material. GLSL allows no array of length 0, so there must
 * be at least one district.
 */
const DECLARATIONS = /* glsl */ `
uniform vec3 windowNormal;
uniform float windowCos;
uniform float isGlobal;
uniform float baseRadius;
uniform vec3 districtNormals[DISTRICTS];
uniform float districtRadii[DISTRICTS];
uniform vec3 districtColours[DISTRICTS];`;

/**
 * The whole membrane drops what lies inside the window and the cap drops what lies outside, so no
 * direction is drawn twice.
 */
const MEMBRANE = /* glsl */ `
vec3 direction = normalize(membranePoint);
if ((dot(direction, windowNormal) > windowCos) == (isGlobal > 0.5)) discard;
vec3 q = direction * 170.0;
float grain = sin(1.7 * q.x + sin(2.1 * q.y)) * sin(1.5 * q.z + 0.7 * q.y);
float fold = sin(0.16 * q.x + 1.8 * sin(0.18 * q.z) + sin(0.12 * q.y));
float lipid = smoothstep(0.80, 0.97, sin(2.7 * q.x) * sin(2.4 * q.z + q.y));
diffuseColor.rgb = mix(diffuseColor.rgb * (0.88 + 0.08 * grain + 0.10 * fold), vec3(0.65, 0.64, 0.39), 0.14 * lipid);
float height = length(membranePoint) - baseRadius;
diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.45, 0.52, 0.30), 0.3 * smoothstep(8.0, 50.0, height));
diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.12, 0.29, 0.27), 0.3 * smoothstep(3.0, 34.0, -height));`;

/**
 * A district of radius 100 tints at 0.6 out to 72, at 0.3 by 86 and not at all from 100. The clamp
 * keeps `acos` defined when rounding lifts the dot product past 1.
 */
const DISTRICTS = /* glsl */ `
for (int i = 0; i < DISTRICTS; i++) {
  float arc = acos(clamp(dot(direction, districtNormals[i]), -1.0, 1.0)) * baseRadius;
  float fade = 1.0 - smoothstep(0.72 * districtRadii[i], districtRadii[i], arc);
  diffuseColor.rgb = mix(diffuseColor.rgb, districtColours[i], 0.6 * fade);
}`;

/** Of the whole membrane, or of the cap under the tank. On the detailed planet the two share every direction out. */
export function cellTerrainMaterial(
  { terrain, locations: { locations: districts } }: BarePlanet,
  window: GroundWindow,
  isGlobal: boolean,
  biogeography: GroundTint,
): MeshStandardMaterial {
  if (terrain.compact) return new LivingGround();
  const material = new MeshStandardMaterial({
    color: CELL_PALETTE.membrane,
    roughness: 0.61,
    emissive: 0x123731,
    emissiveIntensity: 0.16,
  });
  // The existing defines are kept because three's standard material brings its own.
  material.defines = { ...material.defines, DISTRICTS: districts.length };
  // Both stages must declare the varying alike, so they share one edit.
  const point = { before: 'void main()', put: 'varying vec3 membranePoint;' };
  return editShaders(material, isGlobal ? 'cell-terrain-global' : 'cell-terrain-local', {
    uniforms: () => ({
      ...biogeography.shaderUniforms(),
      windowNormal: { value: window.normal },
      windowCos: { value: window.cos },
      isGlobal: { value: Number(isGlobal) },
      baseRadius: { value: terrain.radius },
      districtNormals: { value: districts.map(({ normal }) => normal) },
      districtRadii: { value: districts.map((district) => district.radius) },
      districtColours: { value: districts.map(({ color }) => new Color(color)) },
    }),
    vertex: [point, { after: '#include <begin_vertex>', put: 'membranePoint = position;' }],
    fragment: [
      point,
      { before: 'void main()', put: `${DECLARATIONS}\n${biogeography.shaderDeclarations()}` },
      { after: '#include <color_fragment>', put: `${MEMBRANE}\n${biogeography.shaderFragment()}\n${DISTRICTS}` },
    ],
  });
}
