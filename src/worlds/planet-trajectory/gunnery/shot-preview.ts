import { Vector3 } from 'three';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import type { WorldSight } from '../../../engine/contracts/worlds/spherical-world';
import { isLaserShining } from '../../../engine/library';
import { type Point3, type Triple, toTriple } from '../../../math/vectors';
import { type OrbitalElements, orbitalElements } from '../flight/central-field';
import { type FlightField, targetName } from '../flight/flight-field';
import { advanceTrajectoryPrediction, type TrajectoryPrediction } from '../flight/trajectory-prediction';
import { createPathLine, setPathLine } from './path-line';
import type { PlanetGun } from './planet-gun';

export type OrbitClass = 'impact' | 'orbit' | 'escape';

/** The foreseen flight of the next shot, as plain data. Times in s. */
export interface ArcPreview {
  ammo: string;
  trigger: 'primary';
  power: number;
  sourceTime: number;
  step: number;
  mode?: string;
  origin: Triple;
  velocity: Triple;
  classification: OrbitClass | 'target';
  targetId: string | null;
  elements: OrbitalElements;
  impact: Triple | null;
  impactTime: number | null;
  samples: Triple[];
  times: number[];
  pending: boolean;
  truncated: boolean;
  frameSteps: number;
  /** ms */
  frameCost: number;
}

export interface PreviewJob {
  readonly prediction: TrajectoryPrediction;
  /** How it is flown, where a world has more than one way. */
  readonly mode?: string;
  dispose?(): void;
}

interface ShotPreviewParts {
  player: { readonly power: number };
  physics: Pick<FlightField, 'center' | 'groundContact'> & {
    readonly tank: { readonly velocity: { length(): number } };
  };
  gun: Pick<PlanetGun, 'peek' | 'launch'>;
  /** Begins the world's prediction, with its own contact test. */
  begin(launch: ShotLaunch, moving: boolean): PreviewJob;
  /** Of a flight that has met nothing so far. */
  classify(elements: OrbitalElements): OrbitClass;
  /** ms */
  now(): number;
}

/** What the sight needs of the laser. */
interface SightedLaser {
  readonly phase: string;
  readonly aim?: { readonly position: Point3; readonly hitId?: string };
  readonly pulse?: SightedLaser['aim'];
}

const COLOURS: Record<ArcPreview['classification'], number> = {
  target: 0xf4a27c,
  orbit: 0xa8edc3,
  escape: 0xd1b3ed,
  impact: 0xf2bd7b,
};
/** Between a finished prediction and the next one of the same aim, s. */
const REST = 0.14;
/** m/s */
const MOVING = 0.35;
/** A mark on the ground counts as seen when this much above it is: grass roots are always hidden; m. */
const SEEN_ABOVE = 0.5;

const mark = new Vector3();
const up = new Vector3();

/** Foresees the next shot, a few steps in each frame, and draws its line. */
export class ShotPreview {
  /** The world adds it to its scene and decides when it shows. */
  readonly line = createPathLine(COLOURS.impact, 1024, { opacity: 0.72 });
  preview: ArcPreview | null = null;
  job: PreviewJob | null = null;
  aimRevision = 0;
  private readonly intent = { ammo: '', power: 0, revision: -1 };
  private finishedAt = -Infinity;
  /** What line and sight show. A finished path stays while the same aim is flown anew, or both would flicker. */
  private shown: ArcPreview | null = null;

  constructor(private readonly parts: ShotPreviewParts) {}

  aimChanged(): void {
    this.aimRevision++;
    this.dropJob();
  }

  dropJob(): void {
    this.job?.dispose?.();
    this.job = null;
  }

  /** Once a frame; `clock` is the world's time in s. */
  update(clock: number): void {
    const { gun, player, physics, begin, now } = this.parts;
    const { intent } = this;
    const { round, origin } = gun.peek();
    if (intent.ammo !== round.id || intent.power !== player.power || intent.revision !== this.aimRevision) {
      Object.assign(intent, { ammo: round.id, power: player.power, revision: this.aimRevision });
      this.dropJob();
      this.finishedAt = -Infinity;
      this.shown = null;
    }
    if (clock - this.finishedAt >= REST) this.job ??= begin(gun.launch(), physics.tank.velocity.length() > MOVING);
    if (this.job) {
      advanceTrajectoryPrediction(this.job.prediction, { now });
      this.preview = this.publish(this.job);
      if (!this.preview.pending || this.shown?.pending !== false) this.show(this.preview);
      if (!this.preview.pending) {
        this.dropJob();
        this.finishedAt = clock;
      }
    }
    // The line goes along with the muzzle until the next one is ready.
    if (this.shown) this.line.position.fromArray(this.shown.origin).negate().add(origin);
  }

  /** What the gun will hit. For an eye, a point behind a hill or the horizon is none. */
  sight(laser: SightedLaser, eye?: Readonly<Point3>): WorldSight {
    const trace = isLaserShining(laser) ? (laser.pulse ?? laser.aim) : undefined;
    if (trace) return { point: toTriple(trace.position), kind: 'laser', targetId: trace.hitId ?? null };
    const { impact = null, targetId = null } = this.shown ?? {};
    const isSeen = impact && !(eye && this.isHidden(impact, eye));
    return { point: isSeen ? impact : null, kind: 'primary', targetId };
  }

  dispose(): void {
    this.dropJob();
    this.line.removeFromParent();
    this.line.geometry.dispose();
    this.line.material.dispose();
  }

  private isHidden(point: Triple, eye: Readonly<Point3>): boolean {
    const { physics } = this.parts;
    mark.fromArray(point);
    mark.addScaledVector(up.subVectors(mark, physics.center).normalize(), SEEN_ABOVE);
    return Boolean(physics.groundContact(eye, mark, 0));
  }

  private publish({ prediction: job, mode }: PreviewJob): ArcPreview {
    const { physics, launch, impact } = job;
    const target = typeof job.target === 'object' ? job.target : null;
    const unmet = (): OrbitClass => this.parts.classify(orbitalElements(job.p, job.v, physics.mu, physics.center));
    return {
      ammo: this.intent.ammo,
      trigger: 'primary',
      power: this.intent.power,
      sourceTime: job.time,
      step: job.dt,
      ...(mode && { mode }),
      origin: toTriple(launch.origin),
      velocity: toTriple(launch.velocity),
      classification: target ? 'target' : impact ? 'impact' : unmet(),
      targetId: (target && targetName(target)) ?? null,
      elements: job.elements,
      impact: impact && toTriple(impact),
      impactTime: job.impactTime,
      samples: job.points.slice(),
      times: job.times.slice(),
      pending: !job.done,
      truncated: job.truncated,
      frameSteps: job.lastSteps,
      frameCost: job.lastCost,
    };
  }

  private show(preview: ArcPreview): void {
    this.shown = preview;
    setPathLine(this.line, preview.samples);
    this.line.material.color.setHex(COLOURS[preview.classification]);
  }
}
