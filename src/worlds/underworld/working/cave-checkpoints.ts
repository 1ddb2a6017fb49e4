import { flatLength } from '../../../math/scalars';
import { type PointXZ, type Triple, toTriple } from '../../../math/vectors';
import { isCreatureNear, type MineSite } from '../industry/mine-site';
import { routeHeading } from '../rock/cavern-plan';

interface ReturnPoint {
  readonly id: string;
  readonly position: Readonly<Triple>;
  readonly yaw: number;
  readonly label: string;
}

/** Where the funnel sets the tank down. */
export const CAVE_ENTRY: Readonly<PointXZ> = { x: 0, z: -108 };

/** In route points. */
const ANCHOR_STRIDE = 8;
/** What it takes to earn an anchor: m, m, m/s, the up axis' y, m, s. */
const DWELL = { reach: 13, height: 3, fastest: 17, upright: 0.85, creatures: 26, time: 0.6 } as const;

type Offsets = readonly (readonly [number, number])[];

const BESIDE: Offsets = [
  [0, 0],
  [6, 0],
  [-6, 0],
  [0, 6],
  [0, -6],
];
/** For most of the quest the entry is the only return point, and one heavy shot there leaves a pit of lava. */
const ROUND_THE_ENTRY: Offsets = [12, 18, 24, 30].flatMap((radius) =>
  Array.from(
    { length: 8 },
    (_, way) => [radius * Math.sin((way * Math.PI) / 4), radius * Math.cos((way * Math.PI) / 4)] as const,
  ),
);

/** The return points of the cave, and a safe place near one of them. */
export class CaveCheckpoints {
  /** Oldest first; the last is the current one. */
  readonly visited: ReturnPoint[];
  readonly anchors: readonly ReturnPoint[];
  /** The anchor that the tank is dwelling on, and for how many seconds. */
  pending: string | undefined;
  dwell = 0;
  /** At the height that the floor had before any crater. */
  private readonly entry: ReturnPoint;

  constructor(private readonly site: MineSite) {
    this.entry = this.entryNow();
    this.visited = [this.entry];
    const { route } = site.expanse;
    this.anchors = route.flatMap((point, index) =>
      index % ANCHOR_STRIDE
        ? []
        : {
            id: `spiral-${index}`,
            position: toTriple(point),
            yaw: routeHeading(route, index),
            label: `ГОРИЗОНТ +${Math.round(point.y)} М`,
          },
    );
  }

  /** True when it became the current return point. */
  visit(point: ReturnPoint): boolean {
    const { visited } = this;
    if (visited.at(-1)?.id === point.id) return false;
    const older = visited.findIndex(({ id }) => id === point.id);
    if (older >= 0) visited.splice(older, 1);
    visited.push(point);
    this.site.structureContext.message(`ТОЧКА ВОЗВРАТА: ${point.label}`);
    return true;
  }

  update(dt: number): void {
    const anchor = this.anchorUnderTank();
    if (anchor?.id !== this.pending) this.dwell = 0;
    this.pending = anchor?.id;
    if (!anchor) return;
    this.dwell += dt;
    if (this.dwell > DWELL.time) this.visit(anchor);
  }

  /** The newest return point with safe ground at or beside it. */
  destination(): ReturnPoint {
    for (let index = this.visited.length - 1; index >= 0; index--) {
      const safe = this.safeNear(this.visited[index]!, BESIDE);
      if (safe) return safe;
    }
    return this.safeNear(this.entry, ROUND_THE_ENTRY) ?? this.entryNow();
  }

  state(): { current: ReturnPoint | undefined; visited: number } {
    return { current: this.visited.at(-1), visited: this.visited.length };
  }

  private entryNow(): ReturnPoint {
    const { x, z } = CAVE_ENTRY;
    return { id: 'entry', position: [x, this.site.height(x, z), z], yaw: 0, label: 'ВХОД В ПЕЩЕРУ' };
  }

  private anchorUnderTank(): ReturnPoint | undefined {
    const { site } = this;
    const { player, physics } = site;
    if (!physics.tank || site.isFlying() || !player.alive || Math.abs(player.sp) > DWELL.fastest) return undefined;
    const turn = physics.tank.quaternion;
    if (1 - 2 * (turn.x ** 2 + turn.z ** 2) < DWELL.upright) return undefined;
    const { x, y, z } = player.pos;
    for (const anchor of this.anchors) {
      const { position } = anchor;
      if (flatLength(position[0] - x, position[2] - z) >= DWELL.reach || Math.abs(position[1] - y) >= DWELL.height)
        continue;
      return physics.hasGroundContact() && !isCreatureNear(site, DWELL.creatures) ? anchor : undefined;
    }
    return undefined;
  }

  private safeNear(point: ReturnPoint, offsets: Offsets): ReturnPoint | undefined {
    const level = point.position[1];
    for (const [dx, dz] of offsets) {
      const x = point.position[0] + dx;
      const z = point.position[2] + dz;
      const y = this.site.expanse.support(x, z, level + 4);
      if (y >= -1 && Math.abs(y - level) <= 4 && this.hasRoom(x, y, z, level + 4))
        return { ...point, position: [x, y, z] };
    }
    return undefined;
  }

  /** Whether a tank's footprint lies on even ground with nothing in the way. */
  private hasRoom(x: number, y: number, z: number, maxY: number): boolean {
    const { expanse, physics } = this.site;
    return [-2, 0, 2].every((dx) =>
      [-3, 0, 3].every(
        (dz) =>
          Math.abs(expanse.support(x + dx, z + dz, maxY) - y) <= 1.4 &&
          physics.cameraPointClear({ x: x + dx, y: y + 2, z: z + dz }, 0.25),
      ),
    );
  }
}
