import { type IUniform, MeshStandardMaterial, Vector3 } from 'three';
import { editShaders } from '../../../../models/kit/patch-shader';
import { PATTERN_CELLS, tissuePattern } from './tissue-pattern';

/**
 * GLSL for a vertex stage: how the colour of turf wanders between cool hollows and golden rises, and how the light
 * comes and goes in drifting patches. What grows on the ground takes both from it.
 */
export const DAPPLE = /* glsl */ `
uniform float groundTime;
float swell(vec3 place) {
  vec3 waves = sin(place + 1.6 * sin(0.73 * place.yzx + 1.0));
  return (waves.x + waves.y + waves.z) / 3.0;
}
vec3 turfTint(vec3 place) {
  float gold = smoothstep(-0.55, 0.55, swell(0.085 * place) + 0.35 * swell(0.27 * place.zxy));
  return mix(vec3(0.68, 1.05, 1.15), vec3(1.6, 1.36, 0.8), gold);
}
float sunPatch(vec3 place) {
  return 0.62 + 0.38 * smoothstep(-0.42, -0.12, swell(0.05 * place.yzx + 0.03 * groundTime));
}`;

const VARYINGS = /* glsl */ `
varying vec3 vGroundPlace;
varying vec4 vTintAndSun;
varying vec4 vFaceAndSwell;`;

const PLACE = /* glsl */ `
vGroundPlace = position;
vTintAndSun = vec4(turfTint(position), sunPatch(position));
#ifndef USE_SHADOWMAP
vTintAndSun.a *= 1.0 - treeShade;
#endif
vFaceAndSwell = vec4(abs(position + 7.0 * sin(0.09 * position.yzx)), swell(0.11 * position.zyx));`;

/** The tile is laid on from the six sides of a cube. Where two sides meet, a wall between cells hides the seam. */
const DECLARATIONS = /* glsl */ `
uniform sampler2D tissue;
uniform vec3 groundTank;
vec4 tissueAt(vec2 place, vec4 change, float cellSize) {
  float scale = 1.0 / (cellSize * ${PATTERN_CELLS}.0);
  return textureGrad(tissue, place * scale, change.xy * scale, change.zw * scale) - vec4(0.0, 0.5, 0.5, 0.5);
}`;

/** Sizes in m. The ground's own colour tells what it is: turf, sand, rock or snow. */
const PAINT = /* glsl */ `
vec3 face = vFaceAndSwell.xyz;
float most = max(face.x, max(face.y, face.z));
float seam = 2.0 * most - (face.x + face.y + face.z - min(face.x, min(face.y, face.z)));
mat2x3 axes = face.x == most ? mat2x3(0, 1, 0, 0, 0, 1) : face.y == most ? mat2x3(1, 0, 0, 0, 0, 1) : mat2x3(1, 0, 0, 0, 1, 0);
vec2 spot = vGroundPlace * axes;
vec4 change = vec4(dFdx(vGroundPlace) * axes, dFdy(vGroundPlace) * axes);
vec4 fold = tissueAt(spot, change, 15.0);
vec4 cell = tissueAt(spot + 1.5 * fold.ba, change, 2.3);
vec4 grain = tissueAt(spot, change, 0.53);
cell.r = min(cell.r, 0.5 * seam);
fold.r = min(fold.r, 0.08 * seam);

float away = length(vViewPosition);
float near = 1.0 - smoothstep(70.0, 280.0, away);
vec3 own = max(diffuseColor.rgb, 0.001);
float green = clamp((own.g - own.r) / own.g * 2.3 + 0.15, 0.0, 1.0);
float stone = smoothstep(0.7, 0.95, own.b / own.g);
float snow = stone * smoothstep(0.36, 0.42, own.g + 0.16 * cell.g + 0.06 * grain.g);

// Where turf meets sand, each cell takes one side, and moss creeps on along the walls.
float turf = smoothstep(0.42, 0.58, green + 0.4 * cell.g + 0.22 * grain.g + 0.45 * (0.25 - min(cell.r, 0.4)));
own *= mix(vec3(1.0), pow(vec3(0.3, 0.6, 0.36), vec3(turf - green)), 4.0 * green * (1.0 - green) * (1.0 - stone));
turf *= 1.0 - stone;
own *= mix(vec3(1.0), vTintAndSun.rgb, turf);

// Dunes bury the cells of the desert.
float desert = 1.0 - smoothstep(0.62, 0.76, own.g / own.r);
float dune = desert * smoothstep(-0.12, 0.08, vFaceAndSwell.w + 0.3 * (0.3 - cell.r));
float ripple = dot(vGroundPlace, vec3(1.9, 2.3, 1.5)) + 14.0 * vFaceAndSwell.w + 5.0 * fold.r;
ripple = sin(ripple + 0.6 * sin(ripple)) * (1.0 - smoothstep(0.8, 2.2, fwidth(ripple)));
own *= mix(vec3(1.0), mix(vec3(0.95, 0.74, 0.66), vec3(1.08, 1.1, 1.2) * (1.0 + 0.12 * ripple), dune), desert);
own = mix(own * mix(vec3(1.0), vec3(1.1, 1.05, 1.2), stone), vec3(0.86, 0.9, 0.95), snow);

float bare = (1.0 - dune) * (1.0 - 0.85 * snow);
float wall = (1.0 - smoothstep(0.02, mix(0.1, 0.2, turf), cell.r)) * near * bare;
float vein = (1.0 - smoothstep(0.005, 0.05 + 0.1 * (1.0 - near), fold.r)) * bare;
own *= 1.04 + bare * ((0.1 + 0.25 * (1.0 - near)) * fold.g + cell.g * vec3(0.36, 0.27, 0.14));
own *= 1.0 + (0.1 + 0.2 * turf) * grain.g + (0.1 + 0.3 * turf) * (grain.r - 0.25);
own *= mix(vec3(1.0), mix(vec3(0.6, 0.5, 0.48), vec3(0.62, 0.76, 0.84), max(turf, stone)), wall * (1.0 - 0.45 * turf));
own *= mix(vec3(1.0), mix(vec3(0.8, 0.68, 0.68), vec3(1.25, 1.4, 1.7), turf), vein * (1.0 - 0.55 * near));
own *= 0.5 + 0.5 * smoothstep(1.8, 5.2, distance(vGroundPlace, groundTank));
diffuseColor.rgb = own;`;

