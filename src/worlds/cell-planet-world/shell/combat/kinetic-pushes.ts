import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { pushBounded } from '../../../../math/lists';
import { copyPoint, type Point3 } from '../../../../math/vectors';

export interface PushedBody {
  bodyId: number;
  mass: number;
  /** m, and m/s. */
  distance: number;
  deltaV: number;
  cap: number;
}

interface PushOptions {
  id: string;
  source: string;
  /** m */
  radius: number;
  /** What a tank gains at the centre, m/s. */
  strength: number;
  record?: { impulses: PushedBody[]; impulsesApplied: boolean };
}

interface KineticBlastImpulse extends PushOptions {
  position: Vector3;
  /** World time, s. */
  readyAt: number;
}

export interface PushedWorld {
  readonly clock: { readonly time: number };
  readonly physics: {
    readonly tank: Body;
    readonly world: { readonly bodies: readonly Body[] };
    upAt(point: Readonly<Point3>, out: Vector3): Vector3;
  };
}

const MOST_PENDING = 12;
/** By then what the blast has broken off has bodies, and flies too; s. */
const DELAY = 1 / 60;
/** kg */
const MASS = { usual: 5500, least: 20 };
/** The most speed that one push gives, m/s. */
const CAP = { tank: 14, cell: 6, other: 35 };
/** So much of a body's extent counts as nearness, m. */
const EXTENT = { cell: 90, other: 4 };
const FALLOFF = 1.35;
const LIFT = 0.22;

const away = new Vector3();
const up = new Vector3();
const impulse = new Vec3();

/** The shove of a blast on every loose body, one step after it. */
export class KineticPushes {
  readonly pendingBlastImpulses: KineticBlastImpulse[] = [];

  constructor(private readonly world: PushedWorld) {}

  queueKineticBlast(point: Readonly<Point3>, options: PushOptions): void {
    const pending = this.pendingBlastImpulses;
    if (pending.some(({ id }) => id === options.id)) return;
    pushBounded(
      pending,
      { ...options, position: new Vector3().copy(point), readyAt: this.world.clock.time + DELAY },
      MOST_PENDING,
    );
  }

  flushKineticBlasts(): void {
    const { clock, physics } = this.world;
    const pending = this.pendingBlastImpulses;
    for (let index = pending.length - 1; index >= 0; index--) {
      const push = pending[index]!;
      if (push.readyAt > clock.time + 1e-8) continue;
      pending.splice(index, 1);
      for (const body of physics.world.bodies) if (body.mass > 0) this.shove(body, push);
      if (push.record) push.record.impulsesApplied = true;
    }
  }

  private shove(body: Body, { position, radius, strength, record }: KineticBlastImpulse): void {
    const { physics } = this.world;
    const { id: bodyId, mass } = body;
    const isCell = body.cellFallingCell !== undefined;
    const offset = away.subVectors(body.position, position).length();
    const distance = Math.max(0, offset - Math.min(body.boundingRadius, isCell ? EXTENT.cell : EXTENT.other));
    if (distance >= radius) return;
    const cap = body === physics.tank ? CAP.tank : isCell ? CAP.cell : CAP.other;
    const atCentre = Math.min(cap, strength * Math.sqrt(MASS.usual / Math.max(MASS.least, mass)));
    const deltaV = atCentre * (1 - distance / radius) ** FALLOFF;
    physics.upAt(body.position, up);
    if (offset < 1e-4) away.copy(up);
    away.normalize().addScaledVector(up, LIFT);
    body.applyImpulse(copyPoint(away.setLength(deltaV * mass), impulse));
    body.wakeUp();
    record?.impulses.push({ bodyId, mass, distance, deltaV, cap });
  }
}
