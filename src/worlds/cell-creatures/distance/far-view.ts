import {
  BackSide,
  Color,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  type IUniform,
  type PerspectiveCamera,
  ShaderMaterial,
  Sphere,
  SphereGeometry,
  Vector3,
} from 'three';
import { sendFirst } from '../../../models/kit/send-first';
import { WideView } from '../../../models/kit/wide-view';
import { addMesh } from '../meshes';
import { type Bead, FINISH } from './far-life';

/** What lies between the eye and the far things. */
interface FarAir {
  /**
   * Defines `vec3 throughAir(vec3 way, vec3 colour, float presence)`: what is seen along a unit direction of something
   * of that colour. With no presence it is the bare sky. It may read `time` and `toLight`.
   */
  readonly glsl: string;
  /** Seconds, a unit direction, and whatever else the air needs. */
  readonly uniforms: { time: IUniform<number>; toLight: IUniform<Vector3> } & Record<string, IUniform>;
}

const SHARED = /* glsl */ `
uniform float time;
uniform vec3 toLight;
varying vec3 vWay;`;

/** Of a lamp's card in radii, for its halo; and how far the beads sway, as a share of their distance. */
const HALO = 2.6;
const SWAY = 0.004;

const place = new Vector3();

/** At the far plane, wherever the camera stands. */
const PROJECT = 'gl_Position = (projectionMatrix * vec4(mat3(viewMatrix) * vWay, 1.0)).xyww;';

const DOME_VERTEX = /* glsl */ `
void main() {
  vWay = position;
  ${PROJECT}
}`;

const DOME_FRAGMENT = /* glsl */ `
void main() {
  gl_FragColor = vec4(throughAir(normalize(vWay), vec3(0.0), 0.0), 1.0);
  #include <colorspace_fragment>
  gl_FragColor.rgb += (fract(dot(gl_FragCoord.xy, vec2(0.7549, 0.5698))) - 0.5) / 255.0;
}`;

/** `vSpot`: the place on the card and half the rod's length, in radii, and the finish. `vLight`: in the card's axes. */
const BEAD_VARYINGS = /* glsl */ `
varying vec4 vSpot;
varying vec4 vTint;
varying vec3 vLight;`;

/** Each bead is a card that faces the eye. A lamp's card has room for its halo. */
const BEAD_VERTEX = /* glsl */ `
attribute vec4 fromAndRadius;
attribute vec4 toAndFinish;
attribute vec4 tint;
void main() {
  vec3 middle = 0.5 * (fromAndRadius.xyz + toAndFinish.xyz);
  vec3 way = normalize(middle);
  vec3 along = toAndFinish.xyz - middle;
  along -= way * dot(along, way);
  float halfLength = length(along) / fromAndRadius.w;
  along = normalize(halfLength > 0.01 ? along : cross(way, vec3(0.137, 0.981, 0.139)));
  vec3 across = cross(way, along);
  float room = toAndFinish.w > ${FINISH.lamp - 0.5} ? ${HALO} : 1.0;
  vSpot = vec4(position.xy * vec2(halfLength + room, room), halfLength, toAndFinish.w);
  vTint = tint;
  vLight = vec3(dot(toLight, along), dot(toLight, across), -dot(toLight, way));
  vWay = way + (vSpot.x * along + vSpot.y * across) * fromAndRadius.w / length(middle);
  vWay += ${SWAY} * sin(7.0 * vWay.yzx + 0.35 * time);
  ${PROJECT}
}`;

const BEAD_FRAGMENT = /* glsl */ `
void main() {
  vec2 spot = vec2(vSpot.x - clamp(vSpot.x, -vSpot.z, vSpot.z), vSpot.y);
  float reach = length(spot);
  float cover = clamp((1.0 - reach) / max(1.5 * fwidth(reach), 0.02), 0.0, 1.0);
  vec3 facing = vec3(spot, sqrt(max(0.0, 1.0 - reach * reach)));
  float lit = smoothstep(-0.55, 0.85, dot(facing, vLight) + 0.25 * facing.z);
  float rim = (1.0 - facing.z) * (1.0 - facing.z);
  vec3 own = vTint.rgb;
  vec3 colour = mix(own * own * vec3(0.36, 0.42, 0.7), own * 1.1 + 0.06, lit) + 0.3 * rim * own;
  if (vSpot.w > ${FINISH.lamp - 0.5}) {
    float halo = max(0.0, 1.0 - reach / ${HALO});
    colour = own + 0.45 * facing.z * facing.z;
    cover = max(cover, 0.8 * halo * halo);
  } else if (vSpot.w > ${FINISH.glass - 0.5}) {
    float glint = smoothstep(0.86, 0.99, dot(facing, normalize(vec3(vLight.xy, 0.8))));
    colour = own + 0.5 * (rim * lit + glint);
    cover *= min(1.0, 0.1 + 0.12 * lit + 0.95 * rim + 0.3 * glint);
  }
  gl_FragColor = vec4(throughAir(normalize(vWay), colour, vTint.a), cover);
  #include <colorspace_fragment>
}`;

