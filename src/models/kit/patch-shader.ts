/** GLSL to `put` after, before or in place of the first occurrence of an anchor. */
type ShaderEdit = { put: string } & ({ after: string } | { before: string } | { replace: string });

/**
 * Applies the edits in their order. A missing anchor throws: after an update of three a bare `replace` would change
 * nothing and say nothing.
 */
export function patchShader(source: string, ...edits: ShaderEdit[]): string {
  return edits.reduce(applyEdit, source);
}

function applyEdit(source: string, edit: ShaderEdit): string {
  const anchor = 'after' in edit ? edit.after : 'before' in edit ? edit.before : edit.replace;
  const start = source.indexOf(anchor);
  if (start < 0) throw new Error(`patchShader: the shader has no "${anchor}"`);
  const text = 'after' in edit ? `${anchor}\n${edit.put}` : 'before' in edit ? `${edit.put}\n${anchor}` : edit.put;
  return source.slice(0, start) + text + source.slice(start + anchor.length);
}
