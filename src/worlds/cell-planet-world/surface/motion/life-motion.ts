import { type BufferAttribute, Group, type InstancedMesh, type Mesh, type Vector3 } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { type Point3, type Triple, toTriple } from '../../../../math/vectors';
import type { MembraneArt } from '../../../cell-creatures';
import type { FloraSway } from '../props/prop-sources';
import type { WorldEvent } from '../world-event';
import type { FeelingPlanet } from './stimuli';
import { FELT_EVENTS, keyOf, locate, powerOf } from './stimuli';
import { swayVertices } from './sway';
import { SwayingFlora, type SwayRecord } from './swaying-flora';
import { TissueWaves, WAVE_SLOTS } from './tissue-waves';
import { type FlowVesicle, VesicleStream } from './vesicle-stream';

interface LifeMotionWorld extends FeelingPlanet {
  readonly art?: MembraneArt;
  readonly globalArt?: MembraneArt;
}

interface LifeReaction {
  readonly type: string;
  readonly id: string | number | null;
  readonly position: Triple;
  readonly time: number;
  readonly power: number;
}

/** s */
const SCAN_EVERY = 0.35;
const KEPT = { reactions: 16, keys: 64 };
const SAMPLED_BASES = 6;

/** Makes the planet look alive without a single body: stalks sway, vesicles drift, and blows send waves through both. */
export class CellPlanetLifeMotion implements FloraSway {
  readonly root = new Group();
  readonly flowItems: readonly FlowVesicle[];
  readonly flowShell: InstancedMesh;
  readonly flowCore: InstancedMesh;
  private readonly waves: TissueWaves;
  private readonly flora: SwayingFlora;
  private readonly stream: VesicleStream;
  private readonly reactions: LifeReaction[] = [];
  private readonly seen: string[] = [];
  private scanIn = SCAN_EVERY;

  constructor(private readonly world: LifeMotionWorld) {
    if (!world?.scene) throw new Error('CellPlanetLifeMotion needs a planet scene');
    this.waves = new TissueWaves(world.terrain.radius, world.terrain.center);
    this.flora = new SwayingFlora(this.waves);
    this.stream = new VesicleStream(world, this.waves, this.root);
    this.flowItems = this.stream.items;
    this.flowShell = this.stream.shell;
    this.flowCore = this.stream.core;
    this.root.name = 'cell-planet-life-motion';
    world.scene.add(this.root);
    this.scan();
  }

  /** s */
  get time(): number {
    return this.waves.time;
  }

  update(dt: number): void {
    if (!this.world.clock.isRunning || !isPositive(dt)) return;
    this.waves.update(dt);
    this.scanIn -= dt;
    if (this.scanIn <= 0) this.scan();
    this.stream.poseFlow();
  }

  scan(): void {
    this.flora.scan([this.world.art, this.world.globalArt].flatMap((art) => art?.root ?? []));
    this.scanIn = SCAN_EVERY;
  }

  /** True when it starts a wave. */
  event(event?: WorldEvent | null): boolean {
    if (!event || !this.world.clock.isRunning || !FELT_EVENTS.has(event.type)) return false;
    const { time } = this;
    const place = locate(event, this.world);
    const key = keyOf(event, time);
    if (!place || this.seen.includes(key)) return false;
    pushBounded(this.seen, key, KEPT.keys);
    const power = powerOf(event);
    this.waves.start(place, power);
    const reaction = { type: event.type, id: event.id ?? null, position: toTriple(place), time, power };
    pushBounded(this.reactions, reaction, KEPT.reactions);
    return true;
  }

  pulseAt(point: Readonly<Point3>): number {
    return this.waves.pulseAt(point);
  }

  swayOf(mesh: Mesh): SwayRecord | undefined {
    return this.flora.records.get(mesh.id);
  }

  swayVertices(mesh: Mesh, index: number, origin: Vector3, rest: BufferAttribute, out: BufferAttribute): void {
    const parameters = this.swayOf(mesh)?.parameters;
    if (!parameters) return;
    const own = { phase: parameters[2 * index]!, pace: parameters[2 * index + 1]! };
    swayVertices({ time: this.time, pulse: this.pulseAt(origin), ...own }, rest, out);
  }

  state() {
    const { flora, stream, waves } = this;
    const bases = flora.bases();
    return {
      time: this.time,
      features: ['anchored-cilia', 'surface-vesicle-currents', 'event-driven-tissue-waves'],
      movingCounts: { receptors: bases.length, vesicles: stream.items.length, renderBatches: flora.records.size + 2 },
      reactions: { total: waves.waveIndex, active: waves.active, events: [...this.reactions] },
      sampleLandmarks: { anchoredBases: bases.slice(0, SAMPLED_BASES), vesicles: stream.flowSamples() },
      limits: { reactionWaves: WAVE_SLOTS, newPhysicsBodies: 0, solidTransformsChanged: 0 },
    };
  }

  dispose(): void {
    this.flora.scan([]);
    this.stream.dispose();
    this.root.removeFromParent();
  }
}
