import { Vector3 } from 'three';
import { UP } from '../../../math/axes';
import type { Point3 } from '../../../math/vectors';
import { type SheetPlan, sideOf } from './sheet-plan';

/** A chamber off the spiral. */
export interface CaveRoom {
  /** The deck that it opens from. */
  readonly id: number;
  /** Id of its floor's sheet. */
  readonly floor: string;
  /** The middle of that floor, which reaches back to the ramp. */
  readonly position: Readonly<Vector3>;
  /** The middle of the chamber itself. */
  readonly interior: Readonly<Vector3>;
  /** Level, away from the spiral. */
  readonly outward: Readonly<Vector3>;
  readonly yaw: number;
  /** 1 to 8, from below. */
  readonly level: number;
}

/** From the middle of a room's deck to the middle of its floor, and on to the middle of the chamber; m. */
export const ROOM_FLOOR_OFFSET = 42;
export const ROOM_INTERIOR_OFFSET = 33;

type Chamber = Pick<CaveRoom, 'position' | 'interior' | 'outward'>;
type RampHeight = (point: Readonly<Point3>) => number;

/** The place so far to the side of the chamber's middle, outwards from it and above it; m. */
export function roomSpot({ interior, outward }: Omit<Chamber, 'position'>, side: number, out: number, up = 0): Vector3 {
  return new Vector3(0, up, 0).add(interior).addScaledVector(sideOf(outward), side).addScaledVector(outward, out);
}

/** The floor comes first. Every wall faces into the room. */
export function planRoom(room: Chamber, ramp: RampHeight, hasGallery: boolean): SheetPlan[] {
  const side = sideOf(room.outward);
  const crown = roomSpot(room, 0, 0, 27);
  const vault: SheetPlan = {
    kind: 'ceiling',
    center: crown,
    u: side,
    v: room.outward,
    width: 80,
    height: 56,
    relief: (p) => 9 * (offsetAlong(side, crown, p) / 40) ** 2 + 1.4 * Math.sin(0.09 * p.x + 0.04 * p.z),
    colour: 0x3d5260,
    slab: 8,
  };
  const backWall: SheetPlan = {
    ...endWall(room, roomSpot(room, 0, 28, 12), 80, 32),
    relief: ({ x, y, z }) => 2 * Math.sin(0.12 * x + 0.1 * y + 0.09 * z),
    colour: 0x3e5962,
    slab: 5,
  };
  return [
    // Long enough to pass under the back wall: a floor that ends before it lets the tank fall to the cavern.
    { ...roomFloor(room, room.position, 80, 124, ramp), colour: 0x5a5d65, layer: 3 },
    vault,
    ...(hasGallery ? planGallery(room, ramp) : [backWall]),
    ...sideWalls(room, 40, 0, 12, {
      width: 56,
      height: 32,
      relief: ({ x, y, z }) => Math.sin(0.07 * x + 0.12 * z + 0.1 * y),
      colour: 0x3c5059,
      slab: 6,
    }),
  ];
}

/** A doorway of 28 m in the back wall, and the repair gallery behind it. */
function planGallery(room: Chamber, ramp: RampHeight): SheetPlan[] {
  const side = sideOf(room.outward);
  const middle = roomSpot(room, 0, 51);
  const doorway = { colour: 0x46555b, slab: 1.5 };
  return [
    { ...endWall(room, roomSpot(room, -27, 28, 12), 26, 32), ...doorway },
    { ...endWall(room, roomSpot(room, 27, 28, 12), 26, 32), ...doorway },
    { ...endWall(room, roomSpot(room, 0, 28, 24), 28, 16), ...doorway },
    { ...roomFloor(room, middle, 32, 72, ramp), colour: 0x625e53, layer: 4, across: undefined },
    {
      kind: 'ceiling',
      center: roomSpot(room, 0, 51, 19),
      u: side,
      v: room.outward,
      width: 32,
      height: 60,
      relief: (p) => 4 * (offsetAlong(side, middle, p) / 16) ** 2 + Math.sin(0.17 * p.x + 0.13 * p.z),
      colour: 0x5c5045,
      slab: 3,
    },
    ...sideWalls(room, 17, 51, 9, {
      width: 60,
      height: 24,
      relief: ({ x, y, z }) => 0.7 * Math.sin(0.3 * y + 0.12 * x + 0.12 * z),
      colour: 0x6b5e4b,
      slab: 1.5,
    }),
    { ...endWall(room, roomSpot(room, 0, 81, 9), 36, 24), colour: 0x584e46, slab: 4 },
  ];
}

function roomFloor({ outward }: Chamber, center: Readonly<Vector3>, width: number, height: number, ramp: RampHeight) {
  const u = sideOf(outward);
  const relief = (point: Readonly<Point3>) => ramp(point) - center.y;
  return { kind: 'deck', center, u, v: outward.clone().negate(), width, height, relief, slab: 5, across: u } as const;
}

function endWall({ outward }: Chamber, center: Vector3, width: number, height: number) {
  return { kind: 'wall', center, u: sideOf(outward).negate(), v: UP, width, height } as const;
}

function sideWalls(
  room: Chamber,
  apart: number,
  out: number,
  up: number,
  wall: Omit<SheetPlan, 'kind' | 'center' | 'u' | 'v'>,
): SheetPlan[] {
  return [-1, 1].map((sign) => ({
    ...wall,
    kind: 'wall',
    center: roomSpot(room, sign * apart, out, up),
    u: room.outward.clone().multiplyScalar(sign),
    v: UP,
  }));
}

function offsetAlong(direction: Vector3, origin: Vector3, { x, z }: Readonly<Point3>): number {
  return (x - origin.x) * direction.x + (z - origin.z) * direction.z;
}
