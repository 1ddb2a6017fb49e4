import { Matrix4, Ray, type SkinnedMesh, Vector3 } from 'three';
import { SlabRay } from '../../math/slab-ray';
import type { Point3 } from '../../math/vectors';
import { type SkinCluster, skinClustersOf } from './skin-clusters';

export interface SkinContact {
  point: Vector3;
  /** 0..1 along the segment. */
  fraction: number;
}

/** m: a shorter segment has no direction. */
const SHORTEST = 1e-7;
/** m around a cluster's bounds, for the rounding of the weights. */
const SLACK = 1e-3;

const slab = new SlabRay();
const ray = new Ray();
const step = new Vector3();
const a = new Vector3();
const b = new Vector3();
const c = new Vector3();
const crossing = new Vector3();

/**
 * Segments against a skinned mesh. three's own ray skins every triangle each time; this one tests the clusters' bounds
 * first and skins only what is left, once for each pose.
 */
export class SkinPicker {
  private readonly clusters: SkinCluster[];
  /** From the rest pose to the world. */
  private readonly boneMatrices: Matrix4[];
  private readonly bounds: Float64Array;
  private readonly places: Float32Array;
  private readonly isSkinned: Uint8Array;
  private pose = -1;

  constructor(private readonly mesh: SkinnedMesh) {
    this.clusters = skinClustersOf(mesh.geometry);
    this.boneMatrices = mesh.skeleton.bones.map(() => new Matrix4());
    this.bounds = new Float64Array(6 * this.clusters.length);
    this.places = new Float32Array(3 * mesh.geometry.getAttribute('position').count);
    this.isSkinned = new Uint8Array(this.clusters.length);
  }

  /** The share of the segment at which it first meets the skin, or infinity. `pose` counts the mesh's poses. */
  firstFraction(from: Readonly<Point3>, to: Readonly<Point3>, pose: number): number {
    const length = step.copy(to).sub(from).length();
    if (!(length >= SHORTEST)) return Infinity;
    if (pose !== this.pose) this.takePose(pose);
    slab.aim(from, step);
    ray.origin.copy(from);
    ray.direction.copy(step).divideScalar(length);
    const { clusters, places } = this;
    let first = Infinity;
    for (let index = 0; index < clusters.length; index++) {
      if (!slab.meet(this.bounds, 6 * index, 0, Math.min(1, first))) continue;
      if (!this.isSkinned[index]) this.skin(index);
      const { corners } = clusters[index]!;
      for (let at = 0; at < corners.length; at += 3) {
        a.fromArray(places, 3 * corners[at]!);
        b.fromArray(places, 3 * corners[at + 1]!);
        c.fromArray(places, 3 * corners[at + 2]!);
        if (ray.intersectTriangle(a, b, c, false, crossing))
          first = Math.min(first, crossing.distanceTo(from) / length);
      }
    }
    return first <= 1 ? first : Infinity;
  }

  private takePose(pose: number): void {
    const { mesh, boneMatrices, clusters, bounds } = this;
    const { bones, boneInverses } = mesh.skeleton;
    this.pose = pose;
    this.isSkinned.fill(0);
    for (let bone = 0; bone < bones.length; bone++) {
      boneMatrices[bone]!.multiplyMatrices(bones[bone]!.matrixWorld, boneInverses[bone]!).multiply(mesh.bindMatrix);
    }
    for (let index = 0; index < clusters.length; index++) {
      for (let axis = 0; axis < 3; axis++) {
        let low = Infinity;
        let high = -Infinity;
        for (const { bone, centre, half } of clusters[index]!.boxes) {
          const { elements } = boneMatrices[bone]!;
          const x = elements[axis]!;
          const y = elements[4 + axis]!;
          const z = elements[8 + axis]!;
          const middle = x * centre.x + y * centre.y + z * centre.z + elements[12 + axis]!;
          const reach = Math.abs(x) * half.x + Math.abs(y) * half.y + Math.abs(z) * half.z + SLACK;
          low = Math.min(low, middle - reach);
          high = Math.max(high, middle + reach);
        }
        bounds[6 * index + axis] = low;
        bounds[6 * index + 3 + axis] = high;
      }
    }
  }

  private skin(cluster: number): void {
    const { places } = this;
    const { geometry } = this.mesh;
    const position = geometry.getAttribute('position');
    const joints = geometry.getAttribute('skinIndex');
    const weights = geometry.getAttribute('skinWeight');
    for (const vertex of this.clusters[cluster]!.vertices) {
      a.fromBufferAttribute(position, vertex);
      c.set(0, 0, 0);
      for (let slot = 0; slot < 4; slot++) {
        const weight = weights.getComponent(vertex, slot);
        if (weight === 0) continue;
        c.addScaledVector(b.copy(a).applyMatrix4(this.boneMatrices[joints.getComponent(vertex, slot)]!), weight);
      }
      // Written out: `toArray` serves every kind of list, and took nearly half of the whole test's time.
      places[3 * vertex] = c.x;
      places[3 * vertex + 1] = c.y;
      places[3 * vertex + 2] = c.z;
    }
    this.isSkinned[cluster] = 1;
  }
}
