import type { IUniform, Material, Vector4 } from 'three';
import { editShaders } from '../../../models/kit/patch-shader';
import type { CellLayout } from '../layout';

export type MembraneUniforms = {
  readonly cellTime: IUniform<number>;
  /** Share of the own DNA. */
  readonly cellHealth: IUniform<number>;
  /** x, z, start time and strength of each. */
  readonly cellWaves: IUniform<Vector4[]>;
};

export const WAVES = 4;

const declarations = ({ x, z, radius }: CellLayout['own']) => `
uniform float cellTime;
uniform float cellHealth;
uniform vec4 cellWaves[${WAVES}];
varying vec3 vGround;
const vec2 OWN = vec2(${x.toFixed(1)}, ${z.toFixed(1)});
const float OWN_RADIUS = ${radius.toFixed(1)};

// A honeycomb, bent out of its order: 0 in the furrows between the membrane's cushions, 0.5 in their middles.
float fromFurrow(vec2 at) {
  const vec2 TILE = vec2(1.0, 1.732);
  at += 0.17 * sin(2.3 * at.yx + 1.7 * sin(1.1 * at)) + 0.4 * sin(0.53 * at.yx);
  vec2 even = mod(at, TILE) - 0.5 * TILE;
  vec2 odd = mod(at - 0.5 * TILE, TILE) - 0.5 * TILE;
  vec2 within = dot(even, even) < dot(odd, odd) ? even : odd;
  // A smooth maximum over the three pairs of sides rounds the corners.
  vec3 sides = vec3(within.x, dot(within, vec2(0.5, 0.866)), dot(within, vec2(-0.5, 0.866)));
  sides *= sides;
  sides *= sides;
  return max(0.5 - pow(dot(sides * sides, sides) + 1e-12, 1.0 / 12.0), 0.0);
}`;

const COLOUR = `
float fromOwn = distance(vGround.xz, OWN);
// Height counts as way, or the pattern would run down the ridge in stripes.
vec2 skin = vec2(vGround.x, vGround.z - vGround.y * clamp(0.2 * (vGround.z + 24.0), -0.8, 0.8));
float inward = fromFurrow(skin / 4.6);
// Far away a furrow is thinner than a pixel, and would flicker.
float sharpness = 1.0 - smoothstep(0.25, 1.6, length(fwidth(skin)));
float furrow = mix(0.2, 1.0 - smoothstep(0.0, 0.075, inward), sharpness);
float cushion = mix(0.7, 1.0 - pow(1.0 - 2.0 * inward, 3.0), sharpness);
diffuseColor.rgb *= mix(vec3(0.55, 0.74, 1.0), vec3(1.08, 1.16, 1.38), cushion);

float injury = 0.0;
for (int wave = 0; wave < ${WAVES}; wave++) {
  float age = cellTime - cellWaves[wave].z;
  if (age < 0.0 || age >= 2.5) continue;
  float behind = 0.35 * (distance(vGround.xz, cellWaves[wave].xy) - 18.0 * age);
  injury += exp(-behind * behind - 1.5 * age) * cellWaves[wave].w;
}
diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.42, 0.07, 0.09), min(0.46, 0.4 * injury));
float nearOwn = 1.0 - smoothstep(OWN_RADIUS + 1.0, OWN_RADIUS + 12.0, fromOwn);
diffuseColor.rgb *= 1.0 - (1.0 - cellHealth) * nearOwn * 0.22;`;

/** The cushions bulge: the light falls on each as on a low dome. */
const BULGE = `
vec3 alongX = dFdx(-vViewPosition);
vec3 alongY = dFdy(-vViewPosition);
vec3 acrossY = cross(alongY, normal);
float area = dot(alongX, acrossY);
vec3 slope = dFdx(cushion) * acrossY + dFdy(cushion) * cross(normal, alongX);
normal = normalize(abs(area) * normal - 0.22 * sharpness * sharpness * sharpness * sign(area) * slope);
// Only now: beside a discarded pixel there are no derivatives.
if (fromOwn < OWN_RADIUS) discard;`;

const LIGHT = `
vec2 ripple = 0.21 * skin + 0.9 * sin(0.13 * skin.yx + vec2(0.23, 0.19) * cellTime);
float net = sin(ripple.x + 1.3 * sin(1.1 * ripple.y + 0.3 * cellTime)) + sin(1.2 * ripple.y + 1.2 * sin(0.9 * ripple.x));
float caustic = exp(-5.0 * net * net);
float grazing = pow(1.0 - saturate(dot(normal, normalize(vViewPosition))), 3.0);
// Seen against the rim light, the full highlight would bleach a quarter of the picture.
outgoingLight -= 0.74 * totalSpecular;
// The lamp's light as the water bends it, a wet sheen, and what glows from below: the living DNA and its wounds.
outgoingLight += diffuseColor.rgb * vec3(0.3, 0.4, 0.42) * caustic;
float beat = smoothstep(0.55, 1.0, sin(0.16 * fromOwn + 0.5 * net - 0.9 * cellTime)) * cellHealth;
outgoingLight += vec3(0.008, 0.04, 0.04) * furrow * (0.6 + 1.6 * caustic + 3.2 * beat);
outgoingLight += vec3(0.018, 0.05, 0.06) * grazing + vec3(0.05, 0.11, 0.05) * nearOwn * nearOwn * cellHealth;
outgoingLight += vec3(0.75, 0.06, 0.07) * min(injury, 1.0);`;

/** By the edge of the drawn ground nothing is left but fog, so no line parts it from the water. */
const EDGE = `
#ifdef USE_FOG
  vec2 outward = abs(vGround.xz);
  float reach = length(max(outward - 96.0, 0.0));
  gl_FragColor.rgb = mix(gl_FragColor.rgb, fogColor, smoothstep(2.0, 36.0, reach));
#endif`;

/** Opens the ground over the well, runs the injuries' waves over it, and makes it soft and wet. */
export function applyGroundShader(material: Material, uniforms: MembraneUniforms, own: CellLayout['own']): void {
  editShaders(material, 'cell-optical-injury-v3', {
    uniforms: () => ({ ...uniforms }),
    vertex: [
      { before: 'void main() {', put: 'varying vec3 vGround;' },
      { after: '#include <begin_vertex>', put: 'vGround = position;' },
    ],
    fragment: [
      { before: 'void main() {', put: declarations(own) },
      { after: '#include <color_fragment>', put: COLOUR },
      { after: '#include <normal_fragment_maps>', put: BULGE },
      { before: '#include <opaque_fragment>', put: LIGHT },
      { after: '#include <fog_fragment>', put: EDGE },
    ],
  });
}
