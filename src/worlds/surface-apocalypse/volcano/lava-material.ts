/*
 * Draws the lake and the flows with one pair of shaders, switched by the `lake` uniform. The
 * vertex shader passes on the chart position, the travelled distance, the ground height and the
 * bank values. From these the fragment shader first finds where there is lava, then lays drifting
 * plates, cracks and pulses over it. The lake finds its shore from the ground's depth under the
 * lava level and from the rim, while a flow frays its banks with the mottle texture. The depth
 * shift is exported because the glow's vertex shader needs the same one.
 */
import { DoubleSide, ShaderMaterial, UniformsLib, UniformsUtils, Vector2 } from 'three';
import { mottleTexture } from '../../../engine/library';
import { cellWallsGlsl } from '../../../models/kit/cell-walls';
import type { VolcanoPlan } from './volcano-plan';

/**
 * GLSL that puts a vertex on the screen where it belongs, but nearer in depth. Far ground is drawn with fewer points and
 * fills its channels up: what lies in them would sink.
 */
export const OVER_DRAWN_GROUND = /* glsl */ `
  vec4 mvPosition = modelViewMatrix * vec4(position, 1.0);
  float away = length(mvPosition.xyz);
  mvPosition.xyz *= 1.0 - min(0.3, (nearer + 0.00006 * away * away) / away);
  gl_Position = projectionMatrix * mvPosition;`;

/**
 * `nearer` has to be declared before the inserted code, and the fog chunk has to follow it,
 * because it reads `mvPosition`. At 100 m the lake is pulled 0.6 m towards the eye and a flow 0.9
 * m, so a flow wins where it overlaps the lake. The pull grows with the square of the distance and
 * is capped at 30% of it.
 */
const VERTEX = /* glsl */ `
#include <fog_pars_vertex>
uniform float lake;
attribute vec3 chart;
attribute float travel;
attribute float bed;
attribute vec2 bank;
varying vec3 vChart;
varying float vTravel;
varying float vBed;
varying vec2 vBank;

void main() {
  vChart = chart;
  vTravel = travel;
  vBed = bed;
  vBank = bank;
  float nearer = 0.3 * (1.0 - lake);
  ${OVER_DRAWN_GROUND}
  #include <fog_vertex>
}`;

/** The colours are those of the display. */
const FRAGMENT = /* glsl */ `
#include <fog_pars_fragment>
uniform float time;
uniform float level;
uniform float lake;
uniform vec2 centre;
uniform float rimRadius;
uniform float phase;
uniform sampler2D mottle;
varying vec3 vChart;
varying float vTravel;
varying float vBed;
varying vec2 vBank;

${cellWallsGlsl(1)}

void main() {
  vec2 place = vChart.xz - centre;
  vec2 clouds = texture2D(mottle, place / 41.0 + 0.004 * time).ba;
  // 0 at the shore, 1 in the open melt.
  float open;
  vec2 q;
  bool isDry;
  if (lake > 0.5) {
    float azimuth = atan(place.x, place.y);
    float rim = rimRadius + 2.5 * sin(3.0 * azimuth + phase) + 1.3 * sin(7.0 * azimuth - phase);
    isDry = vBed > level - 0.12 || length(place) > rim - 2.0;
    open = smoothstep(0.1, 1.6, level - vBed);
    q = vec2(0.5 * place.x + 0.18 * place.y + 0.5 * sin(0.3 * place.y), 0.42 * place.y - 0.22 * time);
  } else {
    open = vBank.y - 0.45 * texture2D(mottle, place / 23.0).a;
    isDry = open < -0.12;
    open = smoothstep(-0.1, 0.65, open);
    q = vec2(0.5 * vBank.x + 0.5 * sin(0.3 * place.y), 0.42 * vTravel - 0.22 * time);
  }
  // Beside a discarded pixel there are no derivatives.
  float blur = 0.5 * fwidth(q.x);
  if (isDry) discard;
  float wave = sin(0.63 * vTravel - 2.8 * time + 0.8 * sin(0.4 * vChart.x + 0.31 * vChart.z));
  float pulse = pow(max(0.0, wave), 4.0);

  // The plates melt away from the shore, or from afar nothing but crust would be seen.
  float melt = open * (0.25 + 0.75 * smoothstep(0.35, 0.65, clouds.x));
  float plate = cellWalls(q + 0.6 * clouds);
  float crack = 1.0 - smoothstep(0.025 + 0.2 * melt, 0.14 + 0.6 * melt + blur, plate);
  crack *= 0.35 + 0.65 * smoothstep(0.0, 0.3, open);
  vec3 hot = mix(vec3(0.91, 0.085, 0.003), vec3(1.0, 0.52, 0.045), min(1.0, 0.6 * pulse + melt * crack * crack));
  hot.g += 0.22 * pulse * melt * crack;
  gl_FragColor = vec4(mix(hot, vec3(0.095, 0.021, 0.011), mix(0.95, 0.82, open) * (1.0 - crack)), 1.0);
  #include <fog_fragment>
}`;

/** Dark plates of crust with glowing cracks between them, and bright pulses that run downhill. */
export function createLavaMaterial(
  isLake: boolean,
  { site, lavaLevel, rimRadius, phase }: VolcanoPlan,
): ShaderMaterial {
  // The fog uniforms are cloned so that each material holds its own values, and `fog: true` lets
  // the renderer fill them in. `rimRadius` and `phase` feed a GLSL copy of the plan's `rim`
  // formula, with the azimuth measured from +z in the same way. Change one and the other has to
  // follow, or the lake's shore leaves the crater wall. `centre` holds the site's x and z, since
  // the shader works in chart coordinates, and `time` stays 0 until it is set from outside.
  return new ShaderMaterial({
    uniforms: {
      ...UniformsUtils.clone(UniformsLib.fog),
      time: { value: 0 },
      level: { value: lavaLevel },
      lake: { value: isLake ? 1 : 0 },
      centre: { value: new Vector2(site.x, site.z) },
      rimRadius: { value: rimRadius },
      phase: { value: phase },
      mottle: { value: mottleTexture() },
    },
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    side: DoubleSide,
    toneMapped: false,
    fog: true,
  });
}
