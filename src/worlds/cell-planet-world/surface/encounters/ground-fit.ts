import { type Mesh, type Object3D, Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { attitudeOf } from '../../../../math/attitude';
import { type SupportGap, smallestGap } from '../../../../models/kit/mesh-vertices';
import { arcStep, levelHeading } from '../arcs';
import { SupportCloud } from './support-cloud';

/** A creature's meshes. Every rig of the cell kit is one. */
export interface StandingRig {
  readonly root: Object3D;
  readonly supportMeshes: readonly Mesh[];
  /** Grows whenever the shape changes. */
  readonly revision: number;
  /** Brings its world matrices up to date. */
  refresh(): void;
}

type Ground = Pick<SphericalSurface, 'radius' | 'surfacePoint' | 'normalAt' | 'signedDistance'>;

/** m: higher up, a creature hovers and is not fitted. */
const GROUNDED = 0.001;
/** m by which the ground of one patch may leave the creature's own plane. */
const UNEVEN = 0.4;
const LEAST_LEAN = 0.45;
/** m of sideways move after which the gap is not measured again. */
const SETTLED = 0.02;
const MOST_PASSES = 5;

const up = new Vector3();
const along = new Vector3();
const across = new Vector3();
const point = new Vector3();
/** Of each patch's lowest point, m. */
const patchGaps: number[] = [];

/** Stands a creature on a planet's slope, with its lowest point just clear of the exact ground. */
export class GroundFit {
  private readonly supportCloud = new SupportCloud();
  private cloudRevision = -1;
  private revision = -1;
  private readonly direction = new Vector3();
  private readonly forward = new Vector3();
  private altitude = 0;

  /** `clearance` in m. A large creature takes the slope between points `stance` m to each side, not that under its middle. */
  constructor(
    private readonly ground: Ground,
    private readonly rig: StandingRig,
    private readonly clearance: number,
    private readonly stance = 0,
  ) {}

  /** Points in the cloud that was last used. */
  get samples(): number {
    return this.supportCloud.count;
  }

  /** Call it after posing the rig, with a unit direction. It costs nothing while pose, place and heading stay. */
  stand(direction: Vector3, forward: Vector3, altitude = 0): void {
    const { rig, ground } = this;
    const isInPlace = this.direction.equals(direction) && this.forward.equals(forward) && this.altitude === altitude;
    if (isInPlace && rig.revision === this.revision) return;
    this.direction.copy(direction);
    this.forward.copy(forward);
    this.altitude = altitude;
    this.revision = rig.revision;

    const isGrounded = altitude < GROUNDED;
    if (isGrounded && this.cloudRevision !== rig.revision) {
      rig.refresh();
      this.supportCloud.measure(rig.root, rig.supportMeshes);
      this.cloudRevision = rig.revision;
    }
    ground.surfacePoint(direction, altitude, rig.root.position);
    attitudeOf(this.slope(), forward, rig.root.quaternion);
    if (isGrounded && this.supportCloud.count > 0) this.settle();
    rig.refresh();
  }

  /** Its unit normal, in `up`. */
  private slope(): Vector3 {
    const { direction } = this;
    if (this.stance === 0) return this.ground.normalAt(direction, up);
    levelHeading(this.forward, direction, along);
    across.crossVectors(direction, along);
    return up.crossVectors(this.chord(along), this.chord(across)).normalize();
  }

  /** Turns a unit tangent into the line between the two points of the ground that lie a stance away along it. */
  private chord(tangent: Vector3): Vector3 {
    const { ground, direction, stance } = this;
    ground.surfacePoint(arcStep(direction, tangent, -stance, ground.radius, point), 0, point);
    return ground.surfacePoint(arcStep(direction, tangent, stance, ground.radius, tangent), 0, tangent).sub(point);
  }

  private settle(): void {
    const { root } = this.rig;
    root.updateWorldMatrix(true, false);
    // Gaps are measured along the radius, and the creature rises along its slope's normal.
    const lean = Math.max(LEAST_LEAN, up.dot(this.direction));
    for (let pass = 0; pass < MOST_PASSES; pass++) {
      const rise = (this.clearance - this.leastGap()) * lean;
      root.position.addScaledVector(up, rise);
      root.updateWorldMatrix(false, false);
      // On a slope, rising also moves it sideways, over other ground.
      if (Math.abs(rise) * Math.sqrt(1 - Math.min(1, lean * lean)) < SETTLED) break;
    }
  }

  /** Asks the exact ground once for each patch, and then only for the points that can still be nearer to it. */
  private leastGap(): number {
    const { points, patchOf, lowest, count, patchCount } = this.supportCloud;
    const scale = this.rig.root.scale.y;
    let least = Infinity;
    for (let patch = 0; patch < patchCount; patch++) {
      patchGaps[patch] = this.gapOf(lowest[patch]!);
      least = Math.min(least, patchGaps[patch]!);
    }
    for (let index = 0; index < count; index++) {
      const patch = patchOf[index]!;
      const rise = (points[index]!.y - points[lowest[patch]!]!.y) * scale;
      if (patchGaps[patch]! + rise - UNEVEN < least) least = Math.min(least, this.gapOf(index));
    }
    return least;
  }

  private gapOf(index: number): number {
    return this.ground.signedDistance(
      point.copy(this.supportCloud.points[index]!).applyMatrix4(this.rig.root.matrixWorld),
    );
  }
}

/** For reports: over every vertex of every mesh and instance. */
export function measureSupportGap(meshes: readonly Mesh[], ground: Pick<Ground, 'signedDistance'>): SupportGap {
  return smallestGap(meshes, (vertex) => ground.signedDistance(vertex));
}
