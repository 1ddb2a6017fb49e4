import { IcosahedronGeometry, Mesh } from 'three';
import { TissueMaterial } from '../../../cell-creatures';
import { PatternedTissue } from '../patterned-tissue';
import type { BiostructureFamily, HullPlan } from './families';

/** Of the emissive colour. */
export const TISSUE_GLOW = { resting: 0.13, struck: 0.58 };

const TISSUE = { metalness: 0.01, emissive: 0x193b32, emissiveIntensity: TISSUE_GLOW.resting };

export function hullMaterial(
  { kind, colours, bands }: BiostructureFamily,
  { colour, opacity = 1 }: HullPlan,
): PatternedTissue {
  const paint = /* glsl */ `
    vec3 p = vLocal;
    float grain = sin(8.0 * p.x + sin(7.0 * p.y)) * sin(9.0 * p.z + 2.0 * p.y);
    diffuseColor.rgb = mix(diffuseColor.rgb * (0.93 + 0.025 * grain), vec3(0.77, 0.78, 0.59), 0.32 * saturate(${bands}));`;
  return new PatternedTissue(
    { name: `biostructure-${kind}`, paint },
    {
      ...TISSUE,
      color: colours[colour],
      roughness: 0.53,
      opacity,
      transparent: opacity < 1,
      depthWrite: opacity >= 0.8,
    },
  );
}

export function createEnclosedOrganelle(radius: number, color: number): Mesh {
  const mesh = new Mesh(new IcosahedronGeometry(radius, 1), new TissueMaterial({ ...TISSUE, color, roughness: 0.38 }));
  mesh.name = 'enclosed-organelle';
  mesh.scale.set(1, 1.25, 0.8);
  return mesh;
}
