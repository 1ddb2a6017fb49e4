import {
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  type IUniform,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
  Vector3,
} from 'three';
import { mottleTexture } from '../../../../engine/library';
import { lcgRandom, type RandomStream } from '../../../../math/random-streams';
import { lerp } from '../../../../math/scalars';
import { DAYSIDE } from './night';

/** Of the clouds' flat undersides over the sea, and of the land that takes their shadows; m. */
const BASE = 72;
const SHADED_LAND = 14;
/** Few and small over the map, which is there to be read. */
const OVER_LAND = { count: 20, size: [30, 78] } as const;
const OVER_SEA = { count: 30, size: [45, 130] } as const;
/** The storm of the open sea: where its eye is, its arms, and the clouds along each. */
const STORM = { eye: new Vector3(0.35, -0.8, 0.5).normalize(), arms: 3, clouds: 11 };
/** rad/s */
const DRIFT = 0.006;

const VARYINGS = /* glsl */ `
varying vec2 vSpot;
varying vec2 vRole;
varying vec2 vGrain;
varying vec3 vUp;
varying vec3 vSun;
varying float vShown;
varying float vDay;`;

const VERTEX = /* glsl */ `
uniform float radius;
uniform float seconds;
/** Its middle from the planet's, and its radius. */
attribute vec4 puff;
/** How high it lies in its cloud, 0 to 1; and 1 for a shadow. */
attribute vec2 role;
${VARYINGS}
${DAYSIDE}
void main() {
  float turn = ${DRIFT} * seconds;
  vec3 middle = puff.xyz;
  middle.xz = mat2( cos( turn ), sin( turn ), - sin( turn ), cos( turn ) ) * middle.xz;
  vec3 up = normalize( middle );
  vec3 eye = cameraPosition - modelMatrix[ 3 ].xyz;
  vDay = dayside( up );
  // They melt before a camera that comes down to look at the land.
  vShown = smoothstep( 260.0, 520.0, length( eye ) - radius );
  // Both are moved towards the eye in the end, so that no hill cuts them.
  vec4 seen;
  if ( role.y > 0.5 ) {
    up = normalize( middle - toSun * ( length( middle ) - radius ) );
    vec3 across = normalize( cross( up, abs( up.y ) < 0.9 ? vec3( 0.0, 1.0, 0.0 ) : vec3( 1.0, 0.0, 0.0 ) ) );
    middle = up * ( radius + ${SHADED_LAND}.0 );
    vShown *= vDay * smoothstep( 0.2, 0.45, dot( up, normalize( eye - middle ) ) );
    seen = modelViewMatrix * vec4( middle + puff.w * ( position.x * across + position.y * cross( up, across ) ), 1.0 );
    seen.xyz *= 0.85;
  } else {
    seen = modelViewMatrix * vec4( middle, 1.0 );
    seen.xy += puff.w * position.xy;
    seen.xyz *= 0.93;
    vShown *= 0.2 + 0.8 * smoothstep( 0.0, 0.6, vDay );
  }
  vSpot = position.xy;
  vRole = role;
  vGrain = 0.013 * puff.xz + 0.009 * puff.w * position.xy;
  vUp = mat3( viewMatrix ) * up;
  vSun = mat3( viewMatrix ) * toSun;
  gl_Position = projectionMatrix * seen;
}
`;

/** In the screen's own colours. */
const FRAGMENT = /* glsl */ `
uniform sampler2D mottle;
${VARYINGS}
void main() {
  vec4 billow = texture2D( mottle, vGrain ) - 0.5;
  float rim = length( vSpot ) * ( 1.15 + 0.8 * billow.b );
  vec3 ball = vec3( vSpot + 0.5 * billow.xy, sqrt( max( 0.0, 1.0 - dot( vSpot, vSpot ) ) ) );
  float light = 0.06 + 0.55 * vRole.x + 0.32 * dot( ball, vSun ) + 0.1 * dot( ball, vUp );
  vec3 colour = mix( vec3( 0.64, 0.74, 0.9 ), vec3( 1.0, 0.99, 0.96 ), smoothstep( 0.05, 0.8, light ) );
  colour *= mix( mix( vec3( 0.36, 0.5, 0.76 ), vec3( 0.9, 0.83, 0.87 ), smoothstep( 0.0, 0.55, vDay ) ), vec3( 1.0 ), smoothstep( 0.45, 0.8, vDay ) );
  vec4 cloud = vec4( colour, ( 0.7 + 0.6 * min( vRole.x, 0.5 ) ) * ( 1.0 - smoothstep( 0.3 + 0.4 * vRole.x, 0.95, rim ) ) );
  vec4 shadow = vec4( 0.03, 0.1, 0.22, 0.13 * ( 1.0 - smoothstep( 0.45, 0.95, rim ) ) );
  gl_FragColor = mix( cloud, shadow, vRole.y );
  gl_FragColor.a *= vShown;
}
`;

