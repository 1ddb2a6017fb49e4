import { type BufferGeometry, type Color, Vector3 } from 'three';
import type { SphericalSurface, SurfaceFrame } from '../../../engine/contracts/spherical-surface';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import {
  createPlanetTerrain,
  type GroundContact,
  type PatchSize,
  type PlanetTerrain,
  surfaceFrame,
  type TerrainPatch,
} from '../../planet-trajectory';
import { GroundCorners } from './ground-corners';
import { cellKey, fileUnder, visitCells } from './space-cells';
import type { SurfaceSite } from './surface-site';
import {
  type Crater,
  depthDug,
  type PlacedVolcano,
  type Shaft,
  type SiteAxes,
  type TerrainEdit,
  type VolcanoNotice,
  volcanoHeight,
} from './terrain-edits';
import type { CoverageShader } from './water-mask';

interface SurfaceInput {
  /** Of the sea, m. */
  radius: number;
  seed: number;
  center: Point3;
  /** No ground ever lies beyond these, m. */
  minHeight: number;
  maxHeight: number;
}

/** Its up is the ground's normal. */
interface GroundedFrame extends SurfaceFrame {
  position: Vector3;
  radial: Vector3;
}

/** m */
const RADIUS = { least: 160, most: 800 };
/** However many edits stack, m. */
const DEEPEST = -32;
const CRATER = { leastRadius: 1, mostRadius: 35, leastDepth: 0.05, mostDepth: 16 };
/** A volcano changes the ground this far beyond its own radius, m. */
const VOLCANO_FOOT = 35;

const X_AXIS: Readonly<Point3> = { x: 1, y: 0, z: 0 };
const Z_AXIS: Readonly<Point3> = { x: 0, y: 0, z: 1 };

const middle = new Vector3();
const atSeaLevel = new Vector3();
const sideways = new Vector3();

/** Where the wanted forward is parallel to up, +x is taken for it. */
export function frameFromUp(up: Point3, forward = Z_AXIS): SurfaceFrame {
  const isParallel = sideways.copy(up).normalize().cross(middle.copy(forward)).lengthSq() < 1e-9;
  return surfaceFrame(up, isParallel ? X_AXIS : forward);
}

/**
 * The ground of a globe, with everything that the battle digs into it. A height is measured from the sea's sphere.
 * Where a point or a direction is taken, whatever is longer than 2 is a point of the world.
 */
export abstract class GlobeSurface implements SphericalSurface {
  readonly radius: number;
  readonly seed: number;
  readonly center: Vector3;
  readonly minHeight: number;
  readonly maxHeight: number;
  readonly compact = false;
  /** Rises with every edit. */
  revision = 0;
  readonly edits: (Crater | Shaft)[] = [];
  /** The edits that may reach into a cell, by the key of a point at sea level. */
  readonly editIndex = new Map<number, (Crater | Shaft)[]>();
  /** m */
  readonly editCell = 18;
  readonly volcanoPlans: PlacedVolcano[] = [];
  readonly sites: SurfaceSite[] = [];
  readonly terrain: PlanetTerrain;
  /** Called when the edit is in force already. */
  onEdit: ((edit: TerrainEdit) => void) | undefined;
  /** True for a unit direction in which the water has been drained. */
  waterExclusionAt: ((direction: Vector3) => boolean) | undefined;

  /** Asks for no height and no colour: a subclass doesn't have its fields yet. */
  constructor({ radius, seed, center, minHeight, maxHeight }: SurfaceInput) {
    if (!(radius >= RADIUS.least && radius <= RADIUS.most)) {
      throw new Error('Arcade globe radius outside the supported dense-map range');
    }
    this.radius = radius;
    this.seed = seed;
    this.center = new Vector3().copy(center);
    this.minHeight = minHeight;
    this.maxHeight = maxHeight;
    this.terrain = createPlanetTerrain({
      radius,
      center: this.center,
      seed,
      heightSource: (direction) => this.rawHeight(direction),
      colorSource: (direction, height, out) => this.color(direction, height, out),
      heightBounds: { min: minHeight, max: maxHeight },
    });
  }

  /** For a unit direction, with all edits. */
  abstract rawHeight(direction: Vector3): number;
  abstract color(direction: Point3, height: number, out?: Color): Color;
  abstract geometry(): BufferGeometry;
  abstract waterCoverage(point: Point3): boolean;
  abstract waterCoverageShader(): CoverageShader;

  site(id: string): SurfaceSite {
    const site = this.sites.find((one) => one.id === id);
    if (!site) throw new Error(`Unknown original-globe site: ${id}`);
    return site;
  }

  /** Craters and shafts cut into volcanoes, never the reverse. */
  applyTerrainEdits(raw: number, direction: Vector3): number {
    const { radius, volcanoPlans } = this;
    let height = raw;
    for (let index = 0; index < volcanoPlans.length; index++) {
      height = volcanoHeight(volcanoPlans[index]!, radius, height, direction);
    }
    const edits =
      this.edits.length > 0 && this.editIndex.get(this.editKey(atSeaLevel.copy(direction).multiplyScalar(radius)));
    if (edits) for (let index = 0; index < edits.length; index++) height -= depthDug(edits[index]!, radius, direction);
    return Math.max(DEEPEST, height);
  }

