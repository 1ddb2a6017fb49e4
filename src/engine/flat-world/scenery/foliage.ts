import {
  type BufferGeometry,
  DoubleSide,
  InstancedMesh,
  type Mesh,
  MeshLambertMaterial,
  type Object3D,
  type Texture,
  type Vector4,
} from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { patchShader } from '../../../models/kit/patch-shader';
import type { DebrisItem } from '../../contracts/debris';
import type { DrawnTree } from './drawn-tree';
import { FOLIAGE_GLOW, FOLIAGE_NORMAL, FOLIAGE_PARS, FOLIAGE_VERTEX } from './foliage-shader';
import type { PartLook } from './forest-batcher';
import { type LeafyForm, leafyCone, leafyCrown } from './leafy-forms';
import { NATURE_GEOMETRIES } from './nature-geometries';

/** How many leaves a crown has and how large they are, by quality level. */
const GROWTH = [
  { leaves: 22, size: 1.6 },
  { leaves: 80, size: 1.2 },
  { leaves: 150, size: 1 },
] as const;
/** Crowns of one form that can fall or lie about at a time; further ones are bare. */
const LOOSE_CROWNS = 160;
/** m; smaller pieces of a crown's form are flowers. */
const SMALLEST_CROWN = 0.6;

/** Where the hills keep the sun off the land. */
type HillShade = { readonly form: Texture; readonly frame: Vector4 };

/** The leaves of all trees. They are only drawn: rounds, shadows and debris know the plain forms inside them. */
export class Foliage {
  private readonly material = new MeshLambertMaterial({ side: DoubleSide });
  private readonly time = { value: 0 };
  private readonly size = { value: 1 };
  /** By the plain form. */
  private readonly forms = new Map<BufferGeometry, LeafyForm & { loose: InstancedMesh }>();

  constructor(
    scene: Object3D,
    private readonly trees: readonly DrawnTree[],
    private readonly debris: { readonly items: readonly Pick<DebrisItem, 'm' | 'baseScale'>[] },
    private readonly quality: { readonly level: QualityLevel },
    land?: HillShade,
  ) {
    const { material } = this;
    if (land) material.defines = { HILL_SHADE: '' };
    material.onBeforeCompile = (shader) => {
      shader.uniforms.foliageTime = this.time;
      shader.uniforms.groundForm = { value: land?.form };
      shader.uniforms.groundFrame = { value: land?.frame };
      shader.uniforms.leafSize = this.size;
      shader.vertexShader = patchShader(
        shader.vertexShader,
        { after: '#include <common>', put: FOLIAGE_PARS },
        { replace: '#include <begin_vertex>', put: FOLIAGE_VERTEX },
      );
      shader.fragmentShader = patchShader(
        shader.fragmentShader,
        { after: '#include <common>', put: 'varying float vCrownSun;' },
        { replace: '#include <normal_fragment_maps>', put: FOLIAGE_NORMAL },
        { replace: '#include <aomap_fragment>', put: FOLIAGE_GLOW },
      );
    };
    material.customProgramCacheKey = () => 'foliage';
    const { leaves } = GROWTH[2];
    for (const [plain, form] of [
      [NATURE_GEOMETRIES.crown, leafyCrown(leaves)],
      [NATURE_GEOMETRIES.cone, leafyCone(leaves)],
    ] as const) {
      const loose = new InstancedMesh(form.geometry, material, LOOSE_CROWNS);
      loose.name = 'loose-foliage';
      loose.setColorAt(0, material.color);
      loose.receiveShadow = true;
      loose.frustumCulled = false;
      loose.visible = false;
      loose.userData.visualOnly = true;
      scene.add(loose);
      this.forms.set(plain, { ...form, loose });
    }
  }

  /** How the forest draws a part of that form; nothing for wood. */
  lookOf(plain: BufferGeometry): PartLook | undefined {
    const form = this.forms.get(plain);
    return form && { geometry: form.geometry, material: this.material };
  }

  /** Once for each frame; `seconds` of any steady clock move the wind. */
  update(seconds: number): void {
    const { leaves, size } = GROWTH[this.quality.level];
    this.time.value = seconds;
    this.size.value = size;
    for (const { geometry, coreVertices, leafVertices, loose } of this.forms.values()) {
      geometry.setDrawRange(0, coreVertices + leaves * leafVertices);
      loose.count = 0;
      loose.visible = false;
    }
    for (const tree of this.trees) {
      if (!tree.falling || !tree.alive || !tree.g.visible) continue;
      for (const part of tree.renderParts) this.dress(part);
    }
    for (const { m, baseScale } of this.debris.items)
      if (m.visible && baseScale.x > SMALLEST_CROWN) this.dress(m as Mesh);
  }

  /** What falls or has fallen has left the forest and draws its plain form itself. */
  private dress(mesh: Mesh): void {
    const loose = this.forms.get(mesh.geometry)?.loose;
    if (!loose || loose.count === LOOSE_CROWNS) return;
    mesh.updateWorldMatrix(true, false);
    loose.setMatrixAt(loose.count, mesh.matrixWorld);
    loose.setColorAt(loose.count++, (mesh.material as MeshLambertMaterial).color);
    loose.visible = true;
    loose.instanceMatrix.needsUpdate = true;
    if (loose.instanceColor) loose.instanceColor.needsUpdate = true;
  }
}
