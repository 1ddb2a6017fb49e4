import type { Color, Mesh, MeshStandardMaterial } from 'three';

/** Colours of the small features that all structures and vehicles share. */
export const DetailColours = { steel: 0x455a59, pale: 0xc9c8b0, slate: 0x354747, amber: 0xe4b563 } as const;

/** Left and right of a mesh. */
export const SIDES = [-1, 1] as const;

/** The mesh's own colour, darker or lighter by a factor. */
export function shadeOf(mesh: Mesh, factor: number): Color {
  return (mesh.material as MeshStandardMaterial).color.clone().multiplyScalar(factor);
}
