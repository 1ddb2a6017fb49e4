import type { Material } from 'three';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import { DestructibleStructure, PartTrim, STRUCTURE_GEOMETRIES } from '../../../engine/library';
import type { PointXZ } from '../../../math/vectors';
import { SIDES } from '../../../models/details/detail-colours';
import { caveMaterial } from '../view/cave-material';
import { Paints } from './paints';
import { brickwork, hoop } from './trim';

/** One of the three that hold the dock. It is out when its core is gone, whatever else still stands. */
export class Furnace extends DestructibleStructure {
  /** Id of the glowing part. */
  readonly core: number;
  /** Its creatures have broken out. */
  reinforced = false;
  /** From `pos` up to the chimney's mouth, m. */
  readonly chimneyRise: number;

  constructor(ctx: StructureContext, { x, z }: PointXZ, index: number, fire: Material) {
    super(ctx, { x, y: 0, z, kind: 'hell-furnace', name: 'ПЕЧЬ-ГНЕЗДО ПОГАШЕНА', reward: 300 });
    for (const side of SIDES) {
      const leg = this.part(Paints.iron, [1.4, 8, 1.4], [4 * side, 4, 0], { hp: 65, tag: 'support' });
      trimLeg(new PartTrim(this, leg), side);
    }
    this.core = this.part(Paints.fire, [5.5, 6, 5.5], [0, 5.5, 0], { hp: 160, tag: 'furnace' });
    const core = new PartTrim(this, this.core);
    core.mesh.material = fire;
    trimCore(core);
    const supports = [this.core];
    trimCap(new PartTrim(this, this.part(Paints.iron, [9, 1.4, 8], [0, 9, 0], { hp: 90, supports })));
    const height = 17 + 3 * index;
    const geometry = STRUCTURE_GEOMETRIES.cylinder;
    const chimney = this.part(Paints.brick, [3, height, 3], [0, 18 + 1.5 * index, -2], { geometry, hp: 65, supports });
    trimChimney(new PartTrim(this, chimney));
    this.chimneyRise = 18 + 1.5 * index + height / 2 - this.pos.y;
    for (let rod = 0; rod < 4; rod++) {
      const across = 1.4 * (rod - 1.5);
      const id = this.part(Paints.soot, [0.5, 6, 0.5], [across, 5, 3], { hp: 28 });
      new PartTrim(this, id).box(Paints.iron, [0.9, 2.1, 0.9], [across, 1.05, 3]);
    }
    this.batch();
  }

  get isLit(): boolean {
    return this.parts.has(this.core);
  }

  /** The core falls as a dead cinder: still burning, it would look like a furnace that is left. */
  override release(...[id, ...rest]: Parameters<DestructibleStructure['release']>) {
    const core = id === this.core ? this.parts.get(id) : undefined;
    if (core) core.m.material = caveMaterial(Paints.cinder);
    return super.release(id, ...rest);
  }
}

/** A brick pier round the leg, and its half of the hearth. */
function trimLeg(leg: PartTrim, side: number): void {
  brickwork(leg, [2.3, 5.8, 3.4], [3.9 * side, 5.4, 0]);
  brickwork(leg, [5.2, 2.5, 5.4], [2.6 * side, 1.25, 0]);
  for (const y of [2.6, 5.2, 7.8]) leg.box(Paints.soot, [2.5, 0.36, 3.6], [3.9 * side, y, 0]);
  for (const along of SIDES) {
    leg.box(Paints.soot, [1.9, 1.3, 0.2], [1.5 * side, 1, 2.72 * along]);
    leg.box(Paints.steel, [0.7, 0.16, 0.34], [1.1 * side, 1, 2.76 * along]);
  }
}

/** Brick corners, iron bands and bars on every side: the fire shows from wherever the tank comes. */
function trimCore(core: PartTrim): void {
  for (const across of SIDES) {
    for (const along of SIDES) brickwork(core, [1.1, 6, 1.1], [2.5 * across, 5.5, 2.5 * along]);
  }
  for (const y of [2.7, 8.1]) core.box(Paints.soot, [6.3, 0.55, 6.3], [0, y, 0]);
  core.box(Paints.soot, [5.75, 0.2, 5.75], [0, 6.6, 0]);
  for (let bar = -2; bar <= 2; bar++) {
    for (const side of SIDES) core.box(Paints.soot, [0.2, 5.2, 0.17], [2.8 * side, 5.4, 0.7 * bar]);
    core.box(Paints.soot, [0.17, 5.2, 0.2], [0.7 * bar, 5.4, -2.8]);
    // Coals, heaped against the bars.
    const heap = 0.75 + 0.3 * Math.cos(2.2 * bar);
    core.box(Paints.darkRust, [0.8, heap, 5.6], [0.8 * bar, 2.9 + heap / 2, 0]);
  }
}

function trimCap(cap: PartTrim): void {
  for (const along of SIDES) cap.hazard([-4.5, 8.75, 4.02 * along], [4.5, 8.75, 4.02 * along], 0.6);
  cap.box(Paints.darkRust, [7.6, 1, 6.8], [0, 10.2, -0.3]).box(Paints.rust, [5.6, 1, 5.2], [0, 11.2, -1]);
  cap.box(Paints.soot, [9.3, 0.2, 8.3], [0, 9.7, 0]);
  cap.railing(Paints.ochre, [-4.4, 9.7, 3.9], [4.4, 9.7, 3.9]);
  for (const side of SIDES) {
    cap.strut(Paints.steel, [3 * side, 10.6, 0.5], [3 * side, 13.4, -0.5], 0.8);
    cap.strut(Paints.steel, [3.2 * side, 13.2, -0.4], [0.6 * side, 15, -2], 0.8);
  }
}

function trimChimney(chimney: PartTrim): void {
  const { position, scale } = chimney.mesh;
  const top = position.y + scale.y / 2;
  for (let y = 13; y < top - 3; y += 3.2) hoop(chimney, Paints.soot, y, 0.35);
  hoop(chimney, Paints.cream, top - 2.2, 0.8, 0.04);
  hoop(chimney, Paints.soot, top - 0.4, 1.2, 0.35);
}
