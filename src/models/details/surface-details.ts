import type { Color, Mesh } from 'three';
import type { Triple } from '../../math/vectors';
import { addDetailBox } from './detail-boxes';
import { shadeOf } from './detail-colours';

/** How far a detail stands out of either face of its panel, m. */
const RELIEF = 0.035;

type Axis = 0 | 1 | 2;

/** A box part seen as a panel: how wide and high it is, and which way it is thin. */
class Panel {
  readonly width: number;
  readonly height: number;
  private readonly size: Triple;
  private readonly thin: Axis;
  private readonly across: Axis;
  private readonly up: Axis;

  constructor(private readonly mesh: Mesh) {
    this.size = mesh.scale.toArray() as Triple;
    const [sx, sy, sz] = this.size;
    this.thin = sy < Math.min(sx, sz) ? 1 : sx < sz ? 0 : 2;
    this.up = this.thin === 1 ? 2 : 1;
    this.across = this.thin === 0 ? 2 : 0;
    this.width = this.size[this.across];
    this.height = this.size[this.up];
  }

  /** One box through the whole panel, which shows on both of its faces. */
  add(colour: Color, width: number, height: number, u: number, v: number, relief = RELIEF): void {
    const size: Triple = [0, 0, 0];
    const position: Triple = [0, 0, 0];
    size[this.thin] = this.size[this.thin] + 2 * relief;
    size[this.across] = width;
    size[this.up] = height;
    position[this.across] = u;
    position[this.up] = v;
    addDetailBox(this.mesh, colour, size, position);
  }
}

/** A dark course at the foot, a light one on top, and piers between them on a long wall. */
function layStones(mesh: Mesh, panel: Panel): void {
  const { width, height } = panel;
  const course = Math.min(1.1, 0.14 * height);
  panel.add(shadeOf(mesh, 0.62), width + 0.3, course, 0, (course - height) / 2, 0.15);
  panel.add(shadeOf(mesh, 1.15), width + 0.3, course / 2, 0, height / 2 - 0.3 * course, 0.15);
  const bays = Math.floor(width / 5);
  for (let pier = 1; pier < bays; pier++) {
    panel.add(shadeOf(mesh, 0.84), 0.8, height - 0.4 * course, (pier / bays - 0.5) * width, -0.2 * course, 0.32);
  }
}

/** Upright boards, every other one a little proud, held by two rails. */
function layPlanks(mesh: Mesh, panel: Panel): void {
  const boards = Math.min(6, Math.max(1, Math.round(panel.width / 1.1)));
  const colour = shadeOf(mesh, 0.88);
  for (let board = 0; board < boards; board++) {
    const u = ((board + 0.5) / boards - 0.5) * panel.width;
    panel.add(colour, (0.45 * panel.width) / boards, panel.height * 0.97, u, 0);
  }
  const rail = shadeOf(mesh, 0.7);
  for (const side of [-0.3, 0.3]) panel.add(rail, panel.width, 0.07, 0, side * panel.height);
}

/** Pressed sheet metal: upright ribs and a sill. */
function layRibs(mesh: Mesh, panel: Panel): void {
  const ribs = Math.min(7, Math.max(2, Math.round(panel.width / 0.9)));
  const colour = shadeOf(mesh, 0.86);
  for (let rib = 0; rib < ribs; rib++) {
    panel.add(colour, 0.11, panel.height * 0.985, ((rib + 0.5) / ribs - 0.5) * panel.width, 0);
  }
  panel.add(shadeOf(mesh, 0.72), panel.width, Math.min(0.22, 0.1 * panel.height), 0, -0.44 * panel.height);
}

/** Gives a panel the look of masonry, boards or pressed sheet metal. */
export function decorateSurface(mesh: Mesh, style: 'stone' | 'wood' | 'rib'): void {
  const panel = new Panel(mesh);
  if (style === 'stone') layStones(mesh, panel);
  else if (style === 'wood') layPlanks(mesh, panel);
  else layRibs(mesh, panel);
}
