import { Color, MeshStandardMaterial } from 'three';
import { patchShader } from '../../../../engine/library';
import { PATTERN_CELLS, tissuePattern } from './tissue-pattern';

/** Of the sky at the horizon. */
const AIR = new Color(0xbee0e7);

const VARYINGS = 'varying vec3 vGroundPlace;';

const DECLARATIONS = /* glsl */ `
uniform highp sampler3D tissue;
uniform vec3 air;
// Askew, so that no great circle of the planet runs along the lattice.
const mat3 ASKEW = mat3(0.36, 0.48, -0.8, -0.8, 0.6, 0.0, 0.48, 0.64, 0.6);
vec4 tissueAt(vec3 place, float cellSize) {
  return texture(tissue, ASKEW * place / (cellSize * ${PATTERN_CELLS}.0));
}`;

/** Sizes in m. The ground's own colour tells what it is: turf, sand, rock or snow. */
const PAINT = /* glsl */ `
vec3 toSun = (vec4(directionalLights[0].direction, 0.0) * viewMatrix).xyz;
float away = length(vViewPosition);
float near = 1.0 - smoothstep(60.0, 260.0, away);
vec4 fold = tissueAt(vGroundPlace, 17.0);
vec4 cell = tissueAt(vGroundPlace, 2.7);
vec4 grain = tissueAt(vGroundPlace.yzx, 0.55);
vec3 own = diffuseColor.rgb;
float green = clamp((own.g - own.r) / max(own.g, 0.001) * 2.3 + 0.15, 0.0, 1.0);
float stone = smoothstep(0.7, 0.95, own.b / max(own.g, 0.001));

// Where turf meets sand, each cell takes one side.
float turf = smoothstep(0.3, 0.7, green + 0.42 * (cell.g - 0.5) + 0.2 * (grain.a - 0.5) + 0.3 * (fold.a - 0.5));
own *= mix(vec3(1.0), pow(vec3(0.36, 0.66, 0.42), vec3(turf - green)), 4.0 * green * (1.0 - green) * (1.0 - stone));
own *= mix(vec3(1.0), mix(vec3(0.86, 1.08, 1.2), vec3(1.45, 1.3, 0.9), mix(0.5, smoothstep(0.2, 0.8, fold.a), 0.45 + 0.55 * near)), turf * (1.0 - stone));
own *= 0.9 + 0.2 * fold.g * (1.0 - 0.6 * near) + 0.06 * near + 0.16 * (cell.g - 0.5) + 0.18 * (grain.a - 0.5);

// Cells are cushions: lit on the sun's side, with a pale seam between them. In rock the seam is a crack.
float cushion = sqrt(cell.r + 0.02) - sqrt(tissueAt(vGroundPlace + 0.3 * toSun, 2.7).r + 0.02);
float wall = 1.0 - smoothstep(0.04, 0.17, cell.r);
float vein = 1.0 - smoothstep(0.03, 0.13, fold.r);
own *= 1.0 + (0.5 + 0.7 * stone) * cushion + 0.14 * (grain.r - 0.25);
own *= mix(vec3(1.0), mix(mix(vec3(0.86, 0.8, 0.76), vec3(1.2, 1.26, 1.3), turf), vec3(0.7, 0.74, 0.82), stone), wall * near);
own *= mix(vec3(1.0), mix(vec3(0.88, 0.8, 0.78), vec3(1.2, 1.24, 1.36), turf), vein * (1.0 - 0.7 * near));
own *= mix(vec3(1.0), vec3(1.26, 1.1, 1.0), (1.0 - smoothstep(0.14, 0.24, cell.b)) * (1.0 - stone));
diffuseColor.rgb = own;`;

const SHEEN = 'roughnessFactor -= 0.4 * smoothstep(0.05, 0.4, cell.r) * near;';

/** The horizon is only a stone's throw away: air that thickens at a grazing look still gives it depth. */
const HAZE = /* glsl */ `
float grazing = 1.0 - abs(dot(normalize(cameraPosition - vGroundPlace), normalize(vGroundPlace)));
outgoingLight = mix(outgoingLight, air, 0.3 * pow(max(0.0, grazing), 5.0) * smoothstep(25.0, 120.0, away));`;

/** The compact planet's ground: its vertex colours, as a carpet of living cells. */
export function livingGroundMaterial(): MeshStandardMaterial {
  const material = new MeshStandardMaterial({ vertexColors: true, roughness: 0.95 });
  material.customProgramCacheKey = () => 'cell-terrain-compact';
  material.onBeforeCompile = (shader) => {
    shader.uniforms.tissue = { value: tissuePattern() };
    shader.uniforms.air = { value: AIR };
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { before: 'void main()', put: VARYINGS },
      { after: '#include <begin_vertex>', put: 'vGroundPlace = position;' },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { before: 'void main()', put: VARYINGS + DECLARATIONS },
      { after: '#include <color_fragment>', put: PAINT },
      { after: '#include <roughnessmap_fragment>', put: SHEEN },
      { before: '#include <opaque_fragment>', put: HAZE },
    );
  };
  return material;
}
