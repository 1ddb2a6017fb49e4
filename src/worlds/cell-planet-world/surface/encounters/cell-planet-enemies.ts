import { Vector3 } from 'three';
import { leastOf, pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { runSubSteps } from '../../../cell-encounters';
import { arcBetween } from '../arcs';
import { isInSafeZone } from '../safe-zone';
import { nearestContact } from '../shot-target';
import type { EventFields, WorldEvent } from '../world-event';
import type { EncounterOptions, EncounterPlayer } from './encounter-options';
import { PlanetBioActor } from './planet-bio-actor';
import { buildWave, type EncounterWave } from './waves';

const MOST_WAVES = 5;
const MOST_ACTORS = 16;
const KEPT_EVENTS = 80;

/** m of arc from the tank within which a wave is shown. */
const NEAR = { compact: 85, detailed: 280 };
/** Cosine of the steepest slope that an actor walks on, about 58°. */
const STEEPEST = 0.53;

const direction = new Vector3();
const here = new Vector3();
const there = new Vector3();

/** The waves of viruses and macrophages: it wakes them, steps those near the tank, and knows who holds the tank. */
export class CellPlanetEnemies {
  readonly terrain: EncounterOptions['terrain'];
  readonly radius: number;
  readonly waves: EncounterWave[] = [];
  /** Living and dead, in the order of their making. */
  readonly entities: PlanetBioActor[] = [];
  readonly events: WorldEvent[] = [];
  /** By id, oldest capture first. */
  readonly capturedActors = new Map<string, PlanetBioActor>();
  captureId: string | null = null;
  /** s */
  time = 0;
  killed = 0;
  injections = 0;
  /** Read once for each update. */
  private readonly tank = new Vector3();
  private canWake = false;

  constructor(readonly options: EncounterOptions) {
    if (!options.scene || typeof options.player !== 'function')
      throw new Error('CellPlanetEnemies needs scene and player()');
    this.terrain = options.terrain;
    this.radius = options.radius ?? options.terrain.radius;
    options.locations.waves.slice(0, MOST_WAVES).forEach((spec, place) => {
      const { wave, starts } = buildWave(spec, place, this.terrain, this.radius);
      this.waves.push(wave);
      for (const start of starts.slice(0, MOST_ACTORS - this.entities.length)) {
        this.entities.push(new PlanetBioActor(this, wave, start));
      }
    });
  }

  get player(): EncounterPlayer {
    return this.options.player();
  }

  get targets(): PlanetBioActor[] {
    return this.getTargets();
  }

  getTargets(): PlanetBioActor[] {
    return this.entities.filter(({ alive }) => alive);
  }

  playerNormal(out: Vector3): Vector3 {
    return this.terrain.upAt(this.player.position, out);
  }

  safePlayer(): boolean {
    return isInSafeZone(this.terrain, this.player.position);
  }

  update(dt: number): void {
    if (!isPositive(dt) || this.options.paused?.()) return;
    this.flushImpacts();
    this.playerNormal(this.tank);
    this.canWake = this.player.alive && !this.safePlayer();
    runSubSteps(dt, this.subStep);
  }

  flushImpacts(): void {
    if (!this.options.paused?.()) for (const actor of this.entities) actor.flushImpacts();
  }

  /** From one unit direction to another. */
  canTraverse(from: Vector3, to: Vector3, actor: PlanetBioActor): boolean {
    const { terrain, options } = this;
    if (terrain.normalAt(to, direction).dot(to) < STEEPEST) return false;
    return options.canMove?.(terrain.surfacePoint(from, 0, here), terrain.surfacePoint(to, 0, there), actor) !== false;
  }

  /** Its viruses are at work: those of a distant wave stand still. */
  isInjected(waveId: string): boolean {
    return this.entities.some(
      ({ alive, kind, wave }) => alive && kind === 'driller' && wave.id === waveId && wave.active && wave.near,
    );
  }

  /** Tells the owner who holds the tank now. */
  refreshCapture(release?: { releasedId: string; reason: string }): void {
    const [holder] = this.capturedActors.values();
    this.captureId = holder?.id ?? null;
    this.options.capture?.({
      active: holder !== undefined,
      id: holder?.id ?? release?.releasedId ?? null,
      target: holder?.attackTarget?.clone(),
      normal: holder?.attackNormal?.clone(),
      ...release,
    });
  }

  emit(type: string, { id, kind, wave }: PlanetBioActor, extra?: EventFields): void {
    this.record({ type, id, kind, waveId: wave.id, time: this.time, ...extra });
  }

  nearest(point: Readonly<Point3>, maxDistance = Infinity): PlanetBioActor | null {
    const away = ({ alive, pos }: PlanetBioActor): number => (alive ? pos.distanceTo(point) : Infinity);
    return leastOf(this.entities, away, maxDistance) ?? null;
  }

  segmentContact(from: Vector3, to: Vector3, ignore?: ReadonlySet<unknown> | null) {
    const contact = nearestContact(this.entities, from, to, ignore);
    return contact && { ...contact, entity: contact.hit };
  }

  waveState() {
    return this.waves.map((wave) => {
      const { id, normal, position, active, activatedAt, age } = wave;
      const living = this.targets.filter((actor) => actor.wave === wave);
      return {
        id,
        normal: toTriple(normal),
        position: toTriple(position),
        active,
        activatedAt,
        age,
        suppressedRemaining: 0,
        remainingViruses: living.filter(({ kind }) => kind === 'driller').length,
        remainingGuards: 0,
        completed: living.length === 0,
      };
    });
  }

  state(options?: { support?: boolean }) {
    const { time, targets, entities, killed, injections, captureId } = this;
    return {
      time,
      alive: targets.length,
      total: entities.length,
      activeActors: targets.filter(({ wave }) => wave.active).length,
      maxActors: MOST_ACTORS,
      killed,
      injections,
      captured: this.capturedActors.size > 0,
      captureId,
      waves: this.waveState(),
      entities: entities.map((actor) => actor.state(options)),
      events: [...this.events],
    };
  }

  dispose(): void {
    for (const actor of this.entities) actor.dispose();
  }

  private record(event: WorldEvent): void {
    pushBounded(this.events, event, KEPT_EVENTS);
    this.options.event?.(event);
  }

  private wake(wave: EncounterWave): void {
    wave.active = true;
    wave.activatedAt = this.time;
    for (const actor of this.targets) if (actor.wave === wave) actor.activate();
    this.record({ type: 'wave-activated', waveId: wave.id, time: this.time, position: toTriple(wave.position) });
  }

  private readonly subStep = (dt: number): void => {
    const { freezeDistant = false } = this.options;
    this.time += dt;
    for (const wave of this.waves) {
      const away = arcBetween(wave.normal, this.tank, this.radius);
      wave.near = away < (this.terrain.compact ? NEAR.compact : NEAR.detailed);
      if (!wave.active && this.canWake && away <= wave.activationRadius) this.wake(wave);
      if (wave.active && (wave.near || !freezeDistant)) wave.age += dt;
    }
    for (const actor of this.entities) {
      // One that holds the tank goes on wherever it is: only its own update lets go.
      const isNear = actor.wave.near || this.capturedActors.has(actor.id);
      actor.g.visible = actor.alive && isNear;
      if (isNear || (actor.wave.active && !freezeDistant)) actor.update(dt);
      else actor.warning.hide();
    }
  };
}
