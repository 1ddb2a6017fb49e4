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
import { FOLIAGE_GLOW, FOLIAGE_NORMAL, FOLIAGE_PARS, FOLIAGE_VERTEX } from './foliage-shader';
import type { PartLook } from './forest-batcher';
import { type LeafyForm, leafyCone, leafyCrown } from './leafy-forms';
import { NATURE_GEOMETRIES } from './nature-geometries';
import type { Tree } from './tree';

/** How many leaves a crown has and how large they are, by quality level. */
const GROWTH = [
  { leaves: 22, size: 1.6 },
  { leaves: 80, size: 1.2 },
  { leaves: 150, size: 1 },
] as const;
/** Crowns of one form that can be on their way down at a time; further ones fall bare. */
const FALLING_CROWNS = 96;

/** Where the hills keep the sun off the land. */
type HillShade = { readonly form: Texture; readonly frame: Vector4 };

/** The leaves of all trees. They are only drawn: rounds, shadows and debris know the plain forms inside them. */
export class Foliage {
  private readonly material = new MeshLambertMaterial({ side: DoubleSide });
  private readonly time = { value: 0 };
  private readonly size = { value: 1 };
  /** By the plain form. */
  private readonly forms = new Map<BufferGeometry, LeafyForm & { falling: InstancedMesh }>();

  constructor(
    scene: Object3D,
    private readonly trees: readonly Tree[],
    private readonly quality: { readonly level: QualityLevel },
    land: HillShade,
  ) {
    const { material } = this;
    material.onBeforeCompile = (shader) => {
      shader.uniforms.foliageTime = this.time;
      shader.uniforms.groundForm = { value: land.form };
      shader.uniforms.groundFrame = { value: land.frame };
      shader.uniforms.leafSize = this.size;
      shader.vertexShader = shader.vertexShader
        .replace('#include <common>', `#include <common>\n${FOLIAGE_PARS}`)
        .replace('#include <begin_vertex>', FOLIAGE_VERTEX);
      shader.fragmentShader = shader.fragmentShader
        .replace('#include <common>', '#include <common>\nvarying float vCrownSun;')
        .replace('#include <normal_fragment_maps>', FOLIAGE_NORMAL)
        .replace('#include <aomap_fragment>', FOLIAGE_GLOW);
    };
    material.customProgramCacheKey = () => 'foliage';
    const { leaves } = GROWTH[2];
    for (const [plain, form] of [
      [NATURE_GEOMETRIES.crown, leafyCrown(leaves)],
      [NATURE_GEOMETRIES.cone, leafyCone(leaves)],
    ] as const) {
      const falling = new InstancedMesh(form.geometry, material, FALLING_CROWNS);
      falling.name = 'falling-foliage';
      falling.setColorAt(0, material.color);
      falling.receiveShadow = true;
      falling.frustumCulled = false;
      falling.visible = false;
      falling.userData.visualOnly = true;
      scene.add(falling);
      this.forms.set(plain, { ...form, falling });
    }
  }

  /** How the forest draws a part of that form; nothing for wood. */
  lookOf(plain: BufferGeometry): PartLook | undefined {
    const form = this.forms.get(plain);
    return form && { geometry: form.geometry, material: this.material };
  }

  /** Once for each picture; `seconds` of any steady clock move the wind. */
  update(seconds: number): void {
    const { leaves, size } = GROWTH[this.quality.level];
    this.time.value = seconds;
    this.size.value = size;
    for (const { geometry, coreVertices, leafVertices, falling } of this.forms.values()) {
      geometry.setDrawRange(0, coreVertices + leaves * leafVertices);
      falling.count = 0;
      falling.visible = false;
    }
    for (const tree of this.trees) if (tree.falling && tree.alive && tree.g.visible) this.dress(tree);
  }

  /** A falling tree has left the forest and draws its plain forms itself. */
  private dress({ g, renderParts }: Tree): void {
    g.updateMatrixWorld();
    for (const { geometry, material, matrixWorld } of renderParts as Mesh<BufferGeometry, MeshLambertMaterial>[]) {
      const falling = this.forms.get(geometry)?.falling;
      if (!falling || falling.count === FALLING_CROWNS) continue;
      falling.setMatrixAt(falling.count, matrixWorld);
      falling.setColorAt(falling.count++, material.color);
      falling.visible = true;
      falling.instanceMatrix.needsUpdate = true;
      if (falling.instanceColor) falling.instanceColor.needsUpdate = true;
    }
  }
}
