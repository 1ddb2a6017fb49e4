import { Color, type Object3D, Vector3 } from 'three';
import { GOLDEN_ANGLE } from '../../math/golden-spiral';
import type { Point3 } from '../../math/vectors';
import { BILLOW_ROW, BillowMesh } from './billow-mesh';
import { WIND_X, WIND_Z } from './particle-system';

/** How a kind of fire, smoke or dust behaves. */
export interface BillowKind {
  opacity: number;
  /** At birth: 0 is cold, 1 burns yellow. */
  heat: number;
  /** Share of its life for which it glows. */
  glow: number;
  /** 1/s */
  drag: number;
  /** m/s²; negative sinks. */
  lift: number;
  /** How fast it opens to its radius, 1/s. */
  swell: number;
  /** Its last radius over its full one. */
  spread: number;
  /** Drawn before the fire of its own blast, which it would hide. */
  behind?: boolean;
}

/** The level ground under a billow: its up, and how far it lies from the origin along that up, m. */
interface BillowFloor {
  readonly up: Point3;
  readonly level: number;
}

class Billow {
  readonly up = new Vector3();
  readonly position = new Vector3();
  readonly velocity = new Vector3();
  /** The way along which it is drawn out, in radii; zero for a round one. */
  readonly streak = new Vector3();
  readonly colour = new Color();
  /** m */
  radius = 0.5;
  /** Height of the ground along its up, into which it fades. */
  floor = 0.5;
  /** Seconds; it waits unseen while its age is negative. */
  age = 0.5;
  life = 0.5;
  turn = 0.5;
  /** Squared distance from the eye. */
  away = 0.5;
  kind!: BillowKind;
}

export const MOST_BILLOWS = 320;

/** Thick fire, smoke and dust: the body of a blast, where the particles are its sparks and its haze. */
export class Billows {
  /** The living ones first, the farthest from the eye first among them. */
  private readonly all = Array.from({ length: MOST_BILLOWS }, () => new Billow());
  private readonly drawn = new BillowMesh(MOST_BILLOWS);
  private serial = 0;
  count = 0;

  constructor(
    scene: Object3D,
    private readonly eye: Point3,
    private readonly light = 1,
  ) {
    scene.add(this.drawn.mesh);
  }

  /** A billow at rest, for the caller to colour and send off. With all in use, the most faded one is taken over. */
  add(kind: BillowKind, { x, y, z }: Point3, floor: BillowFloor, radius: number, life: number): Billow {
    const billow = this.count < MOST_BILLOWS ? this.all[this.count++]! : this.mostFaded();
    billow.kind = kind;
    billow.position.set(x, y, z);
    billow.velocity.set(0, 0, 0);
    billow.streak.set(0, 0, 0);
    billow.up.copy(floor.up);
    billow.floor = floor.level;
    billow.radius = radius;
    billow.life = life;
    billow.age = 0;
    billow.turn = (GOLDEN_ANGLE * this.serial++) % (2 * Math.PI);
    return billow;
  }

  update(dt: number): void {
    const { all } = this;
    let kept = 0;
    for (let index = 0; index < this.count; index++) {
      const billow = all[index]!;
      billow.age += dt;
      if (billow.age >= billow.life) continue;
      if (billow.age > 0) drift(billow, dt);
      billow.away = billow.position.distanceToSquared(this.eye as Vector3) * (billow.kind.behind ? 1.25 : 1);
      // The order hardly changes from step to step: each one moves only a place or two.
      all[index] = all[kept]!;
      let place = kept++;
      for (; place > 0 && all[place - 1]!.away < billow.away; place--) all[place] = all[place - 1]!;
      all[place] = billow;
    }
    this.count = kept;

    let shown = 0;
    for (let index = 0; index < kept; index++) {
      const billow = all[index]!;
      if (billow.age > 0) write(billow, this.drawn.rows, BILLOW_ROW * shown++, this.light);
    }
    this.drawn.show(shown);
  }

  private mostFaded(): Billow {
    let faded = this.all[0]!;
    for (const billow of this.all) if (billow.age * faded.life > faded.age * billow.life) faded = billow;
    return faded;
  }
}

function drift({ position, velocity, up, kind, age }: Billow, dt: number): void {
  const carried = Math.min(1, 0.5 * age) * dt;
  velocity.addScaledVector(up, kind.lift * dt).multiplyScalar(1 / (1 + kind.drag * dt));
  // The wind blows along the ground.
  position.addScaledVector(velocity, dt).addScaledVector(up, -carried * (WIND_X * up.x + WIND_Z * up.z));
  position.x += WIND_X * carried;
  position.z += WIND_Z * carried;
}

function write(billow: Billow, rows: Float32Array, at: number, light: number): void {
  const { position, streak, colour, kind, radius, floor, age, life, turn } = billow;
  const gone = age / life;
  const opened = 1 - 0.75 / (1 + kind.swell * age) ** 2;
  rows[at] = position.x;
  rows[at + 1] = position.y;
  rows[at + 2] = position.z;
  rows[at + 3] = radius * opened * (1 + (kind.spread - 1) * gone);
  rows[at + 4] = colour.r * light;
  rows[at + 5] = colour.g * light;
  rows[at + 6] = colour.b * light;
  rows[at + 7] = kind.opacity * Math.min(1, 8 * kind.swell * age, 2.2 * (1 - gone));
  // Each rolls its own way, ever more slowly.
  rows[at + 8] = turn + 0.35 * (turn - Math.PI) * gone * (1 - 0.5 * gone);
  rows[at + 9] = kind.heat * Math.max(0, 1 - gone / kind.glow) ** 1.4;
  rows[at + 10] = gone;
  rows[at + 11] = floor;
  // Written out: `toArray` serves every kind of list, and leaves each number on the heap.
  rows[at + 12] = streak.x;
  rows[at + 13] = streak.y;
  rows[at + 14] = streak.z;
  rows[at + 16] = billow.up.x;
  rows[at + 17] = billow.up.y;
  rows[at + 18] = billow.up.z;
}
