import { World } from 'cannon-es';
import { type Object3D, Vector3 } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { CellBodyRig } from '../../../cell-creatures';
import type { BarePlanet } from '../bare-planet';
import type { CellPlanetEffects } from '../fragments/cell-planet-effects';
import { nearestContact } from '../shot-target';
import type { EventFields, WorldEvent } from '../world-event';
import { type CellGroundImpact, FallingCell } from './falling-cell';

interface FallingCellsWorld extends BarePlanet {
  readonly effects: CellPlanetEffects;
  readonly neighbours: readonly CellBodyRig[];
  onCellGroundImpact(impact: CellGroundImpact): void;
}

const MOST_CELLS = 3;
const KEPT_EVENTS = 80;
const REPORTED_EVENTS = 40;

/** The cells that float over the planet, as things to shoot down. */
export class FallingCells {
  readonly cells: readonly FallingCell[];
  readonly events: WorldEvent[] = [];
  /** s */
  time: number;

  constructor(
    readonly world: FallingCellsWorld,
    { cells = world.neighbours, limit = MOST_CELLS }: { cells?: readonly CellBodyRig[]; limit?: number } = {},
  ) {
    if (!world.physics?.world || !world.scene) throw new Error('Falling cells need an existing world and physics');
    this.time = world.clock.time;
    this.cells = cells.slice(0, Math.min(MOST_CELLS, limit)).map((rig, index) => new FallingCell(this, rig, index));
  }

  get targets(): FallingCell[] {
    return this.cells.filter(({ alive }) => alive);
  }

  canAct(): boolean {
    return this.world.clock.isRunning;
  }

  up(point: Readonly<Point3>): Vector3 {
    return this.world.physics.upAt(point, new Vector3());
  }

  contact(from: Vector3, to: Vector3) {
    const contact = nearestContact(this.cells, from, to);
    if (!contact) return null;
    const { id } = contact.hit;
    return { ...contact, id, cellId: id, ownerId: id, colliderId: `${id}-${contact.partId}` };
  }

  update(dt: number): void {
    if (!this.canAct() || !isPositive(dt)) return;
    this.time += dt;
    for (const cell of this.cells) {
      cell.flushImpacts();
      cell.sync();
    }
  }

  /** For the loading screen: gives each cell the body that it would fall with, and throws it away again. */
  rehearse(): void {
    const nowhere = new World();
    for (const cell of this.cells) cell.bodyIn(nowhere).dispose();
  }

  poseNeighbours(clock: number): void {
    if (this.canAct()) for (const cell of this.cells) cell.pose(clock);
  }

  postStep(): void {
    if (this.canAct()) for (const cell of this.cells) cell.postStep();
  }

  emit(type: string, { id }: { readonly id: string }, fields: EventFields): void {
    this.world.event(pushBounded(this.events, { type, id, cellId: id, time: this.time, ...fields }, KEPT_EVENTS));
  }

  /** For the scene drawer's movers. */
  readonly visitMovers = (visit: (node: Object3D, velocity: Point3) => void): void => {
    for (const { group, body } of this.cells) if (body) visit(group, body.velocity);
  };

  state(options?: { support?: boolean }) {
    const { time, cells } = this;
    return {
      time,
      total: cells.length,
      falling: cells.filter(({ phase }) => phase === 'falling').length,
      bodyCount: cells.filter(({ body }) => body).length,
      maxBodies: MOST_CELLS,
      cells: cells.map((cell) => cell.state(options)),
      events: this.events.slice(-REPORTED_EVENTS),
    };
  }

  dispose(): void {
    for (const cell of this.cells) cell.dispose();
  }
}
