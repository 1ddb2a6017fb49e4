import { Color, DoubleSide, MeshStandardMaterial } from 'three';
import { patchShader } from '../kit/patch-shader';
import { skinEntry } from './pattern-canvas';

/** Rubber and running gear of every animal pattern. */
const PATTERN_TRIM = '#262f2c';

export function fleetColours(skin: string): [coat: Color, accent: Color, trim: Color] {
  const { cosmetic, colors } = skinEntry(skin);
  return [new Color(colors[0]), new Color(colors[1]), new Color(cosmetic ? colors[2] : PATTERN_TRIM)];
}

/** For the tanks of the model files, before its shader is patched. */
export function fleetMaterial(): MeshStandardMaterial {
  return new MeshStandardMaterial({
    vertexColors: true,
    flatShading: true,
    roughness: 0.54,
    metalness: 0.24,
    envMapIntensity: 0.65,
    // Hulls are open below: by their far sides alone they would let the sun through.
    shadowSide: DoubleSide,
  });
}

const VARYINGS = /* glsl */ `
varying vec3 vFleetMask;
varying float vFleetTone;
varying vec2 vFleetUv;
`;

export function paintVertices(shader: string): string {
  return patchShader(
    shader,
    {
      after: '#include <common>',
      put: `attribute vec3 fleetMask;
attribute float fleetTone;
attribute vec2 fleetUV;${VARYINGS}`,
    },
    {
      after: '#include <begin_vertex>',
      put: `vFleetMask = fleetMask;
vFleetTone = fleetTone;
vFleetUv = fleetUV;`,
    },
  );
}

/**
 * `skin` declares `fleetCoat()`, `fleetAccent` and `fleetTrim`. Painted plates read as metal, trim as rubber, whatever
 * the material itself says.
 */
export function paintFragments(shader: string, skin: string): string {
  return patchShader(
    shader,
    { after: '#include <common>', put: VARYINGS + skin },
    {
      replace: '#include <color_fragment>',
      put: `vec3 fleetColour = mix(vColor.rgb, fleetCoat() * vFleetTone, vFleetMask.x);
fleetColour = mix(fleetColour, fleetAccent, vFleetMask.y);
fleetColour = mix(fleetColour, fleetTrim, vFleetMask.z);
diffuseColor.rgb *= fleetColour;`,
    },
    {
      after: '#include <roughnessmap_fragment>',
      put: `roughnessFactor = mix(0.52, 0.94, clamp(vFleetMask.z, 0.0, 1.0));`,
    },
    {
      after: '#include <metalnessmap_fragment>',
      put: `metalnessFactor = mix(0.27, 0.015, clamp(vFleetMask.z, 0.0, 1.0));`,
    },
  );
}
