import type { IUniform, Material } from 'three';

/** GLSL to `put` after, before or in place of the first occurrence of an anchor. */
export type ShaderEdit = { put: string } & ({ after: string } | { before: string } | { replace: string });

interface MaterialEdits {
  /** Asked for when the shader is made. */
  uniforms?: () => Record<string, IUniform>;
  vertex?: readonly ShaderEdit[];
  fragment?: readonly ShaderEdit[];
}

/** Edits the shaders that three makes for a material. Materials of the same class and `key` share them. */
export function editShaders<M extends Material>(
  material: M,
  key: string,
  { uniforms, vertex = [], fragment = [] }: MaterialEdits,
): M {
  material.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, uniforms?.());
    shader.vertexShader = patchShader(shader.vertexShader, ...vertex);
    shader.fragmentShader = patchShader(shader.fragmentShader, ...fragment);
  };
  material.customProgramCacheKey = () => key;
  return material;
}

/**
 * Applies the edits in their order. A missing anchor throws: after an update of three a bare `replace` would change
 * nothing and say nothing.
 */
export function patchShader(source: string, ...edits: readonly ShaderEdit[]): string {
  return edits.reduce(applyEdit, source);
}

function applyEdit(source: string, edit: ShaderEdit): string {
  const anchor = 'after' in edit ? edit.after : 'before' in edit ? edit.before : edit.replace;
  const start = source.indexOf(anchor);
  if (start < 0) throw new Error(`patchShader: the shader has no "${anchor}"`);
  const text = 'after' in edit ? `${anchor}\n${edit.put}` : 'before' in edit ? `${edit.put}\n${anchor}` : edit.put;
  return source.slice(0, start) + text + source.slice(start + anchor.length);
}
