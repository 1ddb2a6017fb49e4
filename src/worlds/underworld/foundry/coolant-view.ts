import {
  CatmullRomCurve3,
  DoubleSide,
  Mesh,
  type Object3D,
  PlaneGeometry,
  ShaderMaterial,
  TubeGeometry,
  Vector3,
} from 'three';
import type { PointXZ } from '../../../math/vectors';
import type { LavaCooling } from './lava-cooling';

const STREAM = { segments: 60, radius: 1.2, sides: 6 } as const;
/** The water takes so long from the sluice to the lava, s. */
const RUN_TIME = 1.4;
const FILM_WIDTH = 24; // m
const FILM_HEIGHT = 0.12; // m
const FILM_OPACITY = 0.7;
/** Opacity per second, once the causeway stands. */
const DRYING = 0.2;

const STREAM_VERTEX = /* glsl */ `
uniform float time;
varying vec2 vUv;
void main() {
  vUv = uv;
  vec3 place = position + vec3( 0.07 * sin( 90.0 * uv.x - 9.0 * time ), 0.0, 0.0 );
  gl_Position = projectionMatrix * modelViewMatrix * vec4( place, 1.0 );
}`;

const STREAM_FRAGMENT = /* glsl */ `
uniform float time;
varying vec2 vUv;
void main() {
  float foam = pow( max( 0.0, 0.5 + 0.5 * sin( 120.0 * vUv.x - 13.0 * time + sin( 32.0 * vUv.y ) ) ), 5.0 );
  // Torn into strands along the flow: whole rings would look like a hose.
  foam *= 0.55 + 0.45 * sin( 25.13 * vUv.y + 3.0 * sin( 37.0 * vUv.x - 4.0 * time ) );
  gl_FragColor = vec4( mix( vec3( 0.07, 0.38, 0.48 ), vec3( 0.8, 0.95, 0.96 ), foam ), 0.38 + 0.45 * foam );
}`;

const FILM_VERTEX = /* glsl */ `
varying vec2 vPlace;
varying vec2 vUv;
void main() {
  vUv = uv;
  vPlace = ( modelMatrix * vec4( position, 1.0 ) ).xz;
  gl_Position = projectionMatrix * modelViewMatrix * vec4( position, 1.0 );
}`;

const FILM_FRAGMENT = /* glsl */ `
uniform float time, front, opacity;
varying vec2 vPlace;
varying vec2 vUv;
void main() {
  float behind = front - vPlace.y - 0.8 - 0.5 * sin( 0.9 * vPlace.x + 3.0 * time ) - 0.3 * sin( 2.3 * vPlace.x - 5.0 * time );
  if ( behind < 0.0 ) discard;
  float wave = 0.5 + 0.5 * sin( 2.0 * vPlace.y - 7.0 * time + sin( 1.7 * vPlace.x ) );
  float foam = 1.0 - smoothstep( 0.0, 1.2 + 1.6 * wave, behind );
  vec3 water = mix( mix( vec3( 0.08, 0.28, 0.32 ), vec3( 0.55, 0.85, 0.87 ), 0.5 * wave ), vec3( 0.9, 0.97, 1.0 ), foam );
  // It thins out towards its banks and behind the front, where the rock's own glow must show through.
  float bank = smoothstep( 0.0, 0.16, min( vUv.x, 1.0 - vUv.x ) - 0.03 * wave ) * smoothstep( 0.0, 0.12, min( vUv.y, 1.0 - vUv.y ) );
  float body = mix( 1.25, 0.12 + 0.3 * wave * wave, smoothstep( 0.0, 7.0, behind ) );
  gl_FragColor = vec4( water, opacity * bank * body );
}`;

const WATER = { transparent: true, side: DoubleSide, depthWrite: false, forceSinglePass: true };

/** The water that is seen: a stream from the sluice, and a film that runs over the lava. */
export class CoolantView {
  readonly coolantStream: Mesh;
  readonly waterFilm: Mesh;
  private readonly uniforms = { time: { value: 0 }, front: { value: 0 }, opacity: { value: FILM_OPACITY } };

  constructor(
    scene: Object3D,
    private readonly cooling: LavaCooling,
    sluice: PointXZ,
    channel: number,
  ) {
    const { uniforms } = this;
    const course = new CatmullRomCurve3([
      new Vector3(sluice.x, 5, sluice.z),
      new Vector3(-30, 3, sluice.z + 14),
      new Vector3(-27, 2, channel - 17),
      new Vector3(0, 1, channel - 5),
      new Vector3(0, -2, channel + 5),
    ]);
    this.coolantStream = new Mesh(
      new TubeGeometry(course, STREAM.segments, STREAM.radius, STREAM.sides),
      new ShaderMaterial({ ...WATER, uniforms, vertexShader: STREAM_VERTEX, fragmentShader: STREAM_FRAGMENT }),
    );
    const { z0, z1 } = cooling;
    this.waterFilm = new Mesh(
      new PlaneGeometry(FILM_WIDTH, z1 - z0).rotateX(-Math.PI / 2),
      new ShaderMaterial({ ...WATER, uniforms, vertexShader: FILM_VERTEX, fragmentShader: FILM_FRAGMENT }),
    );
    this.waterFilm.position.set(0, FILM_HEIGHT, (z0 + z1) / 2);
    scene.add(this.coolantStream, this.waterFilm);
    this.update(0);
  }

  /** For every frame. The heights move ten times a second, the water with every frame. */
  update(clock: number): void {
    const { uniforms, coolantStream, waterFilm } = this;
    const { active, ready, age, time, z0, frontSpeed } = this.cooling;
    const rings = Math.floor(STREAM.segments * Math.min(1, age / RUN_TIME));
    coolantStream.geometry.setDrawRange(0, 6 * STREAM.sides * rings);
    coolantStream.visible = active;
    uniforms.time.value = clock;
    uniforms.front.value = z0 + frontSpeed * age;
    uniforms.opacity.value = ready ? Math.max(0, FILM_OPACITY - DRYING * (age - time)) : FILM_OPACITY;
    waterFilm.visible = active && uniforms.opacity.value > 0;
  }
}
