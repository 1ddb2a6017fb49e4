import { Box3, Group, Mesh, Quaternion, Sphere, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { leastOf } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { segmentWithinRadius } from '../../../../math/segments';
import { type Point3, type Triple, toTriple } from '../../../../math/vectors';
import { centroidOf } from '../../../../models/kit/mesh-vertices';
import { listOf, type MeshOf, type TissueMaterial } from '../../../cell-creatures';
import type { ColliderDescriptor } from '../../surface/colliders/collider-descriptor';
import { meshContact } from '../../surface/mesh-contact';
import type { HitDetails, ShotTarget, TargetContact } from '../../surface/shot-target';
import { convexDescriptor, smoothNormalsByPosition } from '../convex';
import { ACTIVITY_PADS } from '../frontier/home-region';
import { createEnclosedOrganelle, hullMaterial, TISSUE_GLOW } from './biostructure-look';
import type { BiostructureSite } from './biostructure-site';
import type { CellPlanetBiostructures } from './cell-planet-biostructures';
import type { HullPlan, PartPlan } from './families';

/** s */
const FLASH = 0.28;
/** Its aim point can be seen from here, in its site's frame, m. */
const VIEWPOINT = [0, -75, 7] as const;

function triangleMiddles({ geometry, matrixWorld }: Mesh): Vector3[] {
  const corners = geometry.getAttribute('position');
  const corner = (index: number) => new Vector3().fromBufferAttribute(corners, index);
  return listOf(corners.count / 3, (face) =>
    centroidOf(listOf(3, (next) => corner(3 * face + next))).applyMatrix4(matrixWorld),
  );
}

/** A few convex hulls that break together. Each is drawn, and is a collider. */
export class BiostructurePart implements ShotTarget {
  readonly kind = 'biostructure';
  readonly label: string;
  readonly maxHp: number;
  readonly root = new Group();
  readonly meshes: MeshOf<TissueMaterial>[] = [];
  readonly descriptors: ColliderDescriptor[] = [];
  readonly pos: Vector3;
  readonly radius: number;
  hp: number;
  alive = true;
  private readonly aim: Vector3;
  private flash = 0;
  private lastHit: { time: number; damage: number; position: Triple } | null = null;

  constructor(
    private readonly manager: CellPlanetBiostructures,
    readonly site: BiostructureSite,
    readonly id: string,
    { label, hp, hulls, organelle }: PartPlan,
  ) {
    const { root } = this;
    this.label = label;
    this.hp = this.maxHp = hp;
    root.name = id;
    site.root.add(root);
    for (const hull of hulls) this.addHull(hull);
    if (organelle && manager.quality > 0) {
      const { position, quaternion } = site.frame(hulls[0]!.u, hulls[0]!.v, organelle.height);
      const mesh = createEnclosedOrganelle(organelle.radius, organelle.color);
      mesh.position.copy(position);
      mesh.quaternion.copy(quaternion);
      root.add(mesh);
      for (const skin of this.meshes) skin.renderOrder = 2;
    }
    root.updateWorldMatrix(true, true);
    const { center, radius } = new Box3().setFromObject(root).getBoundingSphere(new Sphere());
    this.pos = center;
    this.radius = radius;
    this.aim = this.findAim();
  }

  aimPoint(): Vector3 {
    return this.aim.clone();
  }

  segmentContact(from: Vector3, to: Vector3): TargetContact | null {
    const isNear = this.alive && segmentWithinRadius(from, to, this.pos, this.radius + 0.15);
    return isNear ? meshContact(this.meshes, from, to, this.id) : null;
  }

  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    const { manager, id, site } = this;
    if (!this.alive || !manager.world.clock.isRunning || !isPositive(damage)) return false;
    const origin = point ?? this.pos;
    const fields = { id, siteId: site.id, regionId: site.region.id, position: toTriple(origin) };
    const lost = Math.min(this.hp, damage);
    this.hp -= lost;
    this.flash = FLASH;
    this.lastHit = { time: manager.time, damage: lost, position: fields.position };
    manager.event('biostructure-hit', { ...fields, hp: this.hp, damage: lost });
    if (this.hp > 0) return true;
    this.alive = false;
    manager.withdraw(this.descriptors);
    const hollow = this.root.children.length > this.meshes.length;
    const summary = manager.world.effects.fracture(this.root, {
      owner: id,
      origin,
      direction: contact?.direction,
      hollow,
    });
    this.root.visible = false;
    manager.event('biostructure-broken', { ...fields, colliderIds: this.colliderIds(), fragments: { ...summary } });
    return true;
  }

  update(dt: number): void {
    if (this.flash === 0) return;
    this.flash = Math.max(0, this.flash - dt);
    for (const { material } of this.meshes)
      material.emissiveIntensity = TISSUE_GLOW[this.flash > 0 ? 'struck' : 'resting'];
  }

  state() {
    const { id, site, label, kind, hp, maxHp, alive, radius, lastHit } = this;
    return {
      id,
      siteId: site.id,
      regionId: site.region.id,
      label,
      kind,
      hp,
      maxHp,
      alive,
      position: toTriple(this.pos),
      aimPoint: toTriple(this.aim),
      radius,
      colliderIds: this.colliderIds(),
      lastHit,
    };
  }

  private colliderIds(): string[] {
    return this.descriptors.map(({ id }) => id);
  }

  private addHull(plan: HullPlan): void {
    const { manager, site, id, meshes } = this;
    const frame = site.frame(plan.u, plan.v);
    const quaternion = frame.quaternion.multiply(new Quaternion().setFromAxisAngle(UP, plan.yaw ?? 0));
    const toWorld = (point: Vector3) => point.clone().applyQuaternion(quaternion).add(frame.position);
    for (const point of plan.points) this.requireOffThePads(toWorld(point));
    const hull = convexDescriptor(plan.points, `${id}-convex-${manager.serial++}`, site.id);
    const mesh = new Mesh(smoothNormalsByPosition(hull.geometry), hullMaterial(site.family, plan));
    mesh.name = `${id}-hull-${meshes.length}`;
    mesh.position.copy(toWorld(hull.position));
    mesh.quaternion.copy(quaternion);
    mesh.castShadow = manager.quality > 0;
    mesh.receiveShadow = true;
    this.root.add(mesh);
    meshes.push(mesh);
    this.descriptors.push({ ...hull.descriptor, targetId: id, position: mesh.position, quaternion });
  }

  private requireOffThePads(point: Vector3): void {
    const { terrain, biogeography } = this.manager.world;
    const { u, v } = biogeography.coordinates(this.site.region, terrain.upAt(point));
    if (Object.values(ACTIVITY_PADS).some((pad) => Math.hypot(u - pad.u, v - pad.v) < pad.radius)) {
      throw new Error(`Biostructure overlaps activity pad: ${this.site.id}`);
    }
  }

  /** The middle of an arch is air: then it is the face nearest to the viewpoint. */
  private findAim(): Vector3 {
    const eye = this.site.point(...VIEWPOINT);
    const throughMiddle = this.segmentContact(eye, this.pos);
    if (throughMiddle) return throughMiddle.point;
    const nearest = leastOf(this.meshes.flatMap(triangleMiddles), (middle) => middle.distanceTo(eye))!;
    const contact = this.segmentContact(eye, nearest.clone().sub(eye).setLength(0.3).add(nearest));
    if (!contact) throw new Error(`No visible biostructure aim face: ${this.id}`);
    return contact.point;
  }
}