interface Puff {
  readonly middle: Vector3;
  readonly radius: number;
  readonly level: number;
}

/** Heaps of soft balls and their shadows, in one draw. From the ground the sky's picture shows the clouds instead. */
export function createClouds(
  radius: number,
  seed: number,
  uniforms: Record<'toSun' | 'seconds', IUniform>,
): Mesh<InstancedBufferGeometry, ShaderMaterial> {
  // Lowest first: seen from outside that is from back to front, near enough.
  const puffs = weather(radius, lcgRandom(seed)).sort((a, b) => a.middle.lengthSq() - b.middle.lengthSq());
  const drawn = [...puffs.filter(({ level }) => level < 0.5), ...puffs];
  const shadows = drawn.length - puffs.length;
  const quad = new PlaneGeometry(2, 2);
  const geometry = new InstancedBufferGeometry().setIndex(quad.index);
  geometry.setAttribute('position', quad.getAttribute('position'));
  const places = drawn.flatMap(({ middle, radius }) => [...middle.toArray(), radius]);
  const roles = drawn.flatMap(({ level }, index) => [level, Number(index < shadows)]);
  geometry.setAttribute('puff', new InstancedBufferAttribute(new Float32Array(places), 4));
  geometry.setAttribute('role', new InstancedBufferAttribute(new Float32Array(roles), 2));
  geometry.instanceCount = drawn.length;
  return new Mesh(
    geometry,
    new ShaderMaterial({
      uniforms: { ...uniforms, radius: { value: radius }, mottle: { value: mottleTexture() } },
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      transparent: true,
      depthWrite: false,
    }),
  );
}

function weather(radius: number, random: RandomStream): Puff[] {
  const puffs: Puff[] = [];
  /** `size` is half its length, m. */
  const heap = (up: Vector3, wind: Vector3, size: number): void => {
    const along = wind.clone().projectOnPlane(up).normalize();
    const across = new Vector3().crossVectors(up, along);
    for (let left = Math.round(8 + 0.6 * size); left > 0; left--) {
      const [u, v] = [2 * random() - 1, random() + random() - 1];
      const thickness = 1 - u * u;
      const level = random() * thickness * (1 - Math.abs(v));
      const middle = up.clone().multiplyScalar(radius + BASE);
      middle.addScaledVector(along, size * u).addScaledVector(across, 0.42 * size * v * (0.3 + thickness));
      middle.setLength(radius + BASE + (8 + 0.18 * size) * level);
      puffs.push({
        middle,
        level,
        radius: (8 + 0.14 * size) * lerp(0.4, 1.15, thickness * (1 - 0.6 * Math.abs(v))) * (0.7 + 0.6 * random()),
      });
    }
  };

  for (const [{ count, size }, side] of [
    [OVER_LAND, 1],
    [OVER_SEA, -1],
  ] as const) {
    for (let n = 0; n < count; n++) {
      const up = new Vector3().setFromSphericalCoords(
        1,
        Math.acos((side * 0.93 * (n + 0.5)) / count),
        2.4 * n + random(),
      );
      const wind = new Vector3(up.z, random() - 0.5, -up.x);
      if (up.dot(STORM.eye) < 0.82) heap(up, wind, lerp(size[0], size[1], random() ** 2));
    }
  }
  const aside = new Vector3(1, 0, 0).projectOnPlane(STORM.eye).normalize();
  const onArm = (arm: number, share: number): Vector3 => {
    const bearing = (2 * Math.PI * arm) / STORM.arms + 4.2 * share;
    const outward = aside.clone().applyAxisAngle(STORM.eye, bearing);
    return outward
      .multiplyScalar(0.07 + 0.42 * share ** 1.4)
      .add(STORM.eye)
      .normalize();
  };
  for (let arm = 0; arm < STORM.arms; arm++) {
    for (let n = 0; n < STORM.clouds; n++) {
      const share = n / (STORM.clouds - 1);
      const up = onArm(arm, share);
      heap(up, onArm(arm, share + 0.01).sub(up), 26 + 20 * Math.sin(Math.PI * share));
    }
  }
  return puffs;
}
