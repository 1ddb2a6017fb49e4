/*
 * Scatters soft round specks along the surface normals of the given growths and returns them as
 * one `Points` object. `createMotes` collects four plain arrays, one group of numbers per speck,
 * and hands them to the geometry once. After that the specks need nothing but a changing value in
 * the caller's `time` uniform, from which the vertex shader sways each one along its normal.
 */
import { BufferGeometry, Color, Float32BufferAttribute, type IUniform, Points, ShaderMaterial } from 'three';
import { cellRandom } from '../seeds';
import type { MembraneArtFrame } from './placement';

const WARM = new Color(0xe4bd87);
const COOL = new Color(0x91bab0);

/**
 * Nearer specks are drawn larger, within limits: one of size 0.2 gets 44 / depth pixels, so 4 up
 * to depth 11 and 1 from depth 44 on.
 */
const VERTEX = `
uniform float time;
attribute vec3 tint;
attribute vec2 phaseAndSize;
varying vec3 vTint;
void main() {
  vec4 seen = modelViewMatrix * vec4(position + normal * 0.65 * sin(0.34 * time + phaseAndSize.x), 1.0);
  gl_Position = projectionMatrix * seen;
  gl_PointSize = clamp(phaseAndSize.y * 220.0 / max(1.0, -seen.z), 1.0, 4.0);
  vTint = tint;
}`;

const FRAGMENT = `
varying vec3 vTint;
void main() {
  float alpha = 0.34 * (1.0 - smoothstep(0.15, 1.0, 2.0 * length(gl_PointCoord - 0.5)));
  if (alpha < 0.015) discard;
  gl_FragColor = vec4(vTint, alpha);
  #include <colorspace_fragment>
}`;

/** Specks that hover over the growths; the GPU moves them by `time`. */
export function createMotes(
  frames: readonly MembraneArtFrame[],
  count: number,
  time: IUniform<number>,
): Points<BufferGeometry, ShaderMaterial> {
  const places: number[] = [];
  const normals: number[] = [];
  const tints: number[] = [];
  const phasesAndSizes: number[] = [];
  for (let mote = 0; mote < count; mote++) {
    // Spreads the specks evenly over the list: 6 motes on 3 frames take frames 0, 0, 1, 1, 2, 2.
    // With a positive `count` the list must not be empty.
    const { position, normal, seed } = frames[Math.floor((mote * frames.length) / count)]!;
    const random = cellRandom(seed);
    places.push(...position.clone().addScaledVector(normal, 2 + 15 * random()));
    normals.push(...normal);
    phasesAndSizes.push(6.28 * random(), 0.16 + 0.25 * random());
    tints.push(...(mote % 4 === 0 ? WARM : COOL));
  }
  const geometry = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(places, 3))
    .setAttribute('normal', new Float32BufferAttribute(normals, 3))
    .setAttribute('tint', new Float32BufferAttribute(tints, 3))
    .setAttribute('phaseAndSize', new Float32BufferAttribute(phasesAndSizes, 2));
  const material = new ShaderMaterial({
    uniforms: { time },
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    transparent: true,
    depthWrite: false,
  });
  const motes = new Points(geometry, material);
  // Bounds would come from the resting positions and know nothing of the drift that the shader
  // adds.
  motes.frustumCulled = false;
  return motes;
}
