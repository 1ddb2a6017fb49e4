import { type AABB, Body, type World } from 'cannon-es';
import { Box3, Vector3 } from 'three';
import type { PhysicsRegions } from '../../../engine/library';
import { emptyList } from '../../../math/lists';
import { fileUnder } from '../../../math/maps';
import { clamp } from '../../../math/scalars';
import { cellKey, visitCells } from '../../../math/space-cells';
import type { Point3 } from '../../../math/vectors';

/** A static body as it was filed. */
interface RegionRecord {
  readonly body: Body;
  /** m */
  readonly r: number;
  readonly x: number;
  readonly y: number;
  readonly z: number;
  /** Its own streaming radius, m; infinite without one. */
  readonly own: number;
  readonly keys: number[];
  /** Serials of the last query that looked at it, and of the last update that wanted it in the world. */
  seen: number;
  wanted: number;
}

/** The moving bodies of one kind in one small cell, with their way ahead. */
interface Anchor {
  key: number;
  debris: boolean;
  /** m */
  reach: number;
  readonly box: Box3;
  readonly surroundings: Surroundings;
}

/** All that an anchor could want while it stays within a box: it stays there for many steps. */
interface Surroundings {
  readonly box: Box3;
  /** m */
  reach: number;
  /** Of the index when they were gathered. */
  filings: number;
  readonly records: RegionRecord[];
}

export interface RegionStats {
  inputs: number;
  anchors: number;
  candidateChecks: number;
  indexed: number;
  cells: number;
}

export const SOURCE_RADIUS = 165; // m
/** A huge body must not stay in the world everywhere, m. */
const WIDEST = 180;
const LONGEST_LOOK_AHEAD = 0.25; // s
/** m */
const DEBRIS = { leastReach: 10, beyondItself: 8, hysteresis: 4 };
/** For a body with a streaming radius of its own, m. */
const OWN_HYSTERESIS = 15;
/** An anchor moves so far before its surroundings are gathered anew, m. */
const LEEWAY = 6;

const point = new Vector3();

/** Files thousands of static bodies by place, and keeps in the world only those near something that moves. */
export class SourceRegionIndex {
  readonly cell: number;
  readonly anchorCell: number;
  readonly grid = new Map<number, RegionRecord[]>();
  readonly records = new Map<Body, RegionRecord>();
  serial = 0;
  readonly stats: RegionStats = { inputs: 0, anchors: 0, candidateChecks: 0, indexed: 0, cells: 0 };
  /** The records in the registry's order: comparing two lists is far quicker than a look-up for each body. */
  private readonly listed: RegionRecord[] = [];
  /** Reused; the first `stats.anchors` are in use. */
  private readonly anchors: Anchor[] = [];
  /** Those that reach beyond the cells they are filed in. */
  private readonly huge = new Set<RegionRecord>();
  private readonly found: RegionRecord[] = [];
  private filings = 0;
  private updates = 0;

  constructor(
    readonly regions: PhysicsRegions,
    { cell = 64, anchorCell = 16 } = {},
  ) {
    this.cell = cell;
    this.anchorCell = anchorCell;
  }

  /** Follows the registry: what has come, gone, moved or changed its size. */
  sync(): void {
    if (this.isInStep()) return;
    const { registry, world } = this.regions;
    for (const record of this.records.values()) {
      if (!registry.has(record.body) || !isCurrent(record)) this.drop(record);
    }
    emptyList(this.listed);
    for (const body of registry) {
      if (isIndexed(body)) this.listed.push(this.records.get(body) ?? this.file(body));
      else if (body.mass <= 0 && body.world === world) world.removeBody(body);
    }
  }

  update(physics: { readonly world: World; readonly tank?: Body }, radius = SOURCE_RADIUS, dt = 0): RegionStats {
    const { stats, regions } = this;
    const { world, tank } = physics;
    this.sync();
    this.updates++;
    stats.inputs = stats.anchors = stats.candidateChecks = 0;
    const ahead = clamp(dt, 0, LONGEST_LOOK_AHEAD);
    if (tank) this.join(tank, radius, ahead);
    for (const body of world.bodies) {
      if (body !== tank && body.mass > 0 && body.sleepState !== Body.SLEEPING) this.join(body, radius, ahead);
    }
    for (let index = 0; index < stats.anchors; index++) this.examine(this.anchors[index]!);
    for (const { body, wanted } of this.listed) {
      if (wanted === this.updates) regions.activate(body);
      else if (body.world === world) world.removeBody(body);
    }
    regions.radius = radius;
    stats.indexed = this.records.size;
    stats.cells = this.grid.size;
    return stats;
  }

  /** At least the bodies that met a box at the last update. The list is reused. */
  near({ lowerBound, upperBound }: AABB): readonly { readonly body: Body }[] {
    // A long ray crosses more cells than are filled.
    const cells = (1 + lowerBound.distanceTo(upperBound) / this.cell) ** 3;
    if (!(cells < this.grid.size)) return this.listed;
    const found = this.filedWithin(lowerBound, upperBound, 0);
    for (const record of this.huge) if (record.seen !== this.serial) found.push(record);
    return found;
  }

  private isInStep(): boolean {
    const { listed } = this;
    let next = 0;
    for (const body of this.regions.registry) {
      const record = listed[next];
      if (record?.body === body) {
        if (!isCurrent(record)) return false;
        next++;
      } else if (isIndexed(body) || (body.mass <= 0 && body.world)) return false;
    }
    return next === listed.length;
  }

