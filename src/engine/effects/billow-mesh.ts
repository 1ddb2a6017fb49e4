/*
 * Turns rows of numbers into soft, camera-facing quads of fire and smoke. `Billows` fills the rows
 * and sets how many are shown; the vertex shader places, turns and stretches each quad, and the
 * fragment shader shades it from one shared texture. Nothing is sorted here, so the rows must
 * already run from far to near.
 */
import { UniformsLib, UniformsUtils } from 'three';
import { BILLOW_SHADING, BILLOW_TEXTURE } from './billow-texture';
import { QuadRows } from './quad-rows';

/**
 * Numbers of one billow, in fours: centre and radius; colour and opacity; turn, heat, share of its life gone and height
 * of the ground along its up; the way along which it is drawn out; its up.
 */
const ATTRIBUTES = ['ball', 'paint', 'state', 'streak', 'above'];
/**
 * 20 floats, so the fourth row starts at 60. Whoever writes a row must keep to the order of
 * `ATTRIBUTES`.
 */
export const BILLOW_ROW = 4 * ATTRIBUTES.length;

const varyings = `
varying vec2 vPlace;
varying vec2 vTurn;
varying vec4 vPaint;
varying vec3 vState;`;

/**
 * `clear` depends on distance over radius: a cold billow of 2 m is gone within 2.6 m and full from
 * 11 m, a hot one already from 5.2 m. Below 0.01 the quad shrinks to a point and costs no pixels.
 * A streak of length 1 across the view doubles the width along it. The last scaling of
 * `mvPosition` comes after the corner is added, so it changes depth but not the place or size on
 * screen.
 */
const vertexShader = `${varyings}
#include <fog_pars_vertex>
attribute vec4 ball;
attribute vec4 paint;
attribute vec4 state;
attribute vec4 streak;
attribute vec4 above;
void main() {
  vec4 mvPosition = viewMatrix * vec4(ball.xyz, 1.0);
  float away = max(0.01, length(mvPosition.xyz));
  // What would fill the screen is not drawn: the player keeps his sight, and a phone its frame rate.
  float clear = smoothstep(1.3, mix(5.5, 2.6, min(1.0, 2.0 * state.y)), away / ball.w);
  vTurn = vec2(cos(state.x), sin(state.x));
  vPlace = position.xy;
  vec2 corner = vec2(vTurn.x * position.x - vTurn.y * position.y, vTurn.y * position.x + vTurn.x * position.y);
  vec2 along = (mat3(viewMatrix) * streak.xyz).xy;
  corner += along * dot(corner, along) / max(0.001, length(along));
  mvPosition.xy += corner * ball.w * step(0.01, clear);
  float overGround = dot(ball.xyz, above.xyz) + ball.w * dot(corner, (mat3(viewMatrix) * above.xyz).xy) - state.w;
  // It stands at the near side of its ball, so that it wraps what is inside and is not cut by it.
  mvPosition.xyz *= max(0.3, 1.0 - 0.7 * ball.w / away);
  vPaint = vec4(paint.rgb, paint.a * clear);
  vState = vec3(state.yz, overGround / ball.w);
  gl_Position = projectionMatrix * mvPosition;
  #include <fog_vertex>
}`;

/**
 * At birth an alpha of 0.23 is already solid; at the end of life the ramp runs from 0.46 to 1.48,
 * so even the thickest part is only about half there. From a heat of 0.5 the smoke's own colour is
 * gone and only fire is left.
 */
const fragmentShader = `${varyings}
#include <fog_pars_fragment>
${BILLOW_SHADING}
void main() {
  vec4 billow = texture2D(billows, 0.5 + 0.5 * vPlace);
  float gone = vState.y;
  // Young smoke has a sharp rim; old smoke is eaten away from its thin places.
  float worn = 0.01 + 0.45 * gone * gone;
  float body = smoothstep(worn, worn + 0.22 + 0.8 * gone, billow.a);
  vec3 smoke = vPaint.rgb * mix(vec3(0.56, 0.6, 0.68), vec3(1.5, 1.4, 1.24), billowLight(billow, vTurn));
  // A fireball cools from its rim and from the tops of its bulges; the folds glow longest.
  float heat = vState.x * (0.2 + 0.95 * billow.a + 0.6 * (0.6 - billow.b));
  vec3 fire = vec3(1.1, 0.2, 0.03) * smoothstep(0.14, 0.55, heat)
    + vec3(0.6, 0.62, 0.04) * smoothstep(0.4, 0.95, heat)
    + vec3(0.3, 0.8, 0.62) * smoothstep(0.9, 1.55, heat);
  float opacity = vPaint.a * body * smoothstep(-0.25, 0.2, vState.z);
  gl_FragColor = vec4(smoke * (1.0 - smoothstep(0.15, 0.5, heat)) + fire, opacity);
  #include <tonemapping_fragment>
  #include <colorspace_fragment>
  #include <fog_fragment>
}`;

/** Draws all billows in one go, in the order of their rows. */
export class BillowMesh extends QuadRows {
  constructor(capacity: number) {
    // The texture stays outside the clone, which would copy it; the fog values are this material's
    // own.
    const uniforms = { ...UniformsUtils.clone(UniformsLib.fog), billows: { value: BILLOW_TEXTURE } };
    super(capacity, ATTRIBUTES, { uniforms, vertexShader, fragmentShader });
    this.mesh.name = 'billows';
    // Over the thin smoke, under the sparks.
    this.mesh.renderOrder = 2.5;
  }
}
