import {
  AdditiveBlending,
  BackSide,
  BufferGeometry,
  Color,
  Float32BufferAttribute,
  type IUniform,
  type Object3D,
  ShaderMaterial,
  SphereGeometry,
} from 'three';
import { addMesh } from '../meshes';
import { CELL_PALETTE } from '../palette';
import { cellRandom } from '../seeds';

const BLURS = 70;
const BLUR_TINTS = [CELL_PALETTE.water, CELL_PALETTE.jade, CELL_PALETTE.water, CELL_PALETTE.amber, CELL_PALETTE.rose];
const CORNERS = [-1, -1, 1, -1, 1, 1, -1, 1];

/** Both lie at the far plane, wherever the camera stands. */
const WATER_VERTEX = `
varying vec3 vWay;
void main() {
  vWay = position;
  gl_Position = (projectionMatrix * vec4(mat3(viewMatrix) * position, 1.0)).xyww;
}`;

const WATER_FRAGMENT = `
uniform vec3 haze;
uniform vec3 deep;
uniform vec3 lamp;
uniform float time;
varying vec3 vWay;
void main() {
  vec3 way = normalize(vWay);
  // At and below the horizon it is exactly the fog, into which the membrane's edge sinks.
  float above = smoothstep(0.0, 0.3, way.y);
  float around = atan(way.x, way.z);
  float shafts = sin(9.0 * around + 0.11 * time + 2.0 * way.y) * sin(14.0 * around - 0.07 * time - 3.0 * way.y);
  float light = smoothstep(0.02, 0.95, way.y) * (1.0 + 0.6 * shafts * (1.0 - way.y * way.y));
  gl_FragColor = vec4(mix(haze, deep, above) + lamp * light, 1.0);
  #include <colorspace_fragment>
  gl_FragColor.rgb += (fract(dot(gl_FragCoord.xy, vec2(0.7549, 0.5698))) - 0.5) / 255.0;
}`;

const BLUR_VERTEX = `
uniform float time;
attribute vec3 cornerAndSize;
attribute vec3 tint;
varying vec2 vCorner;
varying vec3 vTint;
void main() {
  vec3 way = normalize(position + 0.012 * sin(0.13 * time + 40.0 * position.zxy));
  vec3 across = normalize(cross(way, vec3(0.0, 1.0, 0.0)));
  way += cornerAndSize.z * (cornerAndSize.x * across + cornerAndSize.y * cross(across, way));
  gl_Position = (projectionMatrix * vec4(mat3(viewMatrix) * way, 1.0)).xyww;
  vCorner = cornerAndSize.xy;
  vTint = tint;
}`;

const BLUR_FRAGMENT = `
varying vec2 vCorner;
varying vec3 vTint;
void main() {
  float reach = length(vCorner);
  gl_FragColor = vec4(vTint, (1.0 - smoothstep(0.78, 1.0, reach)) * (0.5 + 0.5 * smoothstep(0.45, 0.85, reach)));
}`;

/** Cells so far out of focus that only a soft disc is left of each. */
function blurGeometry(): BufferGeometry {
  const random = cellRandom(4217);
  const ways: number[] = [];
  const corners: number[] = [];
  const tints: number[] = [];
  const index: number[] = [];
  for (let blur = 0; blur < BLURS; blur++) {
    const size = 0.012 + 0.075 * random() ** 3;
    const bearing = 2.39996 * blur;
    const rise = 0.04 + size + 0.85 * random() ** 1.6;
    const tint = new Color(BLUR_TINTS[blur % BLUR_TINTS.length]).multiplyScalar(
      (0.1 + 0.12 * random()) * (1 - 6 * size),
    );
    for (let corner = 0; corner < 4; corner++) {
      ways.push(Math.sin(bearing) * Math.cos(rise), Math.sin(rise), Math.cos(bearing) * Math.cos(rise));
      corners.push(CORNERS[2 * corner]!, CORNERS[2 * corner + 1]!, size);
      tints.push(...tint);
    }
    index.push(...[0, 1, 2, 0, 2, 3].map((corner) => 4 * blur + corner));
  }
  return new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute(ways, 3))
    .setAttribute('cornerAndSize', new Float32BufferAttribute(corners, 3))
    .setAttribute('tint', new Float32BufferAttribute(tints, 3))
    .setIndex(index);
}

/** The drop of water round the membrane: the lamp's light from above, and what floats beyond the focus. */
export function addBackdrop(parent: Object3D, time: IUniform<number>): void {
  const colours = {
    haze: { value: new Color(CELL_PALETTE.fog) },
    deep: { value: new Color(CELL_PALETTE.background) },
    lamp: { value: new Color(CELL_PALETTE.water).multiplyScalar(0.3) },
  };
  const water = new ShaderMaterial({
    uniforms: { ...colours, time },
    vertexShader: WATER_VERTEX,
    fragmentShader: WATER_FRAGMENT,
    side: BackSide,
    depthWrite: false,
  });
  const blur = new ShaderMaterial({
    uniforms: { time },
    vertexShader: BLUR_VERTEX,
    fragmentShader: BLUR_FRAGMENT,
    blending: AdditiveBlending,
    transparent: true,
    depthWrite: false,
  });
  const dome = addMesh(parent, new SphereGeometry(1, 24, 12), water);
  const blurs = addMesh(parent, blurGeometry(), blur);
  dome.frustumCulled = blurs.frustumCulled = false;
  // After everything solid, which spares it the hidden pixels; before everything clear.
  dome.renderOrder = 1;
  blurs.renderOrder = -1;
}
