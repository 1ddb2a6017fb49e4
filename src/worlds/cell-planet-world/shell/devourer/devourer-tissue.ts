import { PatternedTissue, seeThrough, type TissuePattern } from '../patterned-tissue';

/** Clear layers are drawn in this order from every side, so that none pops; what the player must find comes last. */
export const LAYERS = { marks: 3, lobes: 4, shell: 5, walls: 6, nucleus: 7, amber: 8, lysosomes: 9 } as const;

/** Of tissue that nothing has happened to. */
export const CALM_GLOW = 0.12;

export function devourerTissue(color: number, opacity: number, pattern?: TissuePattern): PatternedTissue {
  const finish = { color, roughness: 0.4, emissive: 0x294d3f, emissiveIntensity: CALM_GLOW };
  return new PatternedTissue(pattern, { ...finish, ...seeThrough(opacity) });
}

/** A net of veins over the dome, which gives the eye something to hold where the skin is nearly clear. */
export const SHELL_VEINS: TissuePattern = {
  name: 'devourer-shell',
  paint: /* glsl */ `
vec2 skin = normalize(vLocal).xz / (1.0 + 0.55 * normalize(vLocal).y);
float wall = cellWalls(6.0 * skin + 0.22 * sin(14.0 * skin.yx));
float vein = 1.0 - smoothstep(0.02, 0.11, wall);
diffuseColor.rgb *= 1.0 - 0.35 * vein;
diffuseColor.a *= 1.0 + 2.6 * vein + 1.2 * (1.0 - smoothstep(0.0, 0.5, wall));`,
};

/** Grains of what it has eaten. */
export const GRAINS: TissuePattern = {
  name: 'devourer-grains',
  paint: /* glsl */ `
float grain = smoothstep(0.1, 0.7, cellWalls(3.2 * normalize(vLocal).xz / (1.0 + 0.7 * abs(normalize(vLocal).y))));
diffuseColor.rgb *= 0.72 + 0.6 * grain;
diffuseColor.a = min(1.0, diffuseColor.a * (0.9 + 0.6 * grain));`,
};

/** Plump cells between dense walls, and a thick hem. */
export const WALL_CELLS: TissuePattern = {
  name: 'devourer-wall',
  paint: /* glsl */ `
float wall = cellWalls(vLocal.xy * vec2(0.5, 0.36) + 0.12 * sin(1.3 * vLocal.yx));
float vein = 1.0 - smoothstep(0.03, 0.16, wall);
float hem = smoothstep(4.5, 5.4, abs(vLocal.y));
diffuseColor.rgb *= mix(0.68 + 0.4 * wall, 1.35, max(vein, hem));
diffuseColor.a = min(1.0, diffuseColor.a * (0.85 + 0.7 * max(vein, hem)));`,
};