/** Where a bead is looked for when it is asked whether it comes into the picture, m: the steps of the eye don't count there. */
const FAR = 1e4;

/** The eye never moves among them, so one order from far to near serves for good. Only those in view are sent. */
class BeadCards {
  readonly geometry = new InstancedBufferGeometry();
  private readonly view = new WideView();
  private readonly balls: readonly Sphere[];
  private readonly attributes: readonly { readonly all: Float32Array; readonly shown: InstancedBufferAttribute }[];

  constructor(beads: readonly Bead[]) {
    const sorted = beads
      .map((bead) => ({ bead, away: (bead.from.length() + bead.to.length()) / 2 - bead.radius }))
      .sort((a, b) => b.away - a.away);
    this.balls = sorted.map(({ bead: { from, to, radius, finish } }) => {
      const middle = from.clone().lerp(to, 0.5);
      const away = middle.length();
      const reach = from.distanceTo(to) / 2 + (finish === FINISH.lamp ? HALO : 1) * radius + 2 * SWAY * away;
      return new Sphere(middle.setLength(FAR), (FAR * reach) / away);
    });
    const colour = new Color();
    const each = (name: string, read: (bead: Bead) => number[]) => {
      const all = new Float32Array(sorted.flatMap(({ bead }) => read(bead)));
      const shown = new InstancedBufferAttribute(all.slice(), 4);
      this.geometry.setAttribute(name, shown);
      return { all, shown };
    };
    this.geometry.instanceCount = beads.length;
    this.geometry
      .setIndex([0, 1, 2, 0, 2, 3])
      .setAttribute('position', new Float32BufferAttribute([-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0], 3));
    this.attributes = [
      each('fromAndRadius', ({ from, radius }) => [from.x, from.y, from.z, radius]),
      each('toAndFinish', ({ to, finish }) => [to.x, to.y, to.z, finish]),
      each('tint', (bead) => [...colour.setHex(bead.colour).toArray(), bead.presence]),
    ];
  }

  show(camera: PerspectiveCamera): void {
    const { view, balls, attributes, geometry } = this;
    if (view.holds(camera)) return;
    view.follow(camera);
    let count = 0;
    for (let bead = 0; bead < balls.length; bead++) {
      const { center, radius } = balls[bead]!;
      if (!view.shows(place.addVectors(center, camera.position), radius)) continue;
      for (const { all, shown } of attributes) {
        for (let part = 0; part < 4; part++) shown.array[4 * count + part] = all[4 * bead + part]!;
      }
      count++;
    }
    geometry.instanceCount = count;
    if (count > 0) for (const { shown } of attributes) sendFirst(shown, count);
  }
}

export interface FarView {
  readonly root: Group;
  /** Once a frame, when the camera has its place. */
  show(camera: PerspectiveCamera): void;
}

/** A sky and the giants that float in it, beyond all reach: two draw calls. */
export function createFarView({ glsl, uniforms }: FarAir, beads: readonly Bead[]): FarView {
  const material = (varyings: string, vertex: string, fragment: string) =>
    new ShaderMaterial({
      uniforms,
      vertexShader: SHARED + varyings + vertex,
      fragmentShader: SHARED + varyings + glsl + fragment,
      depthWrite: false,
    });
  const view = new Group();
  const dome = addMesh(view, new SphereGeometry(1, 24, 12), material('', DOME_VERTEX, DOME_FRAGMENT));
  const cards = new BeadCards(beads);
  const giants = addMesh(view, cards.geometry, material(BEAD_VARYINGS, BEAD_VERTEX, BEAD_FRAGMENT));
  dome.material.side = BackSide;
  Object.assign(giants.material, { transparent: true, side: DoubleSide, forceSinglePass: true });
  dome.frustumCulled = giants.frustumCulled = false;
  // After everything solid, which spares them the hidden pixels; before everything clear.
  dome.renderOrder = 1;
  giants.renderOrder = -100;
  view.name = 'far-view';
  return { root: view, show: (camera) => cards.show(camera) };
}
