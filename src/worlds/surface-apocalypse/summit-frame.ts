import { type Object3D, Quaternion, Vector3 } from 'three';
import type { GroundFrame } from '../../engine/contracts/ground-frame';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { Pose } from '../../engine/contracts/structure-context';
import type { ApocalypseContext, SphericalApocalypseContext } from '../../engine/contracts/worlds/apocalypse';
import { groundOf } from '../../engine/library';
import type { Point3 } from '../../math/vectors';

/**
 * The summit's surroundings, on a plane or on a sphere. The volcano is planned on a chart: x and z are metres along the
 * ground, y is the height. It is drawn in the frame of `pose`. On the flat map chart, frame and world are one.
 */
export interface SummitFrame {
  /** Takes world points. */
  readonly ground: GroundFrame;
  readonly pose: Pose;
  /** Of the ground, on the chart. */
  readonly height: HeightAt;
  chartToFrame(x: number, y: number, z: number, out: Vector3): Vector3;
  worldToChart(point: Vector3): Point3;
  /** Changes the point itself. */
  frameToWorld(point: Vector3): Vector3;
}

export function isSpherical(ctx: ApocalypseContext): ctx is SphericalApocalypseContext {
  return ctx.surface !== undefined;
}

export function summitFrameOf(ctx: ApocalypseContext): SummitFrame {
  const shared = { ground: groundOf(ctx), height: ctx.height };
  if (isSpherical(ctx)) {
    return {
      ...shared,
      pose: ctx.pose,
      chartToFrame: (x, y, z, out) => out.copy(ctx.chartPoint(x, z, y)),
      worldToChart: ctx.chartCoordinates,
      frameToWorld: (point) => ctx.toWorld(point, point),
    };
  }
  return {
    ...shared,
    pose: { position: new Vector3(), quaternion: new Quaternion() },
    chartToFrame: (x, y, z, out) => out.set(x, y, z),
    worldToChart: (point) => point,
    frameToWorld: (point) => point,
  };
}

/** The children of the node then lie in the frame. */
export function putInFrame(node: Object3D, { pose }: SummitFrame): void {
  node.position.copy(pose.position);
  node.quaternion.copy(pose.quaternion);
}
