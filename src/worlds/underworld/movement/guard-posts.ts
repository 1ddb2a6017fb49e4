import { Vec3 } from 'cannon-es';
import type { Vector3 } from 'three';
import { flatLength } from '../../../math/scalars';
import type { Point3, Triple } from '../../../math/vectors';
import { SPECIES } from '../creatures/species';
import type { CreatureType } from '../layout/underworld-layout';
import { type CaveRoom, roomSpot } from '../rock/room-plan';
import type { CaveMovement } from './cave-movement';
import type { NavigationHost } from './cave-navigation';
import { SAME_LEVEL, WALKING_GAP } from './crowd';
import type { Walker } from './walker';

export interface GuardSpawn {
  room: number;
  type: CreatureType;
  /** A spot was found from which it can walk. */
  safe: boolean;
  position: Triple;
  floor?: {
    minSoleGap: number;
    contactGap: number;
    /** The largest difference between the physics' floor under a foot and the support there, m. */
    colliderError: number;
    /** Feet with no physical floor under them. */
    misses: number;
  };
}

/** Spots that are tried, to the side of a room's middle and outwards from it; m. */
const SPOTS = [
  [0, 0],
  [18, -10],
  [-18, -10],
  [24, 8],
  [-24, 8],
  [0, -22],
  [24, -20],
  [-24, -20],
  [0, 20],
] as const;
const TRIAL_STEPS = [
  [0, 0.25],
  [0.25, 0],
  [0, -0.25],
  [-0.25, 0],
] as const;
/** Kept to the cavern's edge, m. */
const BORDER = 20;

/** Finds each room's guards a place to stand, and keeps the record of it. */
export class GuardPosts {
  readonly guardSpawns: GuardSpawn[] = [];
  private readonly host: NavigationHost;

  constructor(private readonly movement: CaveMovement) {
    this.host = movement.navigation.host;
  }

  galleryGuardPosition(room: CaveRoom, type: CreatureType): Vector3 {
    const found = SPOTS.map(([side, out]) => this.trySpot(room, type, side, out)).find((spot) => spot);
    const position = found ?? room.interior.clone();
    this.guardSpawns.push({ room: room.id, type, safe: found !== undefined, position: position.toArray() });
    return position;
  }

  /** Measures the newest guard; `feet` are the lowest points of its soles in the world. */
  galleryGuardFeet({ pos }: Pick<Walker, 'pos'>, feet: readonly Readonly<Point3>[]): void {
    const { expanse, physics } = this.host;
    let [gap, colliderError, misses] = [Number.POSITIVE_INFINITY, 0, 0];
    for (const { x, y, z } of feet) {
      const support = expanse.support(x, z, pos.y + 6);
      gap = Math.min(gap, y - support);
      let floor = Number.NEGATIVE_INFINITY;
      physics.world.raycastAll(new Vec3(x, y + 1, z), new Vec3(x, y - 8, z), {}, ({ body, hitPointWorld }) => {
        if (body === physics.ground || body?.caveSurface?.surfaceKind === 'deck')
          floor = Math.max(floor, hitPointWorld.y);
      });
      if (Number.isFinite(floor)) colliderError = Math.max(colliderError, Math.abs(floor - support));
      else misses++;
    }
    const newest = this.guardSpawns.at(-1);
    if (newest) newest.floor = { minSoleGap: gap, contactGap: gap, colliderError, misses };
  }

  private trySpot(room: CaveRoom, type: CreatureType, side: number, out: number): Vector3 | undefined {
    const { expanse, creatures } = this.host;
    const pos = roomSpot(room, side, out);
    const { x, z } = pos;
    pos.y = expanse.support(x, z, room.interior.y + 5);
    if (Math.abs(pos.y - room.interior.y) > 3) return undefined;
    if (Math.abs(x) > expanse.half - BORDER || Math.abs(z) > expanse.halfZ - BORDER) return undefined;
    const species = SPECIES[type];
    const radius = species.build.clearance;
    const isTaken = creatures.some(
      (other) =>
        other.alive &&
        !other.species.flies &&
        Math.abs(other.pos.y - pos.y) < SAME_LEVEL &&
        flatLength(other.pos.x - x, other.pos.z - z) < other.radius + radius + WALKING_GAP,
    );
    if (isTaken) return undefined;
    const trial: Walker = { species, pos, yaw: 0, radius };
    const canLeave = TRIAL_STEPS.every(([aside, ahead]) =>
      this.movement.canWalk(trial, roomSpot(room, side + aside, out + ahead)),
    );
    return canLeave ? pos : undefined;
  }
}
