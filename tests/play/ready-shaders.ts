import { type Material, type Mesh, type Object3D, ShaderMaterial } from 'three';
import type { SceneRenderer } from '../../src/engine/contracts/engine-host';
import { meshesOf, programSamples, shownMeshesOf } from '../../src/engine/rendering/shader-kinds';

/** Stands before a renderer, and notes what is drawn without having been compiled before: the picture would stutter. */
export class ReadyShaders {
  readonly late = new Set<string>();
  readonly renderer: SceneRenderer;
  private readonly kinds = new Set<string>();
  private readonly sources = new Set<string>();

  constructor(renderer: SceneRenderer) {
    this.renderer = Object.assign(Object.create(renderer), {
      compile: (samples: Object3D) => void this.take(meshesOf([samples])),
      render: (scene: Object3D) => {
        for (const { name, parent, material } of this.take(shownMeshesOf([scene]))) {
          const { type } = material as Material;
          this.late.add(
            `${name || parent?.name} ${type} ${(material as Material).customProgramCacheKey().slice(0, 60)}`,
          );
        }
      },
    });
  }

  /** Those of which nothing like them was met before. */
  private take(meshes: readonly Mesh[]): Mesh[] {
    const { kinds, sources } = this;
    return (programSamples(meshes, kinds).children as Mesh[]).filter(({ material }) => {
      if (!(material instanceof ShaderMaterial)) return true;
      const source = material.vertexShader + material.fragmentShader;
      const isNew = !sources.has(source);
      sources.add(source);
      return isNew;
    });
  }
}