  private file(body: Body): RegionRecord {
    const { x, y, z } = body.position;
    const record: RegionRecord = {
      body,
      r: radiusOf(body),
      x,
      y,
      z,
      own: ownRadiusOf(body),
      keys: [],
      seen: 0,
      wanted: 0,
    };
    visitCells(record, record, record.r, this.cell, (key) => {
      record.keys.push(key);
      fileUnder(this.grid, key, record);
    });
    this.records.set(body, record);
    if (record.r === WIDEST) this.huge.add(record);
    this.filings++;
    return record;
  }

  private drop(record: RegionRecord): void {
    for (const key of record.keys) {
      const cell = this.grid.get(key)!;
      cell.splice(cell.indexOf(record), 1);
      if (cell.length === 0) this.grid.delete(key);
    }
    this.records.delete(record.body);
    this.huge.delete(record);
  }

  private join({ position, velocity, isDebris = false, boundingRadius }: Body, radius: number, ahead: number): void {
    this.stats.inputs++;
    const anchor = this.anchorOf(cellKey(position, this.anchorCell), isDebris);
    const reach = isDebris ? Math.max(DEBRIS.leastReach, boundingRadius + DEBRIS.beyondItself) : radius;
    anchor.reach = Math.max(anchor.reach, reach);
    anchor.box.expandByPoint(point.copy(position));
    point.set(point.x + velocity.x * ahead, point.y + velocity.y * ahead, point.z + velocity.z * ahead);
    anchor.box.expandByPoint(point);
  }

  /** A few dozen at most: a search costs less than a map that is filled anew in every step. */
  private anchorOf(key: number, debris: boolean): Anchor {
    const { anchors, stats } = this;
    for (let index = 0; index < stats.anchors; index++) {
      const anchor = anchors[index]!;
      if (anchor.key === key && anchor.debris === debris) return anchor;
    }
    if (stats.anchors === anchors.length) {
      const surroundings = { box: new Box3(), reach: 0, filings: 0, records: [] };
      anchors.push({ key, debris, reach: 0, box: new Box3(), surroundings });
    }
    const anchor = anchors[stats.anchors++]!;
    anchor.key = key;
    anchor.debris = debris;
    anchor.reach = 0;
    anchor.box.makeEmpty();
    return anchor;
  }

  private examine(anchor: Anchor): void {
    const { box, reach, debris } = anchor;
    const { world, hysteresis } = this.regions;
    for (const record of this.surroundingsOf(anchor)) {
      if (record.wanted === this.updates) continue;
      this.stats.candidateChecks++;
      let allowed = Math.min(reach, record.own) + record.r;
      if (record.body.world === world) {
        allowed += debris ? DEBRIS.hysteresis : Number.isFinite(record.own) ? OWN_HYSTERESIS : hysteresis;
      }
      if (squaredDistance(box, record) < allowed * allowed) record.wanted = this.updates;
    }
  }

  /** A record that was dropped since stays among them, and does no harm. */
  private surroundingsOf({ box, reach, surroundings }: Anchor): readonly RegionRecord[] {
    const { records } = surroundings;
    const stillHold = surroundings.filings === this.filings && surroundings.reach === reach;
    if (stillHold && surroundings.box.containsBox(box)) return records;
    const { min, max } = surroundings.box.copy(box).expandByScalar(LEEWAY);
    surroundings.reach = reach;
    surroundings.filings = this.filings;
    const hysteresis = Math.max(this.regions.hysteresis, OWN_HYSTERESIS);
    emptyList(records);
    for (const record of this.filedWithin(min, max, reach + hysteresis)) {
      const allowed = Math.min(reach, record.own) + record.r + hysteresis;
      if (squaredDistance(surroundings.box, record) < allowed * allowed) records.push(record);
    }
    return records;
  }

  private filedWithin(min: Point3, max: Point3, margin: number): RegionRecord[] {
    this.serial++;
    emptyList(this.found);
    visitCells(min, max, margin, this.cell, this.gather);
    return this.found;
  }

  private readonly gather = (key: number): void => {
    const cell = this.grid.get(key);
    if (!cell) return;
    for (const record of cell) {
      if (record.seen !== this.serial) this.found.push(record);
      record.seen = this.serial;
    }
  };
}

function squaredDistance({ min, max }: Box3, record: RegionRecord): number {
  const x = Math.max(min.x - record.x, 0, record.x - max.x);
  const y = Math.max(min.y - record.y, 0, record.y - max.y);
  const z = Math.max(min.z - record.z, 0, record.z - max.z);
  return x * x + y * y + z * z;
}

function isIndexed(body: Body): boolean {
  return body.mass <= 0 && body.shapes.length > 0;
}

function radiusOf(body: Body): number {
  return Math.min(body.boundingRadius || 0, WIDEST);
}

function ownRadiusOf(body: Body): number {
  return body.regionRadius ?? Number.POSITIVE_INFINITY;
}

function isCurrent({ body, r, x, y, z, own }: RegionRecord): boolean {
  const { position } = body;
  const isInPlace = x === position.x && y === position.y && z === position.z;
  return isInPlace && isIndexed(body) && r === radiusOf(body) && own === ownRadiusOf(body);
}
