/*
 * Holds an empty root group in the scene, answers questions about organelles with empty lists, and
 * keeps a clock and an event log. The constructor checks its options before it takes the plan and
 * hangs up the group. Time moves on with update, and event stamps that time on a record, logs it
 * and hands it to the optional listener. What state gives out is that time and the latest records.
 */
import { Group, type Object3D, type Vector3 } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import type { ColliderDescriptor, ColliderSource } from '../colliders/collider-descriptor';
import type { ShotTarget } from '../shot-target';
import type { EventFields, WorldEvent } from '../world-event';

/** The rectangle of membrane that an organelle stands on; m. */
export interface OrganellePlan {
  readonly id: string;
  readonly name: string;
  readonly normal: Vector3;
  readonly center: Vector3;
  readonly right: Vector3;
  readonly forward: Vector3;
  readonly width: number;
  readonly length: number;
  /** How to get through, and the parts that bar the way. */
  readonly clue: string;
  readonly gates: readonly Pick<ShotTarget, 'alive'>[];
}

interface OrganelleOptions {
  scene: Object3D;
  /** The planet's locations. */
  layout: object;
  onEvent?(event: WorldEvent): void;
}

const KEPT_EVENTS = 48;
const REPORTED_EVENTS = 24;

/** No planet has organelles yet. */
export function buildOrganellePlan({ layout }: Pick<OrganelleOptions, 'layout'>): readonly OrganellePlan[] {
  if (!layout) throw new Error('Organelle layout requires planet locations');
  return [];
}

/** The planet's organelles and the bridge's first source. With an empty plan, every answer is empty. */
export class CellPlanetOrganelles implements ColliderSource {
  readonly root = new Group();
  readonly organelleLayout: readonly OrganellePlan[];
  readonly targets: readonly ShotTarget[] = [];
  readonly collisionDescriptors: readonly ColliderDescriptor[] = [];
  readonly events: WorldEvent[] = [];
  time = 0;

  constructor(private readonly options: OrganelleOptions) {
    if (!options.scene || !options.layout) throw new Error('Organelles require scene and planet locations');
    this.organelleLayout = buildOrganellePlan(options);
    this.root.name = 'cell-planet-organelles';
    options.scene.add(this.root);
  }

  update(dt: number): void {
    if (isPositive(dt)) this.time += dt;
  }

  colliders(): readonly ColliderDescriptor[] {
    return this.collisionDescriptors;
  }

  event(type: string, fields?: EventFields): WorldEvent {
    // The fields are spread last, so a type or time among them replaces the one set here.
    const event = pushBounded(this.events, { type, time: this.time, ...fields }, KEPT_EVENTS);
    this.options.onEvent?.(event);
    return event;
  }

  state() {
    // The slice is a new array, but its records are the logged ones. With 30 in the log, the last
    // 24 go out and the first 6 are left out.
    const events = this.events.slice(-REPORTED_EVENTS);
    return { time: this.time, organelles: [], targets: [], colliders: { total: 0, enabled: 0 }, events };
  }

  dispose(): void {
    this.root.removeFromParent();
  }
}
