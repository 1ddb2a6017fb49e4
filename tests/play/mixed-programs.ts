import { type Material, type Object3D, ShaderMaterial } from 'three';
import { vi } from 'vitest';
import { copyMaterial } from '../../src/engine/library';
import { getOrMake } from '../../src/math/maps';
import { compileShader, compileShaders } from './compiled-shaders';

function codeOf(material: Material): string {
  const compiling = vi.spyOn(material, 'onBeforeCompile');
  compileShader(material);
  const [{ vertexShader, fragmentShader }] = compiling.mock.calls[0]!;
  compiling.mockRestore();
  return `${vertexShader}\n${fragmentShader}`;
}

/**
 * Materials of one kind and key share the program of whichever is drawn first. These keys belong to several codes, so
 * that some things would look like others.
 */
export function findMixedPrograms(scene: Object3D): string[] {
  const codes = new Map<string, Set<string>>();
  for (const { material } of compileShaders(scene)) {
    // Told apart by their code.
    if (material instanceof ShaderMaterial) continue;
    const key = [material.type, material.customProgramCacheKey(), JSON.stringify(material.defines)].join(' ');
    getOrMake(codes, key, () => new Set<string>()).add(codeOf(material));
  }
  return [...codes].flatMap(([key, { size }]) => (size > 1 ? key : []));
}

/** Debris wears copies of what has broken: the keys of materials whose copy lacks some of their code. */
export function findLostFinishes(scene: Object3D): string[] {
  return compileShaders(scene).flatMap(({ material }) => {
    if (material instanceof ShaderMaterial || material.userData.cellSnapshotShader === false) return [];
    return codeOf(copyMaterial({ source: material })) === codeOf(material) ? [] : material.customProgramCacheKey();
  });
}
