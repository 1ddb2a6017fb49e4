/*
 * Answers what a segment hits first and whether one point can be seen from another. The ground is
 * tested first, and its hit shortens the stretch in which targets are sought. Each target then
 * passes cheap tests before its own shape, or its meshes, are tried, and a nearer hit replaces the
 * best so far. Sight is the same query read as a fraction of the way. Module-level lists and
 * results are reused between calls, so whatever is handed out is copied first.
 */
import { Mesh, type Object3D, Vector3 } from 'three';
import type { EntityContact, GameEntity } from '../../../engine/contracts/game-entity';
import { firstMeshHit, isCameraObstacle, MeshHit, TOUCH_MARGIN } from '../../../engine/library';
import { emptyList } from '../../../math/lists';
import { segmentWithinRadius } from '../../../math/segments';
import type { GlobeSurface } from '../ground/globe-surface';
import type { ContactOptions, GlobeContact } from './combat-callbacks';
import { isTarget, type TargetIndex } from './target-index';

/** What stands at the far end of a look doesn't hide itself. */
const SEEN_FROM = 0.96;
const NO_OPTIONS: ContactOptions = {};

const meshes: Mesh[] = [];
const meshHit = new MeshHit();
const look: ContactOptions = {};

/** What a segment meets first on the globe: the ground, or a target. */
export class SegmentContacts {
  constructor(
    private readonly surface: Pick<GlobeSurface, 'segmentContact' | 'normalAt'>,
    private readonly index: TargetIndex,
  ) {}

  /** A tie goes to the ground, then to the earlier target. */
  readonly contact = (from: Vector3, to: Vector3, options = NO_OPTIONS): GlobeContact | null => {
    const { terrain = true, camera, ignoreEntity, piercedTanks } = options;
    // A camera query leaves the ground out even if `terrain` is true.
    let best = terrain && !camera ? this.groundContact(from, to) : null;
    // Shorter than a billionth of a metre, the segment has no direction to test or to take a
    // normal from. A ground hit still counts.
    if (from.distanceToSquared(to) < 1e-18) return best;
    // The list belongs to the index and is reused, so nothing called in this loop may ask for
    // another segment.
    for (const target of this.index.along(from, best?.point ?? to)) {
      const reach = Math.max(target.radius, target.body?.boundingRadius ?? 0) + TOUCH_MARGIN;
      // The index hands out dead entities too. The segment ends at the best hit so far, so targets
      // behind it drop out early.
      if (!isTarget(target) || !segmentWithinRadius(from, best?.point ?? to, target.pos, reach)) continue;
      if (target === ignoreEntity || piercedTanks?.has(target) || (camera && !blocksCamera(target))) continue;
      // The whole segment is passed, not the shortened one, so that all fractions share one scale
      // and can be compared.
      const found = targetContact(target, from, to, options);
      // Written as a negation so that NaN is refused as well. With no hit yet, 2 lets any valid
      // fraction through. With ground at 0.4, a target at 0.4 loses and one at 0.3 wins.
      if (!found || !(found.fraction >= 0 && found.fraction <= 1) || found.fraction >= (best?.fraction ?? 2)) continue;
      best = { ...found, hit: target, entity: target, normal: found.normal ?? from.clone().sub(to).normalize() };
    }
    return best;
  };

  /**
   * No hit counts as 1. On a look of 100 m, something met at 97 m leaves the end visible,
   * something at 95 m hides it.
   */
  readonly sight = (from: Vector3, to: Vector3, ignore: object | null = null): boolean => {
    look.ignoreEntity = ignore;
    return (this.contact(from, to, look)?.fraction ?? 1) > SEEN_FROM;
  };

  private groundContact(from: Vector3, to: Vector3): GlobeContact | null {
    const ground = this.surface.segmentContact(from, to);
    if (!ground) return null;
    const point = new Vector3().copy(ground.point);
    const normal = new Vector3().copy(ground.normal ?? this.surface.normalAt(point));
    return { hit: 'ground', fraction: ground.fraction, point, normal };
  }
}

/** A falling tree has no body left to say that it is none. */
function blocksCamera({ kind, body }: GameEntity): boolean {
  return kind !== 'tree' && (!body || isCameraObstacle(body));
}

function targetContact(
  target: GameEntity,
  from: Vector3,
  to: Vector3,
  options: ContactOptions,
): EntityContact | undefined {
  // The solid shape is asked only for kinetic queries. Next comes the target's own segment test,
  // and the bare model only if it has neither.
  if (options.kinetic && target.solidContact) return target.solidContact(from, to);
  if (target.segmentContact) return target.segmentContact(from, to, options.skipParts);
  const model = target.g ?? target.m;
  return model && modelContact(model, from, to);
}

function modelContact(model: Object3D, from: Vector3, to: Vector3): EntityContact | undefined {
  // The test may run before the frame is drawn, so the matrices of parents and children are
  // brought up to date first.
  model.updateWorldMatrix(true, true);
  emptyList(meshes);
  model.traverseVisible(collectSolid);
  const mesh = firstMeshHit(meshes, from, to, meshHit);
  // `meshHit` is overwritten by the next test, hence the clones.
  return mesh && { mesh, fraction: meshHit.fraction, point: meshHit.point.clone(), normal: meshHit.normal.clone() };
}

/**
 * Invisible branches never get here, since `traverseVisible` skips them with all their children.
 */
function collectSolid(node: Object3D): void {
  if (node instanceof Mesh && !node.userData.visualOnly) meshes.push(node);
}
