import type { Vector3 } from 'three';
import { emptyList } from '../../../../math/lists';
import { segmentWithinRadius } from '../../../../math/segments';
import type { ContactHit, ShotTarget } from '../../surface/shot-target';

interface ContactOptions {
  /** Of the round, m. */
  readonly radius?: number;
  readonly ignoredEntities?: ReadonlySet<unknown>;
}

/** Targets that come in hundreds, and are searched by their owner. */
interface TargetCrowd {
  readonly targets: readonly ShotTarget[];
  queryTargets(from: Vector3, to: Vector3, radius: number): readonly ShotTarget[];
  queryAt(point: Vector3, radius: number): readonly ShotTarget[];
}

/** Added to a target's reach in the cheap test, m. */
const SLACK = 1;

/** Finds what a shell, a beam or a blast can meet. */
export class PlanetTargets {
  /** Of the owners, living. */
  private readonly standing: ShotTarget[] = [];
  private isGathered = false;

  /** Of targets at the same distance, those of the earlier owner count. */
  constructor(
    private readonly owners: readonly { readonly targets: readonly ShotTarget[] }[],
    private readonly crowds: readonly TargetCrowd[],
  ) {}

  /** Targets may have come or gone: the next question gathers them anew. */
  forget(): void {
    this.isGathered = false;
  }

  list(withTransient: boolean): ShotTarget[] {
    this.isGathered = false;
    this.gather();
    return withTransient ? this.standing.concat(...this.crowds.map(({ targets }) => targets)) : [...this.standing];
  }

  /** All the standing ones, and of the crowds those within the radius. */
  around(point: Vector3, radius: number): Set<ShotTarget> {
    return new Set([...this.list(false), ...this.crowds.flatMap((crowd) => crowd.queryAt(point, radius))]);
  }

  contact(from: Vector3, to: Vector3, options?: ContactOptions): ContactHit | null {
    const ignored = options?.ignoredEntities;
    this.gather();
    let nearest = nearerOf(null, this.standing, from, to, ignored);
    for (const crowd of this.crowds) {
      nearest = nearerOf(nearest, crowd.queryTargets(from, to, options?.radius ?? 0), from, to, ignored);
    }
    return nearest;
  }

  /** Twice in each step: no list is made anew. */
  private gather(): void {
    if (this.isGathered) return;
    this.isGathered = true;
    emptyList(this.standing);
    for (const { targets } of this.owners) {
      for (let index = 0; index < targets.length; index++) {
        const target = targets[index]!;
        if (target.alive) this.standing.push(target);
      }
    }
  }
}

function nearerOf(
  best: ContactHit | null,
  targets: readonly ShotTarget[],
  from: Vector3,
  to: Vector3,
  ignored: ReadonlySet<unknown> | undefined,
): ContactHit | null {
  let nearest = best;
  for (let index = 0; index < targets.length; index++) {
    const hit = targets[index]!;
    if (!hit.alive || !segmentWithinRadius(from, to, hit.pos, (hit.contactRadius ?? hit.radius) + SLACK)) continue;
    const contact = ignored?.has(hit) ? null : hit.segmentContact(from, to);
    if (contact && (!nearest || contact.fraction < nearest.fraction)) nearest = { ...contact, hit };
  }
  return nearest;
}
