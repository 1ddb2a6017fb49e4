import {
  BufferAttribute,
  BufferGeometry,
  CustomBlending,
  DynamicDrawUsage,
  NormalBlending,
  OneFactor,
  OneMinusSrcAlphaFactor,
  Points,
  ShaderMaterial,
  SrcAlphaFactor,
  type TypedArray,
  Vector2,
} from 'three';
import { sendFirst } from '../../models/kit/send-first';
import { BILLOW_SHADING, BILLOW_TEXTURE } from './billow-texture';

/** Points that one cloud can draw. */
export const PARTICLE_CAPACITY = 3200;
/** Sizes are meant for a frame of this height, px; on a larger one a spot has more of them. */
const PICTURE_HEIGHT = 720;

const vertexShader = `
uniform float pictureScale;
attribute vec4 pcol;
attribute float psize;
varying vec4 vColour;
varying vec2 vTurn;
void main() {
  vColour = pcol;
  // Shades are drawn by lot: out of them each spot gets a turn of its own that it keeps.
  float turn = 6.283 * fract(917.0 * pcol.r + 331.0 * pcol.g);
  vTurn = vec2(cos(turn), sin(turn));
  vec4 seen = modelViewMatrix * vec4(position, 1.0);
  float size = psize * 430.0 / max(1.0, -seen.z);
  gl_PointSize = pictureScale * size;
  // A spot that outgrows the frame has no shape any more: it would only dim everything.
  vColour.a *= 1.0 - 0.85 * smoothstep(300.0, 900.0, size);
  gl_Position = projectionMatrix * seen;
}`;

const fragmentStart = `${BILLOW_SHADING}
varying vec4 vColour;
varying vec2 vTurn;
void main() {
  vec2 offset = vec2(gl_PointCoord.x - 0.5, 0.5 - gl_PointCoord.y);
  float r = dot(offset, offset);
  vec4 billow = texture2D(billows, 0.5 + vec2(dot(vTurn, offset), vTurn.x * offset.y - vTurn.y * offset.x));
  float opacity = vColour.a * (1.0 - 3.4 * r);
  if (r > 0.25 || opacity <= 0.0) discard;`;

/** Ragged at the rim, and lit by the sun. */
const smokeShader = `${fragmentStart}
  vec3 light = mix(vec3(0.8, 0.84, 0.9), vec3(1.5, 1.47, 1.4), billowLight(billow, vTurn));
  gl_FragColor = vec4(vColour.rgb * light, opacity * smoothstep(0.02, 0.55, billow.a));
}`;

/**
 * Fire adds its light and hides a part of what is behind it: added up alone, flames would burn out to white, and before
 * a bright sky they would not be seen at all. As it fades it shrinks into its folds and its colour deepens.
 */
const fireShader = `${fragmentStart}
  float heat = opacity * billow.a * (2.1 - 1.2 * billow.b);
  float glow = smoothstep(0.1, 0.55, heat) * 0.85;
  vec3 colour = mix(vColour.rgb * vColour.rgb, vColour.rgb + 0.3 * heat * heat, smoothstep(0.2, 0.7, heat));
  gl_FragColor = vec4(min(colour, 1.0) * glow, 0.85 * glow);
}`;

function attribute(array: TypedArray, itemSize: number): BufferAttribute {
  return new BufferAttribute(array, itemSize).setUsage(DynamicDrawUsage);
}

const picture = new Vector2();

/** Draws many soft spots in one go; written anew on every step. */
export class ParticleCloud {
  readonly points: Points<BufferGeometry, ShaderMaterial>;
  readonly positions = new Float32Array(3 * PARTICLE_CAPACITY);
  /** Red, green, blue and opacity. */
  readonly colours = new Float32Array(4 * PARTICLE_CAPACITY);
  readonly sizes = new Float32Array(PARTICLE_CAPACITY);
  /** Points written for the next frame. */
  count = 0;

  constructor(kind: 'fire' | 'smoke') {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', attribute(this.positions, 3));
    geometry.setAttribute('pcol', attribute(this.colours, 4));
    geometry.setAttribute('psize', attribute(this.sizes, 1));
    geometry.setDrawRange(0, 0);
    const scale = { value: 1 };
    const material = new ShaderMaterial({
      uniforms: { billows: { value: BILLOW_TEXTURE }, pictureScale: scale },
      vertexShader,
      fragmentShader: kind === 'fire' ? fireShader : smokeShader,
      blending: kind === 'fire' ? CustomBlending : NormalBlending,
      blendSrc: kind === 'fire' ? OneFactor : SrcAlphaFactor,
      blendDst: OneMinusSrcAlphaFactor,
      transparent: true,
      depthWrite: false,
    });
    this.points = new Points(geometry, material);
    this.points.frustumCulled = false;
    // After the water, which would paint over them; and fire shines through its smoke.
    this.points.renderOrder = kind === 'fire' ? 3 : 2;
    this.points.onBeforeRender = (renderer) => {
      scale.value = renderer.getDrawingBufferSize(picture).y / PICTURE_HEIGHT;
    };
  }

  /** Shows the first `count` points; only that part of the buffers travels to the graphics card. */
  publish(): void {
    const { geometry } = this.points;
    geometry.setDrawRange(0, this.count);
    if (this.count === 0) return;
    for (const name of ['position', 'pcol', 'psize'])
      sendFirst(geometry.getAttribute(name) as BufferAttribute, this.count);
  }
}
