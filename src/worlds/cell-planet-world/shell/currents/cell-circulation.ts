import { type Object3D, type Sphere, Vector3 } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { copyPoint, type Point3, toTriple } from '../../../../math/vectors';
import type { PulledKind } from '../../../planet-trajectory';
import type { BarePlanet } from '../../surface/bare-planet';
import type { WorldEvent } from '../../surface/world-event';
import { CirculationLook } from './circulation-look';
import { STREAM_FORWARD } from './stream-circle';
import { type CytoplasmSpill, SPILL, STREAM, StreamField } from './stream-field';

const MOST_SPILLS = 5;
/** m above the ground. */
const SPILL_LIFT = 0.12;
const KEPT_EVENTS = 20;

/** The cytoplasm that flows round the planet through both poles, and whirls where a carrier has burst. */
export class CellCirculation {
  /** Oldest first. */
  readonly spills: CytoplasmSpill[] = [];
  /** The world does not hear of these. */
  readonly events: WorldEvent[] = [];
  /** The physics clock at the last update, s. */
  time = 0;
  private spillCounter = 0;
  private readonly field: StreamField;
  private readonly look: CirculationLook;
  private readonly pull = new Vector3();

  constructor(private readonly world: BarePlanet) {
    this.field = new StreamField(world.terrain, this.spills);
    this.look = new CirculationLook(world.scene, world.terrain, MOST_SPILLS);
    this.pose(0, () => true);
  }

  get root(): Object3D {
    return this.look.root;
  }

  /** m/s², in a vector that the next call writes again. */
  acceleration(position: Readonly<Point3>, velocity: Readonly<Point3>, time: number, subject: { kind: PulledKind }) {
    return this.field.pull(position, velocity, time, subject.kind, this.pull);
  }

  event({ type, id: carrierId, targetId, position: burst }: WorldEvent): void {
    if (type !== 'traffic-ruptured' || !burst) return;
    const { terrain, physics } = this.world;
    const normal = terrain.upAt(copyPoint(burst, new Vector3()));
    const position = terrain.surfacePoint(normal, SPILL_LIFT);
    const id = `cytoplasm-spill-${++this.spillCounter}`;
    const time = physics.elapsed;
    pushBounded(this.spills, { id, position, normal, started: time }, MOST_SPILLS);
    const note = { type: 'circulation-spill', id, time, position: toTriple(position), source: carrierId ?? targetId };
    pushBounded(this.events, note, KEPT_EVENTS);
  }

  update(dt: number): void {
    const { spills, world } = this;
    if (!world.clock.isRunning || !isPositive(dt)) return;
    this.time = world.physics.elapsed;
    while (spills[0] && this.time - spills[0].started >= SPILL.duration) spills.shift();
  }

  /** Once a frame, which shows the world so many seconds before its last step. */
  pose(lag: number, isSeen: (bounds: Sphere) => boolean): void {
    this.look.pose(this.time - lag, this.spills, isSeen);
  }

  summary(point: Readonly<Point3> = this.world.physics.rootPosition()) {
    return this.field.summary(point);
  }

  state() {
    return {
      time: this.time,
      kind: 'living-cytoplasm',
      stream: {
        width: 2 * STREAM.halfWidth.none,
        visualDirection: toTriple(STREAM_FORWARD),
        quietCapsRadius: STREAM.quietCap.none,
        maximumProjectileHeight: STREAM.ceiling.projectile,
        maximumTankHeight: STREAM.ceiling.tank,
      },
      nearby: this.summary(),
      spills: this.spills.map(({ id, position, started }) => ({
        id,
        position: toTriple(position),
        radius: SPILL.radius,
        remaining: Math.max(0, SPILL.duration - (this.time - started)),
      })),
      maxSpills: MOST_SPILLS,
      events: [...this.events],
    };
  }

  dispose(): void {
    this.spills.length = 0;
    this.look.dispose();
  }
}
