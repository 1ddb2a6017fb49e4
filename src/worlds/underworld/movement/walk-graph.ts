import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import { SPIRAL } from '../layout/spiral';
import type { CaveExpanse } from '../rock/cave-expanse';
import { ROOM_FLOOR_OFFSET, ROOM_INTERIOR_OFFSET, roomSpot } from '../rock/room-plan';

export interface WalkEdge {
  readonly a: number;
  readonly b: number;
  readonly length: number;
  /** Among halls and machines, where the lanes of a look along it may miss a column. */
  readonly isInFoundry: boolean;
  /** What is known of the ground and of the sight along it, by the walker's half width. */
  readonly checks: Map<number, { revision: number; allowed: boolean }>;
  readonly sightChecks: Map<number, { revision: number; until: number; allowed: boolean }>;
}

export interface WalkNode {
  readonly point: Readonly<Vector3>;
  readonly edges: WalkEdge[];
}

const LONGEST_EDGE = 12; // m
/** A node settles on ground that lies this near, m. */
const SETTLING = 8;
/**
 * The lanes pass this far to each side of a room's machine, through points so far from the ramp's middle; m. Any nearer
 * to the machine, a spider's flank would meet the post of the gallery's timber frame.
 */
const LANE = 19;
const LANE_POINTS = [24, 48, 75];
/** The foundry's floor has a node every so many metres, up to so far from its middle. */
const FLOOR = { spacing: 8, reachX: 80, reachZ: 128 };
const RAMP_TO_INTERIOR = ROOM_FLOOR_OFFSET + ROOM_INTERIOR_OFFSET;

/** Nodes up the spiral, into every room, over both bridges and all over the foundry. Node 0 is the spiral's foot. */
export function buildWalkGraph({
  route,
  rooms,
  bridges,
  support,
}: Pick<CaveExpanse, 'route' | 'rooms' | 'bridges' | 'support'>): WalkNode[] {
  const nodes: WalkNode[] = [];
  const node = ({ x, y, z }: Readonly<Point3>): number => {
    const ground = support(x, z, y + SETTLING);
    return nodes.push({ point: new Vector3(x, Math.abs(ground - y) < SETTLING ? ground : y, z), edges: [] }) - 1;
  };
  const edge = (a: number, b: number, isInFoundry = false): number => {
    const length = nodes[a]!.point.distanceTo(nodes[b]!.point);
    const made: WalkEdge = { a, b, length, isInFoundry, checks: new Map(), sightChecks: new Map() };
    nodes[a]!.edges.push(made);
    nodes[b]!.edges.push(made);
    return b;
  };
  const chain = (a: number, b: number): number => {
    const [from, to] = [nodes[a]!.point, nodes[b]!.point];
    const pieces = Math.ceil(from.distanceTo(to) / LONGEST_EDGE);
    let last = a;
    for (let piece = 1; piece < pieces; piece++) last = edge(last, node(from.clone().lerp(to, piece / pieces)));
    return edge(last, b);
  };

  const spiral: number[] = [];
  for (const point of route) {
    const before = spiral.at(-1);
    spiral.push(before === undefined ? node(point) : chain(before, node(point)));
  }
  for (const room of rooms) {
    const branch = chain(spiral[room.id]!, node(roomSpot(room, 0, -RAMP_TO_INTERIOR)));
    chain(branch, spiral[room.id + 1]!);
    const interior = chain(branch, node(room.interior));
    for (const side of [-LANE, LANE]) {
      const lane = LANE_POINTS.map((out) => node(roomSpot(room, side, out - RAMP_TO_INTERIOR)));
      chain(lane.reduce(chain, branch), interior);
    }
  }
  bridges.forEach(({ from, to }, turn) => {
    const [west, east] = [node(new Vector3(...from)), node(new Vector3(...to))];
    const atShare = (share: number) => spiral[(turn + share) * SPIRAL.decksPerTurn]!;
    [west, east, atShare(0.25)].reduce(chain, atShare(0.75));
  });

  // Also on the lava, which may cool. What stands there is found out when a way is looked for.
  const rows: number[][] = [];
  for (let z = -FLOOR.reachZ; z <= FLOOR.reachZ; z += FLOOR.spacing) {
    const row: number[] = [];
    for (let x = -FLOOR.reachX; x <= FLOOR.reachX; x += FLOOR.spacing) row.push(node({ x, y: 0, z }));
    row.reduce((before, next) => edge(before, next, true));
    rows.at(-1)?.forEach((before, column) => void edge(before, row[column]!, true));
    rows.push(row);
  }
  const entrance = rows[0]![FLOOR.reachX / FLOOR.spacing]!;
  chain(entrance, spiral[0]!);
  return nodes;
}

/**
 * The shortest way over edges that are allowed, its start first. `atLeast` is a lower bound of the way that is left from
 * a node; the better it is, the fewer edges are looked at.
 */
export function shortestPath(
  nodes: readonly WalkNode[],
  start: number,
  isGoal: (id: number) => boolean,
  isAllowed: (edge: WalkEdge) => boolean,
  atLeast: (id: number) => number = () => 0,
): number[] | undefined {
  const open = [{ id: start, cost: 0, total: 0 }];
  const best = new Map([[start, 0]]);
  const before = new Map<number, number>();
  for (let entry = open.shift(); entry; entry = open.shift()) {
    const { id } = entry;
    if (entry.cost !== best.get(id)) continue;
    if (isGoal(id)) {
      const path = [];
      for (let at: number | undefined = id; at !== undefined; at = before.get(at)) path.push(at);
      return path.reverse();
    }
    for (const edge of nodes[id]!.edges) {
      const next = edge.a === id ? edge.b : edge.a;
      const cost = entry.cost + edge.length;
      if (cost >= (best.get(next) ?? Number.POSITIVE_INFINITY) || !isAllowed(edge)) continue;
      best.set(next, cost);
      before.set(next, id);
      const total = cost + atLeast(next);
      const dearer = open.findIndex((other) => other.total > total);
      open.splice(dearer < 0 ? open.length : dearer, 0, { id: next, cost, total });
    }
  }
  return undefined;
}
