/*
 * Records trim boxes on a barrel or a crate, placed by the mesh's scale so that they follow its
 * proportions.
 */
import type { Mesh } from 'three';
import { addDetailBox, addDetailStrut } from './detail-boxes';
import { DetailColours, SIDES } from './detail-colours';

const { steel, amber } = DetailColours;

export function decorateCargo(mesh: Mesh, kind: 'barrel' | 'crate'): void {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  if (kind === 'barrel') {
    for (let stave = 0; stave < 8; stave++) {
      // Staves stand 45° apart and face outwards: stave 2 turns by π/2 and sits at x = sx / 2, z =
      // 0.
      const turn = (stave * Math.PI) / 4;
      const at = { x: 0.5 * sx * Math.sin(turn), z: 0.5 * sz * Math.cos(turn) };
      addDetailBox(mesh, steel, [0.07, 0.75 * sy, 0.07], [at.x, 0, at.z], [0, turn, 0]);
    }
    addDetailBox(mesh, amber, [0.35 * sx, 0.04, 0.12 * sz], [0, sy / 2 + 0.025, 0.17 * sz]);
    return;
  }
  for (const face of SIDES) {
    // Brace, boards and amber plate end 0.0415, 0.044 and 0.0645 m outside the face, so their
    // outer sides never coincide and flicker.
    const z = face * (sz / 2 + 0.014);
    addDetailStrut(mesh, steel, [-0.36 * sx, -0.35 * sy, z], [0.36 * sx, 0.35 * sy, z], 0.055);
    for (const edge of SIDES) {
      addDetailBox(mesh, 0x6c5940, [0.93 * sx, 0.075, 0.04], [0, edge * 0.35 * sy, face * (sz / 2 + 0.024)]);
    }
  }
  addDetailBox(mesh, amber, [0.28 * sx, 0.17 * sy, 0.035], [0, 0, sz / 2 + 0.047]);
}
