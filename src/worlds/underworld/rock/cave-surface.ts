import { AABB, type Body, Vec3 } from 'cannon-es';
import { Matrix4, Quaternion, Vector3 } from 'three';
import type { EntityContact, GameEntity, PartImpact } from '../../../engine/contracts/game-entity';
import type { BodyKit } from '../../../engine/contracts/physics-host';
import { type FieldCrossing, type FieldPoint, sampleField, walkField } from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import { areCloserThan, copyPoint, type Point3, type Triple, toTriple } from '../../../math/vectors';
import { spansBounds } from './bucket-grid';
import { CaveHeightfieldShape } from './cave-heightfield-shape';
import { IMPACT_RADIUS, impactStrength } from './heavy-impact';
import type { SheetKind, SheetLook, SheetPlan } from './sheet-plan';

export type RockPhysics = Pick<BodyKit, 'world' | 'regions' | 'compound'>;

/** Answers how many grid points the blow moved. */
export type RockImpact = (blow: PartImpact) => number | false;

interface SheetOptions extends SheetPlan {
  physics: RockPhysics;
  id: string;
  onImpact?: RockImpact;
}

/** Room that indexes and bounds leave for dents, m. */
export const DENT_MARGIN = 20;

const CELL = 4; // m
/** The sheet's body is in the world only this near to the tank or a round, m. */
const REGION_RADIUS = 110;
const BLAST_TRANSMISSION = 0.025;
/** A deck this little above the asked height still carries, m. */
const SUPPORT_SLACK = 0.05;
const DENT = { reachPerRadius: 0.65, narrowest: 4, widest: 17, depthPerStrength: 2.8, deepest: 5 } as const; // m
const PROBE_REACH = 18; // m

const start = new Vec3();
const step = new Vec3();
const spot = new Vector3();
const under: FieldPoint = { z: 0, nx: 0, ny: 0, nz: 1 };
const crossed = { share: Number.NaN };

function takeFirst({ share }: FieldCrossing): boolean {
  crossed.share = share;
  return true;
}

/** One sheet of rock: a static body, a target, a floor or a roof, and something that craters dent. */
export class CaveSurface implements GameEntity {
  readonly id: string;
  readonly kind: `cave-${SheetKind}`;
  readonly surfaceKind: SheetKind;
  readonly alive = true;
  readonly look: SheetLook;
  /** The middle of the flat rectangle. */
  readonly pos: Vector3;
  readonly u: Vector3;
  readonly v: Vector3;
  /** Points into the cave. */
  readonly normal: Vector3;
  /** In whole cells, m. */
  readonly width: number;
  readonly height: number;
  readonly cell = CELL;
  readonly nx: number;
  readonly ny: number;
  /** Heights along the normal, by column along u and row along v; the physics shape reads the same lists. */
  readonly data: number[][];
  /** How deep each grid point has been dented, row by row; absent until the first dent. */
  dents: Float32Array | undefined;
  readonly radius: number;
  readonly hitR: number;
  /** Dents that moved something. */
  edits = 0;
  renderRevision = 0;
  readonly shape: CaveHeightfieldShape;
  readonly body: Body;
  /** Always true, which the body's own are not while it is out of the world. */
  readonly bounds = new AABB();
  /** Set by whoever draws the sheet: where a segment first meets the drawn triangles. */
  drawnContact?: (a: Vector3, b: Vector3) => Vector3 | undefined;
  private readonly physics: RockPhysics;
  private readonly onImpact: RockImpact | undefined;
  /** Grid point (0, 0) of the flat rectangle. */
  private readonly corner: Vector3;

