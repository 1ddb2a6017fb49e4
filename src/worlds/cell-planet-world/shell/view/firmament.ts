import { type Group, type Object3D, type PerspectiveCamera, type Texture, Vector3 } from 'three';
import { levelled } from '../../../../math/attitude';
import { createFarView, FarLife, type FarView, FINISH, onSphere } from '../../../cell-creatures';

const GIANTS = 26;
const BUBBLES = 260;
/** Of a giant: its body, and what it carries. */
const COLOURS = [
  [0xa8f0dc, 0xffc46e],
  [0xff9fb0, 0xfff0b8],
  [0xd8c0ff, 0xff9fb0],
  [0xffcf8a, 0xffffff],
] as const;
/** From the arrival point the floating cells are seen that way: no giant stands within this angle of it, rad. */
const NEIGHBOURS = { way: new Vector3(0, 0.3, 1), clear: 0.62 };
const CENTRE: Readonly<Vector3> = new Vector3();

/**
 * The panorama's gradient, drawn in towards the planet's edge so that its deep blue comes into view, and before it the
 * flat map's clouds: whatever is not blue in that sky's picture.
 */
const AIR = /* glsl */ `
uniform sampler2D gradient;
uniform sampler2D clouds;
uniform vec3 zenith;
uniform vec3 sunward;
uniform float dip;
vec3 throughAir(vec3 way, vec3 colour, float presence) {
  float rise = max(0.0, asin(clamp(dot(way, zenith), -1.0, 1.0)) + dip);
  float bearing = atan(dot(way, cross(zenith, sunward)), dot(way, sunward) + 1e-6);
  float high = 1.0 - exp(-2.3 * rise);
  vec3 sky = textureLod(gradient, vec2(0.5, 0.4 + 0.44 * high), 0.0).rgb;
  sky *= mix(vec3(1.0), vec3(0.5, 1.12, 1.85), high * high);
  float nearSun = 0.5 + 0.5 * dot(way, toLight);
  nearSun *= nearSun * nearSun;
  float shafts = sin(13.0 * bearing + 0.09 * time) * sin(22.0 * bearing - 0.06 * time);
  sky += vec3(0.05, 0.16, 0.1) * nearSun * nearSun * nearSun * (1.0 + 0.5 * shafts * max(0.0, 1.0 - rise));
  float dawn = exp(-4.5 * bearing * bearing - 5.0 * rise * rise);
  sky = mix(sky, vec3(1.05, 0.98, 0.76), dawn * (0.95 + 0.08 * shafts));
  sky = mix(sky, colour, presence * smoothstep(0.0, 0.4, rise));

  vec2 spot = vec2(fract(0.418 + bearing / 6.283185 + 0.0004 * time), min(0.98, 0.8 * rise));
  vec3 cloud = textureLod(clouds, spot, 0.0).rgb;
  float cover = smoothstep(0.46, 0.6, cloud.r / (cloud.b + 0.001) - 0.14 * nearSun * smoothstep(0.1, 0.4, rise));
  cover *= 1.0 - smoothstep(0.28 - 0.1 * dawn, 0.48, rise);
  cloud *= mix(vec3(1.02, 0.96, 1.08), vec3(1.07, 1.01, 0.94), smoothstep(0.45, 0.85, cloud.r));
  sky = mix(sky, cloud, cover * smoothstep(0.02, 0.16, rise));
  return mix(sky, vec3(1.0, 0.8, 0.52), (0.5 + 0.45 * nearSun) * exp(-8.0 * rise));
}`;

function growGiants(): FarLife {
  const life = new FarLife(2207);
  const { random } = life;
  life.presence = 0.62;
  // The first ring rises across the view from the arrival point.
  for (const axis of [new Vector3(0.76, 0.62, -0.13), new Vector3(0.12, -0.5, 0.86)]) {
    const start = new Vector3(0, 0, 1).cross(axis.normalize()).setLength(3 + axis.x);
    life.helix((share) => start.clone().applyAxisAngle(axis, 2 * Math.PI * share), 0.17, 17, [0xffe6c0, 0xb0f0e0]);
  }
  onSphere(GIANTS, CENTRE, 2).forEach((place, giant) => {
    if (place.angleTo(NEIGHBOURS.way) < NEIGHBOURS.clear) return;
    const [body, trim] = COLOURS[giant % COLOURS.length]!;
    const radius = 0.16 + 0.2 * random();
    life.presence = 0.42 + 0.16 * random();
    if (giant % 3 === 0) life.colony(place, 1.3 * radius, body, trim);
    else if (giant % 3 === 1) life.pollen(place, radius, body, trim);
    else life.berry(place, 0.7 * radius, body);
  });
  life.presence = 0.6;
  for (const place of onSphere(BUBBLES, CENTRE, 1)) {
    life.ball(place.addScaledVector(life.anyWay(), 0.3), 0.004 + 0.02 * random() ** 4, 0xd8f4ff, FINISH.glass);
  }
  return life;
}

/** The compact planet's sky. Its giants stand still like stars, and so show the planet roll under the tank. */
export class Firmament {
  readonly root: Group;
  private readonly view: FarView;
  private readonly uniforms = {
    time: { value: 0 },
    toLight: { value: new Vector3() },
    zenith: { value: new Vector3() },
    sunward: { value: new Vector3() },
    /** Of the planet's edge below the level, rad. */
    dip: { value: 0 },
  };

  constructor(
    scene: Object3D,
    private readonly radius: number,
    gradient: Texture | null,
    clouds: Texture,
  ) {
    const uniforms = { ...this.uniforms, gradient: { value: gradient }, clouds: { value: clouds } };
    this.view = createFarView({ glsl: AIR, uniforms }, growGiants().beads);
    this.root = this.view.root;
    scene.add(this.root);
  }

  /** Once a frame, when the camera has its place; `time` in s. */
  update(camera: PerspectiveCamera, toSun: Vector3, time: number): void {
    const { uniforms } = this;
    const eye = camera.position;
    this.view.show(camera);
    const zenith = uniforms.zenith.value.copy(eye).normalize();
    uniforms.time.value = time;
    uniforms.toLight.value.copy(toSun);
    levelled(uniforms.sunward.value.copy(toSun), zenith).normalize();
    uniforms.dip.value = Math.acos(Math.min(1, this.radius / eye.length()));
  }
}
