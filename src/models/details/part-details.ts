import type { Mesh } from 'three';
import type { Triple } from '../../math/vectors';
import { addDetailBox } from './detail-boxes';
import { DetailColours, SIDES, shadeOf } from './detail-colours';

const { steel, pale, slate, amber } = DetailColours;
const EIGHTH = Math.PI / 4;

/** Mullions between the panes, and a frame bar above and below. */
export function decorateWindow(mesh: Mesh): void {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  const spansZ = sx < sz;
  const width = spansZ ? sz : sx;
  const panes = Math.min(5, Math.ceil(width / 2));
  for (let pane = 1; pane < panes; pane++) {
    const offset = -width / 2 + (pane * width) / panes;
    const size: Triple = spansZ ? [sx + 0.025, sy, 0.055] : [0.055, sy, sz + 0.025];
    addDetailBox(mesh, steel, size, spansZ ? [0, 0, offset] : [offset, 0, 0]);
  }
  for (const side of SIDES) addDetailBox(mesh, pale, [sx + 0.035, 0.065, sz + 0.035], [0, (side * sy) / 2, 0]);
}

/** Battens across the slope and a rail along each edge. */
export function decorateRoof(mesh: Mesh): void {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  const battens = Math.min(9, Math.ceil(sz / 1.7));
  const colour = shadeOf(mesh, 0.76);
  for (let j = 0; j < battens; j++) {
    addDetailBox(
      mesh,
      colour,
      [0.97 * sx, 0.045, 0.045],
      [0, sy / 2 + 0.025, ((j - (battens - 1) / 2) * sz) / battens],
    );
  }
  for (const side of SIDES) addDetailBox(mesh, pale, [0.075, 0.08, 0.98 * sz], [side * 0.475 * sx, sy / 2 + 0.045, 0]);
}

/** Louvres, a warning panel and two posts on the front of a machine. */
export function decorateEquipment(mesh: Mesh): void {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  for (let j = 0; j < 4; j++) {
    addDetailBox(mesh, slate, [0.58 * sx, 0.09, 0.065], [0, (-0.23 + 0.15 * j) * sy, sz / 2 + 0.035]);
  }
  addDetailBox(mesh, amber, [0.26 * sx, 0.18 * sy, 0.07], [0.27 * sx, 0.28 * sy, sz / 2 + 0.04]);
  for (const side of SIDES) addDetailBox(mesh, pale, [0.09, 0.6 * sy, 0.07], [side * 0.4 * sx, 0, sz / 2 + 0.04]);
}

const taperedVessels = new Set(['nose', 'warhead', 'fairing']);

/** Two rings of lugs, closer to the axis where the vessel narrows, and a plate where it does not. */
export function decorateVessel(mesh: Mesh, tag: string): void {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  const tapered = taperedVessels.has(tag);
  for (const ring of [-0.3, 0.3]) {
    const reach = tapered ? 0.5 * (0.5 - ring) : 0.5;
    for (let j = 0; j < 8; j++) {
      const turn = j * EIGHTH;
      addDetailBox(
        mesh,
        ring < 0 ? steel : pale,
        [0.08 * sx, 0.055, 0.05 * sz],
        [reach * sx * Math.sin(turn), ring * sy, reach * sz * Math.cos(turn)],
        [0, turn, 0],
      );
    }
  }
  if (tapered) return;
  addDetailBox(mesh, amber, [0.28 * sx, Math.min(1, 0.19 * sy), 0.065], [0, 0.16 * sy, sz / 2 + 0.036]);
  addDetailBox(mesh, steel, [0.32 * sx, 0.05, 0.07], [0, 0.16 * sy, sz / 2 + 0.07]);
}

/** Strips of bark along the corners. */
export function decorateTrunk(mesh: Mesh): void {
  const { x: sx, y: sy, z: sz } = mesh.scale;
  for (const across of SIDES) {
    for (const along of SIDES) {
      addDetailBox(mesh, 0x614535, [0.035, 0.84 * sy, 0.035], [across * 0.38 * sx, 0, along * 0.38 * sz]);
    }
  }
}
