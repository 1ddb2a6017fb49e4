/*
 * Builds the additive light that lies on the ground around the lake and beside the flows. The grid
 * starts as the lake's square, gets new strengths and heights, and is then extended with one wide
 * ribbon for each path. Strength travels in the `inside` field of a vertex, which reaches the
 * shader as `bank.y`.
 */
import { AdditiveBlending, DoubleSide, ShaderMaterial } from 'three';
import { flatLength, smoothBetween } from '../../../math/scalars';
import { OVER_DRAWN_GROUND } from './lava-material';
import type { LavaPath } from './lava-paths';
import { addRibbon, type LavaGrid, lakeGrid } from './lava-sheet';
import type { VolcanoPlan } from './volcano-plan';

/** Shares of a flow's width to either side, and the light that falls there. */
const RIBS = [-3.2, -2.4, -1.7, -1, 0, 1, 1.7, 2.4, 3.2];
/**
 * Pairs with RIBS by index, so both need the same length. The light is strongest at the flow's
 * edges, weak over its middle, and 0 at the outermost ribs, so the ribbon has no visible border.
 */
const LIGHT = [0, 0.3, 0.65, 1, 0.2, 1, 0.65, 0.3, 0];

/**
 * The inserted GLSL reads `nearer` and declares `away`, so it has to stand between the two uses.
 * The ripple varies the light between 0.84 and 1 of its strength.
 */
const VERTEX = /* glsl */ `
uniform float time;
attribute float travel;
attribute vec2 bank;
varying float vLight;

void main() {
  float nearer = 1.6;
  ${OVER_DRAWN_GROUND}
  vLight = bank.y * (0.92 + 0.08 * sin(0.63 * travel - 2.8 * time)) * (1.0 - smoothstep(400.0, 700.0, away));
}`;

const FRAGMENT = /* glsl */ `
varying float vLight;

void main() {
  gl_FragColor = vec4(vLight * vLight * vec3(0.5, 0.09 + 0.04 * vLight, 0.012), 1.0);
}`;

/** The lava's light on the crater's walls and on the banks is painted on: a real one would recompile every shader. */
export function createGlowMaterial(): ShaderMaterial {
  return new ShaderMaterial({
    uniforms: { time: { value: 0 } },
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    blending: AdditiveBlending,
    side: DoubleSide,
    forceSinglePass: true,
    transparent: true,
    depthWrite: false,
  });
}

export function glowGrid(plan: VolcanoPlan, paths: readonly LavaPath[]): LavaGrid {
  const grid = lakeGrid(plan);
  const surface = (ground: number): number => ground;
  for (const vertex of grid.vertices) {
    const [x, z] = [vertex.x - plan.site.x, vertex.z - plan.site.z];
    const away = flatLength(x, z);
    const rim = plan.rim(Math.atan2(x, z));
    // Dark at the site and brightest on the way to the wall: with a rim at 26 m the light fades
    // out between 19 and 29 m.
    vertex.inside = smoothBetween(0, 12, away) * (1 - smoothBetween(rim - 7, rim + 3, away));
    vertex.surface = surface;
  }
  // The light fades in from the second point to the sixth and is back to 0 at the last, where
  // `points.length - index` is 1.
  for (const { points } of paths) {
    const fading = (index: number): number => smoothBetween(1, 5, index) * smoothBetween(1, 4, points.length - index);
    addRibbon(grid, points, RIBS.length, (index, rib) => ({
      aside: RIBS[rib]! * points[index]!.width,
      inside: LIGHT[rib]! * fading(index),
      surface,
    }));
  }
  return grid;
}
