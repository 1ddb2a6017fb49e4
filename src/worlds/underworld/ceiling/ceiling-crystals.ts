import { type Camera, Mesh, type Object3D, Vector3 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { areCloserThan, type Point3, toTriple } from '../../../math/vectors';
import type { CaveGround } from '../cave-ground';
import type { GalleryZone } from '../galleries/gallery-zones';
import { type ClusterSite, clusterSites } from './cluster-sites';
import { CeilingCrystalCluster } from './crystal-cluster';
import { type CrystalPiece, seatPiece } from './crystal-piece';
import { CRYSTAL_STYLES } from './crystal-prism';
import { CrystalView } from './crystal-view';

/** A roof must lie so far above the floor to bear a cluster, m. */
const LOWEST_ROOF = 16;
const LEAST_DAMAGE = 5;
const LEAST_EXPOSURE = 0.15;
/** A prism falls when its rock has moved farther, m. */
const LOOSENING = 0.35;
/** From a cluster's anchor to the farthest rock that a dent may move under it, m. */
const DENT_MARGIN = 18;
/** How fast a prism leaves, sideways by its reason and downwards; m/s. */
const FALL = { hit: 3, support: 1, down: 1.5 } as const;
const FALLEN_SHADE = 0.44;

/** Rubies in the rooms and stalactites under the roof: shot or undermined, they fall. */
export class CeilingCrystals {
  readonly clusters: CeilingCrystalCluster[] = [];
  fallen = 0;
  private readonly view: CrystalView;

  constructor(
    private readonly cave: CaveGround,
    zones: readonly GalleryZone[],
  ) {
    const { scene, layout, expanse, height } = cave;
    for (const site of clusterSites(layout, expanse.rooms, zones, height)) this.addCluster(site);
    this.view = new CrystalView(scene, this.clusters);
  }

  get targets(): readonly CeilingCrystalCluster[] {
    return this.clusters;
  }

  /** True when the piece still hung. */
  detach(
    cluster: CeilingCrystalCluster,
    piece: CrystalPiece,
    from: Readonly<Point3>,
    reason: 'hit' | 'support',
  ): boolean {
    if (!piece.alive) return false;
    cluster.lose(piece);
    this.fallen++;
    this.view.release(piece);
    const { m, centre } = piece;
    this.cave.scene.attach(m);
    // The pool frees a fragment's material if it has vertex colours.
    m.material = m.material.clone();
    m.material.color.multiplyScalar(FALLEN_SHADE);
    m.userData.crystalFallReason = reason;
    const velocity = centre.clone().sub(from).setLength(FALL[reason]).setY(-FALL.down);
    const spin = { x: 0.2 + 0.03 * cluster.phase, y: 0.45, z: 0.18 };
    this.cave.fragments.add(m, m.scale, velocity, spin, { depth: 0, source: CRYSTAL_STYLES.ruby.name });
    return true;
  }

  /** Returns the pieces that fell. A direct hit takes its whole damage off the nearest piece. */
  damage(
    cluster: CeilingCrystalCluster,
    point: Readonly<Point3>,
    radius: number,
    damage: number,
    direct = false,
  ): number {
    if (damage < LEAST_DAMAGE) return 0;
    const before = this.fallen;
    const nearestFirst = cluster.living
      .map((piece) => ({ piece, distance: piece.centre.distanceTo(point) }))
      .sort((a, b) => a.distance - b.distance);
    for (const [rank, { piece, distance }] of nearestFirst.entries()) {
      if (direct && rank === 0) piece.hp -= damage;
      else if (distance < radius + 0.32 * piece.length)
        piece.hp -= damage * Math.max(0.2, 1 - distance / (radius + 0.5 * piece.length));
      if (piece.hp <= 0) this.detach(cluster, piece, point, 'hit');
    }
    return this.fallen - before;
  }

  /** `target` is whatever the round struck. Returns the pieces that fell. */
  blast(centre: Readonly<Point3>, radius: number, damage: number, target?: unknown): number {
    const reached = this.clusters.filter(
      (cluster) => cluster.alive && (cluster === target || areCloserThan(cluster.pos, centre, radius + cluster.radius)),
    );
    if (reached.length === 0) return 0;
    const exposures = this.cave.physics.blastExposures(
      centre,
      reached.map((key) => ({ key, position: key.pos })),
    );
    return reached
      .filter((cluster) => cluster === target || (exposures.get(cluster) ?? 1) > LEAST_EXPOSURE)
      .reduce((fallen, cluster) => fallen + this.damage(cluster, centre, radius, damage, cluster === target), 0);
  }

  groundChanged(centre: Readonly<Point3>, radius: number): void {
    for (const cluster of this.clusters) {
      const { anchor, surface } = cluster;
      if (!cluster.alive || !areCloserThan(anchor, centre, radius + DENT_MARGIN)) continue;
      const hasMoved = ({ x, y, z }: Vector3) =>
        Math.abs((surface.heightAt(x, z) ?? Number.POSITIVE_INFINITY) - y) > LOOSENING;
      for (const piece of cluster.living) {
        if ([anchor, piece.mount, ...piece.mountSamples].some(hasMoved))
          this.detach(cluster, piece, piece.mount, 'support');
      }
    }
  }

  render(camera: Camera, quality: QualityLevel = 1, time = 0): void {
    this.view.update(camera.position, this.cave.player.pos, quality, time);
  }

  /** For the shaders' warm-up: no stalactite is drawn by itself before it falls. */
  samples(): Object3D[] {
    return Object.values(CRYSTAL_STYLES).map(({ geometry, material }) => new Mesh(geometry, material));
  }

  state() {
    const { clusters, fallen, view } = this;
    const loose = this.cave.fragments.items.filter(({ m }) => m.userData.ceilingCrystal);
    return {
      fallenPieces: loose.slice(-8).map(({ m, v, body }) => ({
        style: String(m.userData.ceilingStyle),
        position: m.position.toArray(),
        velocity: toTriple(v),
        physical: body !== undefined,
        reason: String(m.userData.crystalFallReason),
      })),
      total: clusters.length,
      living: clusters.filter(({ alive }) => alive).length,
      fallen,
      draws: view.draws,
      bodies: loose.filter(({ body }) => body).length,
      lights: view.lights.map(({ userData, position, intensity }) => ({
        cluster: userData.cluster,
        position: position.toArray(),
        intensity,
      })),
      clusters: clusters.map((cluster) => cluster.state()),
    };
  }

  private addCluster(site: ClusterSite): void {
    const { x, z, floor, phase, style, slots, shell } = site;
    const { expanse } = this.cave;
    const roof = expanse.roofAbove(x, z, floor + LOWEST_ROOF, shell);
    if (!roof) return;
    const { sheet: surface } = roof;
    const anchor = new Vector3(x, roof.y, z);
    const pieces = slots.flatMap(
      (slot, index) => seatPiece(surface, expanse.support, anchor, slot, style, phase + 0.79 * index) ?? [],
    );
    if (pieces.length === 0) return;
    this.clusters.push(new CeilingCrystalCluster(this.clusters.length, site, surface, anchor, pieces, this.hit));
  }

  private readonly hit = (cluster: CeilingCrystalCluster, damage: number, point: Vector3): number =>
    this.damage(cluster, point, 0, damage, true);
}
