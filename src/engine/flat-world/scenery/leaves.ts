import { type BufferGeometry, DoubleSide, MeshLambertMaterial, type Texture, type Vector4 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { editShaders } from '../../../models/kit/patch-shader';
import { FOLIAGE_FRAGMENT_PARS, FOLIAGE_GLOW, FOLIAGE_NORMAL, FOLIAGE_PARS, FOLIAGE_VERTEX } from './foliage-shader';
import { type LeafyForm, leafyCone, leafyCrown, leafyFrond, leafyHedge } from './leafy-forms';
import { NATURE_GEOMETRIES } from './nature-geometries';

/** How many leaves a crown has and how large they are, by quality level. */
const GROWTH = [
  { leaves: 22, size: 1.6 },
  { leaves: 80, size: 1.2 },
  { leaves: 150, size: 1 },
] as const;

/** Stands for the boxes that are hedges: any other box stays bare. */
export const HEDGE = NATURE_GEOMETRIES.box.clone();

/** Where the hills keep the sun off the land. */
export type HillShade = { readonly form: Texture; readonly frame: Vector4 };

/** The leafy forms of crowns and their material, for any world. A crown takes its instance's colour or its material's. */
export class Leaves {
  readonly material = new MeshLambertMaterial({ side: DoubleSide });
  /** By the plain form. */
  readonly forms: ReadonlyMap<BufferGeometry, LeafyForm> = new Map<BufferGeometry, LeafyForm>([
    [NATURE_GEOMETRIES.crown, leafyCrown(GROWTH[2].leaves)],
    [NATURE_GEOMETRIES.cone, leafyCone(GROWTH[2].leaves)],
    [NATURE_GEOMETRIES.frond, leafyFrond(GROWTH[2].leaves)],
    [HEDGE, leafyHedge(GROWTH[2].leaves)],
  ]);
  private readonly time = { value: 0 };
  private readonly size = { value: 1 };

  constructor(land?: HillShade) {
    const { material } = this;
    if (land) material.defines = { HILL_SHADE: '' };
    editShaders(material, 'foliage', {
      uniforms: () => ({
        foliageTime: this.time,
        groundForm: { value: land?.form },
        groundFrame: { value: land?.frame },
        leafSize: this.size,
      }),
      vertex: [
        { after: '#include <common>', put: FOLIAGE_PARS },
        { replace: '#include <begin_vertex>', put: FOLIAGE_VERTEX },
      ],
      fragment: [
        { after: '#include <common>', put: FOLIAGE_FRAGMENT_PARS },
        { after: '#include <color_fragment>', put: 'diffuseColor.rgb *= vLeafShade;' },
        { replace: '#include <normal_fragment_maps>', put: FOLIAGE_NORMAL },
        { replace: '#include <aomap_fragment>', put: FOLIAGE_GLOW },
      ],
    });
  }

  /** Once for each frame; `seconds` of any steady clock move the wind. */
  update(seconds: number, quality: QualityLevel): void {
    const { leaves, size } = GROWTH[quality];
    this.time.value = seconds;
    this.size.value = size;
    for (const { geometry, coreVertices, leafVertices } of this.forms.values()) {
      geometry.setDrawRange(0, coreVertices + leaves * leafVertices);
    }
  }
}
