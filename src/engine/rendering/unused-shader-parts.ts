import { ShaderChunk } from 'three';

/** Conditions that no material, lamp or renderer of ours ever meets. */
const UNUSED = [
  /^ifdef USE_(IRIDESCENCE|ANISOTROPY|RETROREFLECTION|SHEEN|DIFFUSE_ROUGHNESS|TRANSMISSION|THICKNESS|DISPERSION)/,
  /^ifdef USE_(ALPHAHASH|LIGHTMAP|AOMAP|REVERSED_DEPTH_BUFFER|BATCHING)/,
  /^if defined\( USE_(SHEEN|LOGARITHMIC_DEPTH_BUFFER) \)$/,
  /^if NUM_(RECT_AREA_LIGHTS|LIGHT_PROBE_GRIDS|SUN_LIGHT_SHADOWS|POINT_LIGHT_SHADOWS|SPOT_LIGHT_SHADOWS) > 0$/,
  /^if NUM_CLIPPING_PLANES > 0$/,
];

/**
 * Once, before the first shader is compiled. Of a standard material's 100 kB of text most lies in branches that the
 * driver skips, but three must put them together and the driver must read them, for every single program.
 */
export function dropUnusedShaderParts(): void {
  const chunks: Record<string, string> = ShaderChunk;
  for (const name in chunks) chunks[name] = withoutUnused(chunks[name]!);
}

export function withoutUnused(source: string): string {
  const kept: string[] = [];
  /** Of every condition that is open: whether it is unused, and whether its text goes. */
  const open: { isUnused: boolean; isCut: boolean }[] = [];
  for (const line of source.split('\n')) {
    const [, directive, word] = /^\s*#((if|elif|else|endif).*)/.exec(line) ?? [];
    const top = open.at(-1);
    if (word === 'if') {
      const isUnused = UNUSED.some((condition) => condition.test(directive!.trim()));
      open.push({ isUnused, isCut: isUnused });
      if (isUnused) continue;
    } else if (word && top?.isUnused) {
      if (word === 'elif') throw new Error(`An unused part of a shader has another choice: ${line}`);
      top.isCut = false;
      if (word === 'endif') open.pop();
      continue;
    }
    if (!open.some(({ isCut }) => isCut)) kept.push(line);
    if (word === 'endif') open.pop();
  }
  return kept.join('\n');
}
