import {
  type Blending,
  BufferAttribute,
  BufferGeometry,
  DynamicDrawUsage,
  Points,
  ShaderMaterial,
  type TypedArray,
} from 'three';

/** Points that one cloud can draw. */
export const PARTICLE_CAPACITY = 3200;

const vertexShader = `
attribute vec4 pcol;
attribute float psize;
varying vec4 vColour;
void main() {
  vColour = pcol;
  vec4 seen = modelViewMatrix * vec4(position, 1.0);
  gl_PointSize = psize * 430.0 / max(1.0, -seen.z);
  gl_Position = projectionMatrix * seen;
}`;

const fragmentShader = `
varying vec4 vColour;
void main() {
  vec2 offset = gl_PointCoord - 0.5;
  float r = dot(offset, offset);
  float opacity = vColour.a * (1.0 - 3.4 * r);
  if (r > 0.25 || opacity <= 0.0) discard;
  gl_FragColor = vec4(vColour.rgb, opacity);
}`;

function attribute(array: TypedArray, itemSize: number): BufferAttribute {
  return new BufferAttribute(array, itemSize).setUsage(DynamicDrawUsage);
}

/** Draws many round soft spots in one go; written anew on every step. */
export class ParticleCloud {
  readonly points: Points<BufferGeometry, ShaderMaterial>;
  readonly positions = new Float32Array(3 * PARTICLE_CAPACITY);
  /** Red, green, blue and opacity. */
  readonly colours = new Float32Array(4 * PARTICLE_CAPACITY);
  readonly sizes = new Float32Array(PARTICLE_CAPACITY);
  /** Points written for the next picture. */
  count = 0;

  constructor(blending: Blending) {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', attribute(this.positions, 3));
    geometry.setAttribute('pcol', attribute(this.colours, 4));
    geometry.setAttribute('psize', attribute(this.sizes, 1));
    geometry.setDrawRange(0, 0);
    const material = new ShaderMaterial({
      vertexShader,
      fragmentShader,
      blending,
      transparent: true,
      depthWrite: false,
    });
    this.points = new Points(geometry, material);
    this.points.frustumCulled = false;
  }

  /** Shows the first `count` points; only that part of the buffers travels to the graphics card. */
  publish(): void {
    const { geometry } = this.points;
    geometry.setDrawRange(0, this.count);
    for (const name of ['position', 'pcol', 'psize']) {
      const buffer = geometry.getAttribute(name) as BufferAttribute;
      buffer.clearUpdateRanges();
      if (this.count === 0) continue;
      buffer.addUpdateRange(0, this.count * buffer.itemSize);
      buffer.needsUpdate = true;
    }
  }
}
