import { Color, type IUniform, type Object3D, Vector3 } from 'three';
import { GOLDEN_ANGLE } from '../../../math/golden-spiral';
import { FarLife, FINISH } from '../../cell-creatures/distance/far-life';
import { createFarView, type FarView } from '../../cell-creatures/distance/far-view';
import { CELL_PALETTE } from '../../cell-creatures/palette';

const STALKS = { count: 44, colour: 0x0f4a55, lights: [0xffc070, 0xff9aa8, 0x9ff5d8] };
/** Stalks would show through the two distant cells, on either side of the view from the start; rad. */
const BEHIND_CELLS = { bearing: 0.42, clear: 0.15 };
const BUBBLES = 110;

/** Folds of tissue stand one behind another against the lamp. The nearest is the fog, into which the membrane sinks. */
const WATER = /* glsl */ `
uniform vec3 haze;
uniform vec3 deep;
float behindFold(float rise, float crest) {
  return smoothstep(0.0, 0.004, rise - crest);
}
vec3 throughAir(vec3 way, vec3 colour, float presence) {
  float around = atan(way.x, way.z + 1e-6);
  float nearLamp = 0.5 + 0.5 * dot(way, toLight);
  nearLamp *= nearLamp * nearLamp;
  vec3 glow = mix(vec3(0.012, 0.12, 0.2), vec3(0.025, 0.27, 0.28), nearLamp);
  vec3 water = mix(glow, deep * vec3(1.0, 1.5, 2.6), smoothstep(0.0, 0.45 + 0.15 * nearLamp, way.y));
  float fan = around + 0.9 * way.y * sin(around + 0.3);
  float shafts = sin(11.0 * fan + 0.11 * time) * sin(17.0 * fan - 0.07 * time) + 0.4 * sin(41.0 * fan + 0.17 * time);
  vec3 lamp = vec3(0.62, 0.5, 0.16) * pow(max(0.0, nearLamp), 9.0) * (1.0 - smoothstep(0.02, 0.36, way.y));
  vec3 seen = mix(water + lamp, colour, presence * (0.5 + 0.5 * nearLamp) * smoothstep(-0.02, 0.2, way.y));
  seen += (0.42 * glow + 0.2 * lamp) * smoothstep(-0.2, 1.3, shafts) * smoothstep(0.03, 0.4, way.y) * (1.0 - way.y);

  float far = 0.07 + 0.03 * sin(5.0 * around + 1.0) + 0.035 * abs(sin(8.0 * around)) + 0.008 * abs(sin(37.0 * around));
  float mid = 0.035 + 0.02 * sin(7.0 * around) + 0.028 * abs(sin(6.0 * around + 2.0)) + 0.007 * abs(sin(29.0 * around));
  float near = 0.002 + 0.01 * sin(4.0 * around) + 0.02 * abs(sin(9.0 * around + 1.0));
  seen = mix(mix(haze, glow + 0.5 * lamp, 0.62 + 2.0 * max(0.0, far - way.y)), seen, behindFold(way.y, far));
  seen = mix(mix(haze, glow, 0.34 + 3.0 * max(0.0, mid - way.y)), seen, behindFold(way.y, mid));
  return mix(mix(haze, glow, 0.14 * smoothstep(-0.06, 0.02, way.y)), seen, behindFold(way.y, near));
}`;

/** A bearing of 0 lies behind the foreign cell; both angles in rad. */
function towards(bearing: number, rise: number, away = 1): Vector3 {
  return new Vector3().setFromSphericalCoords(away, Math.PI / 2 - rise, Math.PI - bearing);
}

function growGiants(): FarLife {
  const life = new FarLife(4217);
  const { random } = life;
  for (let stalk = 0; stalk < STALKS.count; stalk++) {
    const away = stalk % 2 ? 1.7 : 1;
    const bearing = 2 * Math.PI * ((stalk + 0.2 + 0.6 * random()) / STALKS.count - 0.5);
    if (Math.abs(Math.abs(bearing) - BEHIND_CELLS.bearing) < BEHIND_CELLS.clear) continue;
    const foot = towards(bearing, 0, away);
    life.presence = 1 / away;
    life.stalk(foot, new Vector3(0, 0.022 + 0.024 * random(), 0), 0.012, STALKS.colour, STALKS.lights[stalk % 3]!, 2);
  }
  life.presence = 0.42;
  for (const turn of [0, Math.PI]) {
    const arch = (share: number) => towards(turn - 0.3 + 2.6 * share, 0.62 * Math.sin(Math.PI * share), 3);
    life.helix(arch, 0.15, 9, [0xffe2b0, 0x9fe8d0]);
  }
  life.presence = 0.45;
  life.colony(towards(1.25, 0.27, 2.2), 0.38, 0x9ff0d0, 0xe8c070);
  life.colony(towards(-2.3, 0.32, 2.2), 0.5, 0xc9b0ff, 0xff9fb0);
  life.colony(towards(-0.68, 0.3, 2.2), 0.27, 0x9ff0d0, 0xffb880);
  life.pollen(towards(-1.3, 0.33, 2.2), 0.3, 0xd98a8f, 0xffd98a);
  life.pollen(towards(2.5, 0.4, 2.2), 0.26, 0x8fb8e0, 0xb0fff0);
  for (let bubble = 0; bubble < BUBBLES; bubble++) {
    const place = towards(GOLDEN_ANGLE * bubble, 0.1 + 0.9 * random() ** 1.6, 0.9);
    life.ball(place, 0.004 + 0.022 * random() ** 4, CELL_PALETTE.water, FINISH.glass);
  }
  return life;
}

/** The drop of water round the membrane: the lamp's glow, and what grows and floats beyond the focus. */
export function addBackdrop(parent: Object3D, time: IUniform<number>): FarView {
  const uniforms = {
    time,
    toLight: { value: towards(-0.12, 0.25) },
    haze: { value: new Color(CELL_PALETTE.fog) },
    deep: { value: new Color(CELL_PALETTE.background) },
  };
  const view = createFarView({ glsl: WATER, uniforms }, growGiants().beads);
  parent.add(view.root);
  return view;
}
