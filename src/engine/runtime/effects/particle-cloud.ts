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
import { smokeTexture } from '../../combat/blasts/smoke-texture';

/** Points that one cloud can draw. */
export const PARTICLE_CAPACITY = 3200;
/** Sizes are meant for a picture of this height, px; on a larger one a spot has more of them. */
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
  gl_PointSize = pictureScale * psize * 430.0 / max(1.0, -seen.z);
  gl_Position = projectionMatrix * seen;
}`;

const fragmentStart = `
uniform sampler2D smoke;
varying vec4 vColour;
varying vec2 vTurn;
void main() {
  vec2 offset = gl_PointCoord - 0.5;
  float r = dot(offset, offset);
  vec2 turned = vec2(vTurn.x * offset.x - vTurn.y * offset.y, vTurn.y * offset.x + vTurn.x * offset.y);
  float body = texture2D(smoke, turned + 0.5).a;
  float opacity = vColour.a * (1.0 - 3.4 * r);
  if (r > 0.25 || opacity <= 0.0) discard;`;

/** Ragged at the rim, bright above and dark below, as if the sky lit it. */
const smokeShader = `${fragmentStart}
  gl_FragColor = vec4(vColour.rgb * (1.0 - 0.75 * offset.y), opacity * body);
}`;

/**
 * Fire adds its light and hides a part of what is behind it. Where many flames overlap they grow bright in their own
 * colour; added up alone they would burn out to white, and before a bright sky they would not be seen at all.
 */
const fireShader = `${fragmentStart}
  float tongues = 1.0 + sin(15.0 * turned.x + 9.0 * turned.y) * sin(16.0 * turned.y - 11.0 * turned.x + 1.7);
  float heat = max(0.0, 1.0 - 4.0 * r * (1.0 + tongues));
  float glow = opacity * min(1.0, 1.6 * heat) * (0.35 + 0.65 * body);
  gl_FragColor = vec4((vColour.rgb + vec3(0.2, 0.14, 0.1) * heat * heat) * glow, 0.92 * glow);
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
  /** Points written for the next picture. */
  count = 0;

  constructor(kind: 'fire' | 'smoke') {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', attribute(this.positions, 3));
    geometry.setAttribute('pcol', attribute(this.colours, 4));
    geometry.setAttribute('psize', attribute(this.sizes, 1));
    geometry.setDrawRange(0, 0);
    const scale = { value: 1 };
    const material = new ShaderMaterial({
      uniforms: { smoke: { value: smokeTexture() }, pictureScale: scale },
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
    for (const name of ['position', 'pcol', 'psize']) {
      const buffer = geometry.getAttribute(name) as BufferAttribute;
      buffer.clearUpdateRanges();
      if (this.count === 0) continue;
      buffer.addUpdateRange(0, this.count * buffer.itemSize);
      buffer.needsUpdate = true;
    }
  }
}
