import type { Vector3 } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { Point3, PointXZ } from '../../../math/vectors';
import { spiralY } from '../layout/spiral';
import { BucketGrid } from './bucket-grid';
import { CaveSurface, DENT_MARGIN, type RockImpact, type RockPhysics } from './cave-surface';
import { type CaveBridge, type CavernLayout, planCavern, type RoutePoint } from './cavern-plan';
import type { CaveRoom } from './room-plan';
import { sheetId } from './sheet-plan';
import { ceilingY } from './shell-plan';

interface ExpanseHost {
  layout: CavernLayout;
  physics: RockPhysics & { readonly regions: { state(): unknown } };
  /** The floor grid, with its craters. */
  height: HeightAt;
  kineticCrater?: RockImpact;
}

/** The highest ground under a place at or below a height: the floor grid, which always counts, or a deck. */
export type SupportAt = (x: number, z: number, maxY?: number) => number;

/** All rock above the floor grid, and the questions that are asked of it. */
export class CaveExpanse {
  readonly surfaces: readonly CaveSurface[];
  readonly route: readonly Readonly<RoutePoint>[];
  readonly rooms: readonly CaveRoom[];
  readonly bridges: readonly CaveBridge[];
  readonly half: number;
  readonly halfZ: number;
  /** The roof's mean height. */
  readonly top: number;
  readonly phase: number;
  readonly radii: Readonly<PointXZ>;
  /** The spiral's climb in one turn, m. */
  readonly rise: number;
  /** Of the first sheet that the last `deform` changed. */
  lastNormal: Readonly<Vector3> | undefined;
  readonly spiralY = spiralY;
  private readonly deckBuckets: BucketGrid<CaveSurface>;
  private readonly sheetBuckets: BucketGrid<CaveSurface>;
  private readonly nearby: CaveSurface[] = [];

  constructor(private readonly host: ExpanseHost) {
    const { layout, physics, kineticCrater: onImpact } = host;
    const { sheets, route, rooms, bridges, rise } = planCavern(layout);
    this.surfaces = sheets.map((plan, index) => new CaveSurface({ ...plan, physics, id: sheetId(index), onImpact }));
    this.route = route;
    this.rooms = rooms;
    this.bridges = bridges;
    this.rise = rise;
    this.half = layout.grid.half;
    this.halfZ = layout.grid.halfZ;
    this.top = layout.caveHeight;
    this.phase = layout.phase;
    this.radii = layout.caveRadii;

    this.deckBuckets = new BucketGrid(layout.grid);
    this.sheetBuckets = new BucketGrid(layout.grid);
    for (const sheet of this.surfaces) {
      const { lowerBound, upperBound } = sheet.bounds;
      this.sheetBuckets.add(sheet, lowerBound, upperBound, sheet.surfaceKind === 'wall' ? DENT_MARGIN : 0);
      if (sheet.surfaceKind === 'deck') this.deckBuckets.add(sheet, lowerBound, upperBound);
    }
  }

  readonly support: SupportAt = (x, z, maxY = Number.POSITIVE_INFINITY) => {
    let highest = this.host.height(x, z);
    const decks = this.deckBuckets.at(x, z);
    for (let index = 0; index < decks.length; index++) {
      const top = decks[index]!.item.support(x, z, maxY);
      if (top !== undefined && top > highest) highest = top;
    }
    return highest;
  };

  /** The cavern's roof as it was planned, without dents and vaults. */
  ceilingY(x: number, z: number): number {
    return ceilingY(this.host.layout, x, z);
  }

  /** The lowest roof or vault over a place that lies above a height; with `shell`, only the cavern's own roof. */
  roofAbove(x: number, z: number, minY: number, shell = false): { sheet: CaveSurface; y: number } | undefined {
    let lowest: { sheet: CaveSurface; y: number } | undefined;
    for (const { item: sheet } of this.sheetBuckets.at(x, z)) {
      if (sheet.surfaceKind !== 'ceiling' || (shell && sheet.pos.y !== this.top)) continue;
      const y = sheet.heightAt(x, z);
      if (y !== undefined && y > minY && (!lowest || y < lowest.y)) lowest = { sheet, y };
    }
    return lowest;
  }

  /** Fills `out` with the sheets that may touch the box between two points, grown by the margin (m). */
  sheetsNear(a: Readonly<Point3>, b: Readonly<Point3>, margin: number, out: CaveSurface[]): CaveSurface[] {
    return this.sheetBuckets.gather(a, b, margin, out);
  }

  /** Whether any sheet lies between two points. */
  blocks(a: Readonly<Point3>, b: Readonly<Point3>): boolean {
    const sheets = this.sheetsNear(a, b, 0, this.nearby);
    for (let index = 0; index < sheets.length; index++) if (sheets[index]!.crossing(a, b) !== undefined) return true;
    return false;
  }

  /** Dents every sheet in reach; returns the grid points moved. */
  deform(point: Readonly<Point3>, radius: number, strength = 1): number {
    this.lastNormal = undefined;
    let moved = 0;
    for (const sheet of this.surfaces) {
      const count = sheet.deform(point, radius, strength);
      if (count > 0) this.lastNormal ??= sheet.normal;
      moved += count;
    }
    return moved;
  }

  state() {
    const { route, surfaces } = this;
    const edited = surfaces.filter(({ edits }) => edits > 0);
    const legs = route.slice(1).map(({ x, y, z }, index) => {
      const before = route[index]!;
      return Math.hypot(x - before.x, y - before.y, z - before.z);
    });
    return {
      width: 2 * this.half,
      depth: 2 * this.halfZ,
      height: this.top,
      levels: 5,
      spiralLength: legs.reduce((sum, leg) => sum + leg, 0),
      route,
      rooms: this.rooms.map((room) => ({
        ...room,
        position: room.position.toArray(),
        interior: room.interior.toArray(),
        outward: room.outward.toArray(),
      })),
      bridges: this.bridges,
      surfaces: surfaces.length,
      edits: edited.reduce((sum, { edits }) => sum + edits, 0),
      edited: edited.map((sheet) => sheet.state()),
      physics: this.host.physics.regions.state(),
    };
  }
}