  constructor({ physics, id, onImpact, kind, center, u, v, width, height, relief, ...look }: SheetOptions) {
    this.physics = physics;
    this.id = id;
    this.onImpact = onImpact;
    this.kind = `cave-${kind}`;
    this.surfaceKind = kind;
    this.look = look;
    this.pos = center.clone();
    // The longer side always lies along u; a quarter turn keeps the normal.
    const isTall = height > width;
    this.u = (isTall ? v : u).clone();
    this.v = isTall ? u.clone().negate() : v.clone();
    this.normal = this.u.clone().cross(this.v).normalize();
    this.nx = Math.ceil(Math.max(width, height) / CELL);
    this.ny = Math.ceil(Math.min(width, height) / CELL);
    this.width = this.nx * CELL;
    this.height = this.ny * CELL;
    this.radius = Math.hypot(width, height) / 2 + 20;
    this.hitR = this.radius;
    this.corner = center
      .clone()
      .addScaledVector(this.u, -this.width / 2)
      .addScaledVector(this.v, -this.height / 2);
    this.data = Array.from({ length: this.nx + 1 }, (_, column) =>
      Array.from({ length: this.ny + 1 }, (_, row) => relief?.(this.place(column, row, 0, spot)) ?? 0),
    );

    this.shape = new CaveHeightfieldShape(this.data, { elementSize: CELL });
    const turn = new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(this.u, this.v, this.normal));
    this.body = physics.compound(this.corner, turn).addShape(this.shape);
    this.body.caveSurface = this;
    this.body.gameEntity = this;
    this.body.regionRadius = REGION_RADIUS;
    this.body.blastTransmission = BLAST_TRANSMISSION;
    this.rebuild();
  }

  /** As drawn: a slab has a back. */
  get vertices(): number {
    return (this.nx + 1) * (this.ny + 1) * (this.look.slab ? 2 : 1);
  }

  /** The world point over a place of the grid, at a height along the normal. */
  place(column: number, row: number, height: number, out: Vector3): Vector3 {
    return out
      .copy(this.corner)
      .addScaledVector(this.u, column * CELL)
      .addScaledVector(this.v, row * CELL)
      .addScaledVector(this.normal, height);
  }

  /** The world height of a deck or a roof at a place, and its normal there if asked; nothing beside it or for a wall. */
  heightAt(x: number, z: number, normal?: Vector3): number | undefined {
    const { u, v, corner } = this;
    if (Math.abs(this.normal.y) < 0.9) return undefined;
    const dx = x - corner.x;
    const dz = z - corner.z;
    if (!sampleField(this.shape, dx * u.x + dz * u.z, dx * v.x + dz * v.z, under)) return undefined;
    normal?.copy(this.normal).multiplyScalar(under.nz).addScaledVector(u, under.nx).addScaledVector(v, under.ny);
    return corner.y + this.normal.y * under.z;
  }

  support(x: number, z: number, maxY = Number.POSITIVE_INFINITY): number | undefined {
    const top = this.normal.y > 0 ? this.heightAt(x, z) : undefined;
    return top !== undefined && top <= maxY + SUPPORT_SLACK ? top : undefined;
  }

  /** Pushes the rock away from the cave round a point; returns the grid points moved. */
  deform(point: Readonly<Point3>, radius: number, strength = 1): number {
    if (!areCloserThan(this.pos, point, this.radius + radius)) return 0;
    const reach = clamp(DENT.reachPerRadius * radius, DENT.narrowest, DENT.widest);
    const depth = Math.min(DENT.deepest, DENT.depthPerStrength * strength);
    const { x, y, z } = this.toLocal(point, this.corner, start);
    const lastColumn = Math.min(this.nx, (x + reach) / CELL);
    const lastRow = Math.min(this.ny, (y + reach) / CELL);
    let moved = 0;
    for (let column = Math.max(0, Math.ceil((x - reach) / CELL)); column <= lastColumn; column++) {
      const heights = this.data[column]!;
      for (let row = Math.max(0, Math.ceil((y - reach) / CELL)); row <= lastRow; row++) {
        const distance = Math.hypot(column * CELL - x, row * CELL - y, heights[row]! - z);
        if (distance >= reach) continue;
        const sunk = depth * (1 - distance / reach) ** 2;
        heights[row]! -= sunk;
        this.dents ??= new Float32Array((this.nx + 1) * (this.ny + 1));
        this.dents[row * (this.nx + 1) + column]! += sunk;
        moved++;
      }
    }
    if (moved === 0) return 0;

    this.edits++;
    this.rebuild();
    this.physics.regions.ensure(point, reach + 8);
    for (const body of this.physics.world.bodies) {
      if (body.mass > 0 && areCloserThan(body.position, point, reach + 12)) body.wakeUp();
    }
    return moved;
  }

  /** The share of the segment at which it first crosses the sheet, from either side. */
  crossing(a: Readonly<Point3>, b: Readonly<Point3>): number | undefined {
    if (!spansBounds(a, b, this.bounds)) return undefined;
    crossed.share = Number.NaN;
    walkField(this.shape, this.toLocal(a, this.corner, start), this.toLocal(b, a, step), takeFirst);
    return Number.isNaN(crossed.share) ? undefined : clamp(crossed.share, 0, 1);
  }

  segmentContact(a: Vector3, b: Vector3): EntityContact | undefined {
    const fraction = this.crossing(a, b);
    return fraction === undefined ? undefined : { point: a.clone().lerp(b, fraction), fraction };
  }

  impact(blow: PartImpact): number {
    const strength = impactStrength(blow);
    if (strength === 0) return 0;
    if (this.onImpact) return Number(this.onImpact(blow));
    return this.deform(copyPoint(blow.position, spot), IMPACT_RADIUS, strength);
  }

  /** Where a grid point is by its data, as it is drawn, and as the physics meets it. */
  probe(i = Math.floor(this.nx / 2), j = Math.floor(this.ny / 2)) {
    const [column, row] = [clamp(Math.round(i), 0, this.nx), clamp(Math.round(j), 0, this.ny)];
    const point = this.place(column, row, this.data[column]![row]!, new Vector3());
    const from = point.clone().addScaledVector(this.normal, PROBE_REACH);
    const to = point.clone().addScaledVector(this.normal, -PROBE_REACH);
    this.physics.regions.ensure(point, 25);
    let physical: Triple | undefined;
    this.physics.world.raycastAll(copyPoint(from, new Vec3()), copyPoint(to, new Vec3()), {}, (hit) => {
      if (hit.body === this.body) physical ??= toTriple(hit.hitPointWorld);
    });
    return { ...this.state(), point: point.toArray(), visible: this.drawnContact?.(from, to)?.toArray(), physical };
  }

  state() {
    const { id, surfaceKind, edits, vertices } = this;
    return { id, kind: surfaceKind, position: this.pos.toArray(), normal: this.normal.toArray(), edits, vertices };
  }

  private rebuild(): void {
    const { shape, body, bounds } = this;
    shape.measure();
    shape.calculateWorldAABB(body.position, body.quaternion, bounds.lowerBound, bounds.upperBound);
    body.updateBoundingRadius();
    body.aabbNeedsUpdate = true;
    this.renderRevision++;
  }

  /** The way from `origin` to a point, in the sheet's axes. */
  private toLocal(point: Readonly<Point3>, origin: Readonly<Point3>, out: Vec3): Vec3 {
    const { u, v, normal } = this;
    const x = point.x - origin.x;
    const y = point.y - origin.y;
    const z = point.z - origin.z;
    return out.set(
      x * u.x + y * u.y + z * u.z,
      x * v.x + y * v.y + z * v.z,
      x * normal.x + y * normal.y + z * normal.z,
    );
  }
}
