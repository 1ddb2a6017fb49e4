import { type Texture, UniformsLib, UniformsUtils } from 'three';
import { BILLOW_SHADING, BILLOW_TEXTURE } from './billow-texture';
import { QuadRows } from './quad-rows';

/**
 * Numbers of one puff, in fours: centre and size; colour and opacity; the way along which it is drawn out, and its
 * turn; 1 when it adds its light instead of covering, and three spare.
 */
const ATTRIBUTES = ['ball', 'paint', 'streak', 'mode'];
export const PUFF_ROW = 4 * ATTRIBUTES.length;

const varyings = `
varying vec2 vPlace;
varying vec2 vTurn;
varying vec4 vPaint;
varying float vAdditive;`;

const vertexShader = `${varyings}
#include <fog_pars_vertex>
attribute vec4 ball;
attribute vec4 paint;
attribute vec4 streak;
attribute vec4 mode;
void main() {
  vec4 mvPosition = modelViewMatrix * vec4(ball.xyz, 1.0);
  // A streak lies along its way as the camera sees it: the puffs of a fast round then join into one trail.
  vec2 along = (mat3(modelViewMatrix) * streak.xyz).xy;
  float stretch = length(along);
  vTurn = stretch > 0.001 ? along / stretch : vec2(cos(streak.w), sin(streak.w));
  vec2 corner = 0.5 * position.xy * vec2(ball.w + stretch, ball.w);
  mvPosition.xy += vec2(vTurn.x * corner.x - vTurn.y * corner.y, vTurn.y * corner.x + vTurn.x * corner.y);
  vPlace = 0.5 + 0.5 * position.xy;
  vPaint = paint;
  vAdditive = mode.x;
  gl_Position = projectionMatrix * mvPosition;
  #include <fog_vertex>
}`;

const fragmentShader = `${varyings}
#include <fog_pars_fragment>
${BILLOW_SHADING}
uniform sampler2D cloud;
void main() {
  vec4 billow = texture2D(billows, vPlace);
  vec3 smoke = vPaint.rgb * mix(vec3(0.58, 0.62, 0.7), vec3(1.4, 1.33, 1.22), billowLight(billow, vTurn));
  float opacity = vPaint.a * texture2D(cloud, vPlace).a * (0.3 + 0.7 * smoothstep(0.05, 0.6, billow.a));
  gl_FragColor = vec4(smoke, opacity);
  #include <tonemapping_fragment>
  #include <colorspace_fragment>
  #include <fog_fragment>
  // Premultiplied, so that smoke and flame share one blend mode: a flame covers nothing.
  gl_FragColor = vec4(opacity * gl_FragColor.rgb, opacity * (1.0 - vAdditive));
}`;

/** Draws all puffs in one go, lit by the sun from its own side however they are turned. */
export class SmokeMesh extends QuadRows {
  constructor(capacity: number, cloud: Texture) {
    const pictures = { cloud: { value: cloud }, billows: { value: BILLOW_TEXTURE } };
    const uniforms = { ...UniformsUtils.clone(UniformsLib.fog), ...pictures };
    super(capacity, ATTRIBUTES, { uniforms, vertexShader, fragmentShader, premultipliedAlpha: true });
    this.mesh.name = 'smoke-puffs';
    this.mesh.renderOrder = 1;
  }
}
