import { AdditiveBlending, Mesh, PlaneGeometry, ShaderMaterial } from 'three';

/** It faces the camera, and stands 3 m before the heart so that the ribs don't cut it. */
const VERTEX = /* glsl */ `
varying vec2 vPlace;

void main() {
  vPlace = position.xy;
  vec4 middle = modelViewMatrix[3];
  middle.xyz -= 3.0 * normalize(middle.xyz);
  middle.xy += 10.0 * length(modelViewMatrix[0].xyz) * position.xy;
  gl_Position = projectionMatrix * middle;
}`;

const FRAGMENT = /* glsl */ `
varying vec2 vPlace;

void main() {
  float near = max(0.0, 1.0 - length(vPlace));
  float angle = atan(vPlace.y, vPlace.x);
  float rays = pow(max(0.0, 0.5 + 0.5 * sin(7.0 * angle + 1.3 * sin(3.0 * angle))), 3.0);
  float light = pow(near, 3.0 - 1.2 * rays);
  gl_FragColor = vec4(light * vec3(1.7, 0.7, 0.12) + pow(near, 7.0) * vec3(0.0, 1.0, 2.2), 1.0);
}`;

/** The glare of the open heart: beside white clouds a lit ball alone would not catch the eye. */
export function createHeartHalo(): Mesh {
  const material = new ShaderMaterial({
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    blending: AdditiveBlending,
    transparent: true,
    depthWrite: false,
  });
  const halo = new Mesh(new PlaneGeometry(2, 2), material);
  halo.frustumCulled = false;
  return halo;
}
