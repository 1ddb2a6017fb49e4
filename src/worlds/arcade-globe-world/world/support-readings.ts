/*
 * Measures how far drawn models stand from what carries them, starting from the matrices used for
 * drawing and not from the physics bodies alone. Tank soles and bird legs are brought into world
 * space point by point, then compared with the globe's surface or, for a bird on some other body,
 * with the plane of its support. A negative gap means that the point has sunk in.
 */
import { Matrix4, Vector3 } from 'three';
import type { ChickenFlock } from '../../../engine/library';
import { levelled } from '../../../math/attitude';
import { toTriple } from '../../../math/vectors';
import type { GlobeHost } from './collaborators';

type Ground = Pick<GlobeHost, 'player' | 'physics' | 'surface'>;

/** How the drawn tracks stand on the ground; gaps in m. */
export function tankSupport({ player, physics, surface }: Ground) {
  const { g } = player.t;
  // Parents and children are brought up to date first, or the soles would be measured where the
  // model last stood.
  g.updateWorldMatrix(true, true);
  const samples = (physics.spec.solePoints ?? []).map((sole) => {
    const point = g.localToWorld(new Vector3(...sole));
    return { point: toTriple(point), gap: surface.signedDistance(point) };
  });
  const gaps = samples.map(({ gap }) => gap);
  // With no sole points the extremes are null, since `Math.min()` of nothing is Infinity.
  return {
    samples,
    minimumGap: gaps.length > 0 ? Math.min(...gaps) : null,
    maximumGap: gaps.length > 0 ? Math.max(...gaps) : null,
    contacts: physics.vehicle.wheelInfos.filter(({ isInContact }) => isInContact).length,
    normal: toTriple(surface.upAt(physics.tank.position)),
  };
}

/** How the drawn birds stand and head. */
export function poultrySupport({ physics, surface }: Ground, flock: ChickenFlock | undefined) {
  if (!flock) return [];
  const pose = new Matrix4();
  const corners = flock.legs.geometry.getAttribute('position');
  return flock.birds.map(({ index, pos, body, grounded, support, feet }) => {
    flock.mesh.getMatrixAt(index, pose);
    const nose = new Vector3(0, 0, 1).transformDirection(pose);
    const way = levelled(new Vector3().copy(body.velocity), surface.upAt(pos));
    // Terrain is curved and is measured by `signedDistance`; only another body counts as a flat
    // plane.
    const plane = support && !physics.isTerrainBody(support.body) ? support : undefined;
    const gapAt = (point: Vector3): number =>
      plane ? point.clone().sub(plane.point).dot(plane.normal) : surface.signedDistance(point);
    // `noseDot` is 1 when the bird heads where it moves and −1 when it goes backwards. At 0.2 m/s
    // or less the direction means little, so it is null.
    return {
      index,
      position: toTriple(pos),
      velocity: toTriple(body.velocity),
      nose: toTriple(nose),
      noseDot: way.length() > 0.2 ? nose.dot(way.normalize()) : null,
      grounded,
      supportId: support?.body.id ?? null,
      legs: feet.map(({ swing }, side) => {
        // Each bird has two leg instances side by side: bird 3 owns 6 and 7.
        flock.legs.getMatrixAt(2 * index + side, pose);
        const points = Array.from({ length: corners.count }, (_, corner) =>
          new Vector3().fromBufferAttribute(corners, corner).applyMatrix4(pose),
        );
        const lowest = points.reduce((low, point) => (gapAt(point) < gapAt(low) ? point : low));
        return { point: toTriple(lowest), gap: gapAt(lowest), swing };
      }),
    };
  });
}
