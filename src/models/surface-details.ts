import type { Color, Mesh } from 'three';
import type { Triple } from '../math/vectors';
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
  add(colour: Color, width: number, height: number, u: number, v: number): void {
    const size: Triple = [0, 0, 0];
    const position: Triple = [0, 0, 0];
    size[this.thin] = this.size[this.thin] + 2 * RELIEF;
    size[this.across] = width;
    size[this.up] = height;
    position[this.across] = u;
    position[this.up] = v;
    addDetailBox(this.mesh, colour, size, position);
  }
}

/** Single stones that stand out of plain masonry. Each panel shows others, and always the same ones. */
function layStones(mesh: Mesh, panel: Panel): void {
  const tones = [shadeOf(mesh, 0.87), shadeOf(mesh, 1.1)] as const;
  const courses = Math.min(4, Math.max(1, Math.round(panel.height / 0.5)));
  const height = panel.height / courses;
  const { x, y, z } = mesh.position;
  const seed = Math.abs(Math.round(7 * x + 13 * y + 19 * z));
  for (let course = 0; course < courses; course++) {
    const width = Math.min(0.7 * panel.width, 0.6 + 0.25 * ((seed + course) % 3));
    // Golden steps spread the stones without lining them up from course to course.
    const place = ((seed + course) * 0.618) % 1;
    const u = (place - 0.5) * (panel.width - width);
    const v = (course + 0.5) * height - panel.height / 2;
    panel.add(tones[(seed + course) % 2] as Color, width, Math.min(0.42, height * 0.8), u, v);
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
