import {
  AmbientLight,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Group,
  Mesh,
  Points,
  PointsMaterial,
  ShaderMaterial,
  SphereGeometry,
  type Vector3,
} from 'three';
import { lcgRandom } from '../../../math/random-streams';

const STARS = { count: 430, distance: 9000 /* m */, seed: 58219 };
/** Of the halo above the base radius, m. */
const HALO_HEIGHT = 67;

const HALO_VERTEX = /* glsl */ `
uniform float time;
varying vec3 vNormal;
varying vec3 vToEye;
void main() {
  vec4 seen = modelViewMatrix * vec4(position * (1.0 + 0.0025 * sin(0.65 * time)), 1.0);
  vNormal = normalMatrix * normal;
  vToEye = -seen.xyz;
  gl_Position = projectionMatrix * seen;
}`;

/** Brightest along the planet's limb, and gone at its own edge, which would else show as a ring. */
const HALO_FRAGMENT = /* glsl */ `
uniform float limb;
varying vec3 vNormal;
varying vec3 vToEye;
void main() {
  float facing = abs(dot(normalize(vNormal), normalize(vToEye)));
  float rim = max(0.0, min(facing / limb, (1.0 - facing) / (1.0 - limb)));
  gl_FragColor = vec4(0.23, 0.65, 0.58, 0.16 * rim * rim * rim);
  #include <colorspace_fragment>
}`;

function starField(): BufferGeometry {
  const random = lcgRandom(STARS.seed);
  const places = new BufferAttribute(new Float32Array(3 * STARS.count), 3);
  for (let star = 0; star < STARS.count; star++) {
    const y = 2 * random() - 1;
    const bearing = 2 * Math.PI * random();
    const ring = Math.sqrt(1 - y * y) * STARS.distance;
    places.setXYZ(star, ring * Math.cos(bearing), y * STARS.distance, ring * Math.sin(bearing));
  }
  return new BufferGeometry().setAttribute('position', places);
}

/** Stars, a fill light for the night side, and a glowing rim round the planet. */
export class AtlasSky {
  readonly root = new Group();
  readonly stars = new Points(
    starField(),
    new PointsMaterial({
      color: 0x9ac8ce,
      size: 1.25,
      sizeAttenuation: false,
      transparent: true,
      opacity: 0.65,
      depthWrite: false,
      fog: false,
    }),
  );
  readonly halo: Mesh<SphereGeometry, ShaderMaterial>;
  private readonly time = { value: 0 };

  constructor(radius: number) {
    // How squarely the halo faces a ray that just grazes the planet, from any distance.
    const limb = Math.sqrt(1 - (radius / (radius + HALO_HEIGHT)) ** 2);
    this.halo = new Mesh(
      new SphereGeometry(radius + HALO_HEIGHT, 64, 40),
      new ShaderMaterial({
        uniforms: { time: this.time, limb: { value: limb } },
        vertexShader: HALO_VERTEX,
        fragmentShader: HALO_FRAGMENT,
        side: DoubleSide,
        // Both faces have one colour, so their order does not matter and one draw call serves.
        forceSinglePass: true,
        transparent: true,
        depthWrite: false,
      }),
    );
    this.halo.renderOrder = 18;
    this.stars.frustumCulled = false;
    this.root.name = 'cell-planet-atlas-sky';
    this.root.visible = false;
    this.root.add(this.stars, new AmbientLight(0xb4cfbf, 0.65), this.halo);
  }

  follow(camera: Vector3, clock: number): void {
    this.stars.position.copy(camera);
    this.time.value = clock;
  }

  dispose(): void {
    this.root.removeFromParent();
    for (const { geometry, material } of [this.stars, this.halo]) {
      geometry.dispose();
      material.dispose();
    }
  }
}