const SHEEN = 'roughnessFactor -= 0.35 * smoothstep(0.05, 0.3, cell.r) * near * bare;';

/** Under so high a sun the hills would look flat, so they are shaded as if they were steeper. */
const RELIEF = /* glsl */ `
vec3 level = normalize(vGroundPlace);
vec2 slope = cell.ba * bare * (1.3 - 0.7 * turf) + 0.3 * grain.ba + fold.ba * (0.35 + 1.1 * stone) * (1.0 - dune);
normal = normalize(normal + 0.45 * (normal - mat3(viewMatrix) * level) - mat3(viewMatrix) * (axes * slope));`;

const SUN_AND_SHADE = /* glsl */ `
reflectedLight.directDiffuse *= 1.28 * vTintAndSun.a;
reflectedLight.indirectDiffuse *= vec3(1.0, 1.08, 1.2);`;

/** The horizon is only a stone's throw away: air that thickens at a grazing look still gives it depth. */
const HAZE = /* glsl */ `
float grazing = 1.0 - abs(dot(normalize(cameraPosition - vGroundPlace), level));
outgoingLight = mix(outgoingLight, vec3(0.5, 0.72, 0.8), 0.3 * pow(max(0.0, grazing), 7.0) * smoothstep(30.0, 110.0, away));`;

/** The compact planet's ground: its vertex colours, as a carpet of living cells. */
export class LivingGround extends MeshStandardMaterial {
  /** s, and where the tank keeps the light off the ground. */
  readonly live: { groundTime: IUniform<number>; groundTank: IUniform<Vector3> } = {
    groundTime: { value: 0 },
    groundTank: { value: new Vector3() },
  };

  constructor() {
    super({ vertexColors: true, roughness: 0.95 });
    editShaders(this, 'cell-terrain-compact', {
      uniforms: () => ({ ...this.live, tissue: { value: tissuePattern() } }),
      vertex: [
        { before: 'void main()', put: `${VARYINGS}${DAPPLE}\nattribute float treeShade;` },
        { after: '#include <begin_vertex>', put: PLACE },
      ],
      fragment: [
        { before: 'void main()', put: VARYINGS + DECLARATIONS },
        { after: '#include <color_fragment>', put: PAINT },
        { after: '#include <roughnessmap_fragment>', put: SHEEN },
        { after: '#include <normal_fragment_maps>', put: RELIEF },
        { after: '#include <lights_fragment_end>', put: SUN_AND_SHADE },
        { before: '#include <opaque_fragment>', put: HAZE },
      ],
    });
  }
}
