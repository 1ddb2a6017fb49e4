import { Group, Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { pushBounded } from '../../../../math/lists';
import { clamp, isPositive } from '../../../../math/scalars';
import { areCloserThan, type Point3 } from '../../../../math/vectors';
import type { PlanetAtlasCamera, PulledKind } from '../../../planet-trajectory';
import type { BarePlanet } from '../../surface/bare-planet';
import type { ColliderDescriptor, ColliderSource } from '../../surface/colliders/collider-descriptor';
import type { CellPlanetEffects } from '../../surface/fragments/cell-planet-effects';
import type { CellPlanetBiogeography } from '../../surface/land/biogeography';
import type { EventFields, WorldEvent } from '../../surface/world-event';
import { MembranePump, PUMP_STAGGER, type PumpPlacement } from './membrane-pump';
import { PUMP_TUNING } from './pump-cycle';

interface PumpWorld extends BarePlanet {
  readonly biogeography?: CellPlanetBiogeography;
  readonly atlas?: PlanetAtlasCamera;
  readonly effects?: CellPlanetEffects;
}

interface PumpOptions {
  readonly limit?: number;
  readonly placements?: readonly PumpPlacement[] | null;
}

const MOST_PUMPS = 3;
/** m */
const SIGHT = 520;
const KEPT_EVENTS = 50;
const REPORTED_EVENTS = 30;

/** The first lies on the stream's circle, and throws the way that the carriers go. */
function usualPlacements({ locations, terrain, biogeography }: PumpWorld): PumpPlacement[] {
  const arrival = locations.locations.find(({ id }) => id === 'quiet-origin');
  const position = arrival
    ? locations.point(arrival, -67, 133)
    : terrain.surfacePoint(new Vector3(-0.067, 1, 0.133).normalize());
  const first = { id: 'pump-arrival', name: 'Пора восходящего тока', position, offset: 0 };
  const region = biogeography?.regions[0];
  if (!region) return [first];
  const far = { id: `pump-${region.id}`, name: 'Пора дальнего броска', position: region.point(-115, -65) };
  return [first, { ...far, forward: region.forward, offset: PUMP_STAGGER }];
}

/** The planet's membrane pumps. */
export class CellPlanetPumps implements ColliderSource {
  readonly terrain: SphericalSurface;
  readonly root = new Group();
  readonly events: WorldEvent[] = [];
  readonly entities: readonly MembranePump[];
  /** s; it stands still while the pumps can't act. */
  time: number;
  private rims: readonly ColliderDescriptor[];
  private readonly pull = new Vector3();

  constructor(
    readonly world: PumpWorld,
    { limit = 2, placements = null }: PumpOptions = {},
  ) {
    if (!world.scene || !world.physics) throw new Error('CellPlanetPumps requires world scene and physics');
    this.terrain = world.terrain;
    this.time = world.clock.time;
    this.root.name = 'cell-planet-pumps';
    world.scene.add(this.root);
    this.entities = (placements ?? usualPlacements(world))
      .slice(0, clamp(Math.floor(limit), 0, MOST_PUMPS))
      .map((placement, index) => new MembranePump(this, placement, index));
    this.rims = this.entities.flatMap(({ descriptors }) => descriptors);
  }

  get targets(): MembranePump[] {
    return this.entities.filter(({ alive }) => alive);
  }

  canAct(): boolean {
    return this.world.clock.isRunning && this.world.player.alive;
  }

  isInSight({ pos }: MembranePump): boolean {
    return areCloserThan(pos, this.world.player.pos, SIGHT) || this.world.atlas?.active === true;
  }

  colliders(): readonly ColliderDescriptor[] {
    return this.rims;
  }

  /** m/s², in a vector that the next call writes again. */
  acceleration(position: Readonly<Point3>, velocity: Readonly<Point3>, time: number, subject: { kind: PulledKind }) {
    const { entities, pull } = this;
    pull.set(0, 0, 0);
    if (!Number.isFinite(time)) return pull;
    for (let index = 0; index < entities.length; index++) {
      entities[index]!.sample(position, velocity, time, subject.kind, pull);
    }
    return pull;
  }

  emit(type: string, { id, alive }: MembranePump, fields: EventFields): void {
    // Before the world hears of it: it asks for the colliders at once.
    if (!alive) this.rims = this.rims.filter(({ enabled }) => enabled);
    this.world.event(pushBounded(this.events, { type, id, time: this.time, ...fields }, KEPT_EVENTS));
  }

  update(dt: number): void {
    if (!this.canAct() || !isPositive(dt)) return;
    this.time += dt;
    for (const pump of this.entities) pump.update(dt, this.time);
  }

  state() {
    return {
      time: this.time,
      total: this.entities.length,
      alive: this.targets.length,
      tuning: { ...PUMP_TUNING },
      entities: this.entities.map((pump) => pump.state()),
      events: this.events.slice(-REPORTED_EVENTS),
    };
  }

  dispose(): void {
    for (const pump of this.entities) pump.dispose();
    this.root.removeFromParent();
  }
}
