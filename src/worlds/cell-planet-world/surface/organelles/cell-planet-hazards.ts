import { Group } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { BarePlanet } from '../bare-planet';
import type { ShotTarget } from '../shot-target';
import type { EventFields, WorldEvent } from '../world-event';

/** An acid vacuole in whose reach a point lies; s. */
export interface AcidDanger {
  readonly id: string;
  readonly phase: 'armed' | 'burst' | 'puddle';
  readonly timeToBurst: number;
}

const LIMITS = { vacuoles: 3, blastRadius: 17, puddleRadius: 11, puddleSeconds: 8, newPhysicsBodies: 0 };
const KEPT_EVENTS = 64;
const REPORTED_EVENTS = 32;

/** The acid vacuoles. They stand at organelles, so a planet without any has none, and no danger anywhere. */
export class CellPlanetHazards {
  readonly root = new Group();
  readonly entities: readonly ShotTarget[] = [];
  readonly events: WorldEvent[] = [];
  time = 0;

  constructor(private readonly world: BarePlanet) {
    if (!world?.scene) throw new Error('CellPlanetHazards requires the real planet world');
    this.root.name = 'cell-planet-acid-vacuoles';
    world.scene.add(this.root);
  }

  get targets(): readonly ShotTarget[] {
    return this.entities;
  }

  running(): boolean {
    return this.world.clock.isRunning;
  }

  event(type: string, extra?: EventFields): WorldEvent {
    const event = pushBounded(this.events, { type: `acid-${type}`, time: this.time, ...extra }, KEPT_EVENTS);
    this.world.event(event);
    return event;
  }

  dangerAt(_point: Readonly<Point3>): AcidDanger | null {
    return null;
  }

  update(dt: number): void {
    if (this.running() && isPositive(dt)) this.time += dt;
  }

  state() {
    return { time: this.time, entities: [], events: this.events.slice(-REPORTED_EVENTS), limits: { ...LIMITS } };
  }

  dispose(): void {
    this.root.removeFromParent();
  }
}