  h(direction: Point3): number {
    return this.terrain.h(direction);
  }

  surfacePoint(direction: Point3, lift = 0, out = new Vector3()): Vector3 {
    return this.terrain.surfacePoint(direction, lift, out);
  }

  upAt(point: Point3, out = new Vector3()): Vector3 {
    return out.copy(point).sub(this.center).normalize();
  }

  normalAt(point: Point3, out = new Vector3()): Vector3 {
    return this.terrain.normalAt(point, out);
  }

  /** Positive above the ground. */
  signedDistance(point: Point3, clearance = 0): number {
    return this.terrain.signedDistance(point, clearance);
  }

  clearance(point: Point3, clearance = 0): number {
    return this.signedDistance(point, clearance);
  }

  segmentContact(a: Point3, b: Point3, pad?: number): GroundContact | null {
    return this.terrain.segmentContact(a, b, pad);
  }

  samplePatch(normal: Point3, size?: PatchSize): TerrainPatch {
    return this.terrain.samplePatch(normal, size);
  }

  /** A direction gives a frame on the ground, a point of the world one at that point. */
  frameAt(point: Point3, forward?: Point3): GroundedFrame {
    const radial = this.directionOf(point, new Vector3());
    const isAloft = this.center.distanceTo(point) > this.radius / 2;
    const position = isAloft ? new Vector3().copy(point) : this.surfacePoint(radial);
    return { position, radial, ...frameFromUp(this.normalAt(radial), forward) };
  }

  editKey(point: Point3): number {
    return cellKey(point, this.editCell);
  }

  /** Radius and depth in m. Nothing comes of values that are no positive numbers, or of a point that is nowhere. */
  crater(point: Point3, radius = 8, depth = 3): Crater | null {
    const normal = this.directionOf(point, new Vector3());
    if (!(radius > 0 && depth > 0 && normal.lengthSq() > 0)) return null;
    const reach = clamp(radius, CRATER.leastRadius, CRATER.mostRadius);
    return this.dig({
      id: ++this.revision,
      normal,
      radius: reach,
      depth: clamp(depth, CRATER.leastDepth, CRATER.mostDepth),
      cosEdge: Math.cos(reach / this.radius),
    });
  }

  shaftCut(where: SurfaceSite | string, x = 0, z = 0, { width = 12, length = 12, depth = 14 } = {}): Shaft {
    const site = typeof where === 'string' ? this.site(where) : where;
    const { up: normal, right, forward } = frameFromUp(site.direction(x, z), site.forward);
    const radius = Math.hypot(width, length) / 2 + 3;
    const cosEdge = Math.cos(radius / this.radius);
    return this.dig({
      id: ++this.revision,
      kind: 'shaft',
      normal,
      right,
      forward,
      radius,
      width,
      length,
      depth,
      cosEdge,
    });
  }

  sculptVolcano(plan: PlacedVolcano['plan'], where: SiteAxes | string = 'volcano'): VolcanoNotice {
    const site = typeof where === 'string' ? this.site(where) : where;
    const radius = plan.radius + VOLCANO_FOOT;
    this.volcanoPlans.push({ plan, site, elevation: this.h(site.normal), cosEdge: Math.cos(radius / this.radius) });
    const notice: VolcanoNotice = { id: ++this.revision, kind: 'volcano', normal: site.normal.clone(), radius };
    this.onEdit?.(notice);
    return notice;
  }

  indexEdit(edit: Crater | Shaft): void {
    middle.copy(edit.normal).multiplyScalar(this.radius);
    visitCells(middle, middle, edit.radius + 2, this.editCell, (key) => fileUnder(this.editIndex, key, edit));
  }

  /** Brings a geometry of this surface in step with an edit; returns how many vertices were rewritten. */
  updateGeometry(geometry: BufferGeometry, edit: TerrainEdit): number {
    const corners: unknown = geometry.userData.globeVertexIndex;
    return corners instanceof GroundCorners ? corners.rewrite(geometry, edit) : 0;
  }

  state() {
    return {
      kind: 'original-arcade-globe',
      radius: this.radius,
      diameter: 2 * this.radius,
      revision: this.revision,
      craters: this.edits.length,
      minHeight: this.minHeight,
      maxHeight: this.maxHeight,
      railDatum: 6,
      railAxis: [0, 0.6, -0.8],
      sites: this.sites.map(({ id, normal, radius }) => ({
        id,
        normal: normal.toArray(),
        radius,
        pad: null,
        depth: null,
      })),
    };
  }

  /** The unit direction of a point of the world or of a direction. */
  protected directionOf(point: Point3, out: Vector3): Vector3 {
    if (out.copy(point).lengthSq() > 4) out.sub(this.center);
    return out.normalize();
  }

  private dig<Edit extends Crater | Shaft>(edit: Edit): Edit {
    this.indexEdit(edit);
    this.edits.push(edit);
    this.onEdit?.(edit);
    return edit;
  }
}
