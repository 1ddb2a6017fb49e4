import { Group, type Quaternion, type Vector3 } from 'three';
import { toTriple } from '../../../../math/vectors';
import { listOf } from '../../../cell-creatures';
import { surfaceFrame } from '../../../planet-trajectory';
import { directionAt } from '../../surface/arcs';
import type { BioRegion } from '../../surface/land/bio-regions';
import type { LivingPlanet } from '../living-planet';
import { BIOSTRUCTURE_FAMILIES, type BiostructureFamily } from './families';

/** m */
const FOOTPRINT_RADIUS = 58;
/** m kept from the planet's central band, from an organelle and from the region's corridor. */
const KEEP_OFF = { band: 28, organelle: 20, corridor: 14 };
/** Tried in this order after the family's own choice, as (u, v). */
const FOOTPRINTS = [
  [0, -110],
  [90, 110],
  [-90, 110],
] as const;

function isFree({ terrain, biogeography, locations, organellePlan }: LivingPlanet, point: Vector3): boolean {
  if (Math.abs(point.x - terrain.center.x) < KEEP_OFF.band || biogeography.protection(terrain.upAt(point)) < 0.99)
    return false;
  const { liquid, wet } = locations.surface(point);
  if (liquid || wet) return false;
  return !organellePlan.some(({ center, right, forward, width, length }) => {
    const offset = point.clone().sub(center);
    return (
      Math.abs(offset.dot(right)) < width / 2 + KEEP_OFF.organelle &&
      Math.abs(offset.dot(forward)) < length / 2 + KEEP_OFF.organelle
    );
  });
}

function safeFootprint(world: LivingPlanet, region: BioRegion, u: number, v: number): boolean {
  const rim = listOf(12, (hour) => {
    const angle = (2 * Math.PI * hour) / 12;
    return region.point(u + FOOTPRINT_RADIUS * Math.cos(angle), v + FOOTPRINT_RADIUS * Math.sin(angle));
  });
  return (
    Math.abs(v) > KEEP_OFF.corridor + FOOTPRINT_RADIUS &&
    [region.point(u, v), ...rim].every((point) => isFree(world, point))
  );
}

/** The ground that one landmark stands on. */
export class BiostructureSite {
  readonly id: string;
  readonly family: BiostructureFamily;
  readonly root = new Group();
  /** (u, v) in its region. */
  readonly local: readonly [number, number];
  readonly position: Vector3;
  readonly normal: Vector3;
  readonly right: Vector3;
  readonly forward: Vector3;

  constructor(
    private readonly world: LivingPlanet,
    readonly region: BioRegion,
  ) {
    const family =
      BIOSTRUCTURE_FAMILIES.find(({ regionKind }) => regionKind === region.kind) ?? BIOSTRUCTURE_FAMILIES[0]!;
    const local = [[0, family.distance] as const, ...FOOTPRINTS].find(([u, v]) => safeFootprint(world, region, u, v));
    if (!local) throw new Error(`No protected biostructure footprint for ${region.id}`);
    this.id = this.root.name = `bio-place-${region.id}`;
    this.family = family;
    this.local = local;
    this.position = region.point(...local);
    this.normal = world.terrain.upAt(this.position);
    const { right, forward } = surfaceFrame(this.normal, region.forward);
    this.right = right;
    this.forward = forward;
  }

  point(u: number, v: number, height = 0): Vector3 {
    const { terrain } = this.world;
    return terrain.surfacePoint(directionAt(this, u, v, terrain.radius), height);
  }

  /** How something stands on the slope there. */
  frame(u: number, v: number, height = 0): { position: Vector3; quaternion: Quaternion } {
    const position = this.point(u, v, height);
    return { position, quaternion: surfaceFrame(this.world.terrain.normalAt(position), this.forward).quaternion };
  }

  state() {
    const { id, region, family } = this;
    const route = family.route.map(([u, v]) => toTriple(this.point(u, v)));
    return {
      id,
      regionId: region.id,
      name: `${family.name} · ${region.name}`,
      kind: family.kind,
      position: toTriple(this.position),
      normal: toTriple(this.normal),
      up: toTriple(this.world.terrain.normalAt(this.normal)),
      forward: toTriple(this.forward),
      local: [...this.local],
      approach: route[0],
      route,
      beacon: toTriple(this.point(-32, -26, 1)),
      clearance: family.clearance,
    };
  }
}
