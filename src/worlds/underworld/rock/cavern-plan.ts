import { Vector3 } from 'three';
import { clamp, flatLength, lerp, smoothRamp } from '../../../math/scalars';
import type { Point3, Triple } from '../../../math/vectors';
import { deckAngle, SPIRAL, spiralY } from '../layout/spiral';
import type { UnderworldLayout } from '../layout/underworld-layout';
import { type CaveRoom, planRoom, ROOM_FLOOR_OFFSET, ROOM_INTERIOR_OFFSET } from './room-plan';
import { EAST, NORTH, type SheetPlan, SOUTH, sheetId, sideOf } from './sheet-plan';
import { planOuterWalls, planRoof } from './shell-plan';

export type CavernLayout = Pick<UnderworldLayout, 'grid' | 'caveHeight' | 'phase' | 'caveRadii' | 'shaft'>;

/** Where a deck of the spiral begins; the last point, on the landing, has no deck. */
export interface RoutePoint extends Point3 {
  angle: number;
  /** Id of the deck's sheet. */
  surface?: string;
}

/** Leads from the ramp's west side down to its east side. */
export interface CaveBridge {
  readonly surfaces: readonly string[];
  readonly from: Readonly<Triple>;
  readonly to: Readonly<Triple>;
}

interface CavernPlan {
  /** Their order gives the ids. */
  readonly sheets: SheetPlan[];
  readonly route: RoutePoint[];
  readonly rooms: CaveRoom[];
  readonly bridges: CaveBridge[];
  /** The spiral's climb in one turn, m. */
  readonly rise: number;
}

interface Ramp {
  rx: number;
  rz: number;
  rise: number;
  /** Its height at a place, on the turn nearest to the reference angle. */
  height(point: Readonly<Point3>, reference: number): number;
}

const DECKS = SPIRAL.turns * SPIRAL.decksPerTurn;
/** Straight decks follow a bend without a gap by being so much too long, m. */
const DECK_OVERLAP = 8;

/** All rock above the floor grid: roof, outer walls, the spiral with its rooms, the landing and the bridges. */
export function planCavern(layout: CavernLayout): CavernPlan {
  const { x: rx, z: rz } = layout.caveRadii;
  const rise = Math.min(SPIRAL.fullRise, (layout.caveHeight - 65) / 2);
  const ramp: Ramp = { rx, rz, rise, height: ({ x, z }, reference) => spiralY(x, z, reference, rx, rz, rise) };
  const sheets = [...planRoof(layout), ...planOuterWalls(layout)];
  const plan: CavernPlan = { sheets, route: [], rooms: [], bridges: [], rise };
  for (let deck = 0; deck < DECKS; deck++) addDeck(plan, ramp, deck);
  addLanding(plan, ramp);
  for (let turn = 0; turn < SPIRAL.turns; turn++) addBridge(plan, ramp, turn);
  return plan;
}

/** The heading of the way up at a route point, rad. */
export function routeHeading(route: readonly Readonly<Point3>[], index: number): number {
  const before = route[Math.max(0, index - 1)]!;
  const after = route[Math.min(route.length - 1, index + 1)]!;
  return Math.atan2(after.x - before.x, after.z - before.z);
}

function routePoint({ rx, rz, rise }: Ramp, deck: number): RoutePoint {
  const angle = deckAngle(deck);
  return { x: rx * Math.cos(angle), y: (rise * deck) / SPIRAL.decksPerTurn, z: rz * Math.sin(angle), angle };
}

function addDeck({ sheets, route, rooms }: CavernPlan, ramp: Ramp, deck: number): void {
  const start = routePoint(ramp, deck);
  const end = routePoint(ramp, deck + 1);
  const center = new Vector3().lerpVectors(start, end, 0.5);
  const u = new Vector3(end.x - start.x, 0, end.z - start.z).normalize();
  const heightAt = (point: Readonly<Point3>) => ramp.height(point, deckAngle(deck + 0.5));
  route.push({ ...start, surface: sheetId(sheets.length) });
  sheets.push({
    kind: 'deck',
    center,
    u,
    v: sideOf(u),
    width: flatLength(end.x - start.x, end.z - start.z) + DECK_OVERLAP,
    height: SPIRAL.breadth,
    relief: (point) => heightAt(point) - center.y,
    colour: deck < SPIRAL.decksPerTurn ? 0x596162 : 0x526778,
    slab: 4,
    layer: 1 + (deck % 2),
    across: sideOf(u),
  });
  if (deck % SPIRAL.roomStride !== SPIRAL.firstRoomDeck) return;

  const outward = new Vector3(center.x / ramp.rx ** 2, 0, center.z / ramp.rz ** 2).normalize();
  const position = center.clone().addScaledVector(outward, ROOM_FLOOR_OFFSET);
  const room: CaveRoom = {
    id: deck,
    floor: sheetId(sheets.length),
    position,
    interior: position.clone().addScaledVector(outward, ROOM_INTERIOR_OFFSET),
    outward,
    yaw: Math.atan2(outward.x, outward.z),
    level: Math.round((4 * center.y) / ramp.rise),
  };
  rooms.push(room);
  sheets.push(...planRoom(room, heightAt, deck === SPIRAL.firstRoomDeck));
}

/** Follows the top of the ramp at its inner end and is level farther out. */
function addLanding({ sheets, route }: CavernPlan, ramp: Ramp): void {
  const end = routePoint(ramp, DECKS);
  route.push(end);
  sheets.push({
    kind: 'deck',
    center: new Vector3(0, end.y, -ramp.rz - 48),
    u: EAST,
    v: NORTH,
    width: 40,
    height: 112,
    relief: (point) =>
      Math.min(0, ramp.height(point, end.angle) - end.y) * (1 - clamp((-point.z - ramp.rz - 12) / 40, 0, 1)),
    colour: 0x596b75,
    slab: 5,
    layer: 3,
    across: EAST,
  });
}

/** A straight fall from west to east that blends into the ramp at both ends. */
function addBridge({ sheets, bridges }: CavernPlan, ramp: Ramp, turn: number): void {
  const { rx, rise } = ramp;
  const middle = rise * (0.5 + turn);
  const profile = (point: Readonly<Point3>) => {
    const onRamp = ramp.height(point, (point.x >= 0 ? 0 : Math.PI) + 2 * Math.PI * turn);
    return lerp(middle - ((point.x / rx) * rise) / 4, onRamp, smoothRamp((Math.abs(point.x) - rx + 50) / 30));
  };
  const span = 2 * rx + 28;
  const sections = Math.ceil(span / 48);
  const surfaces: string[] = [];
  for (let section = 0; section < sections; section++) {
    const center = new Vector3(((section + 0.5) / sections - 0.5) * span, 0, 0);
    center.y = profile(center);
    surfaces.push(sheetId(sheets.length));
    sheets.push({
      kind: 'deck',
      center,
      u: EAST,
      v: NORTH,
      width: span / sections + 4,
      height: 24,
      relief: (point) => profile(point) - center.y,
      colour: 0x657379,
      // Thin enough for its steel ribs to show below.
      slab: 2,
      layer: 3 + (section % 2),
      across: SOUTH,
    });
  }
  bridges.push({ surfaces, from: [-rx, middle + rise / 4, 0], to: [rx, middle - rise / 4, 0] });
}
