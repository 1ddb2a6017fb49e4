import type { Vector3 } from 'three';
import type { GlobeSurface } from '../ground/globe-surface';
import type { SurfaceSite } from '../ground/surface-site';

/** Where the sites lie on the ground. They are measured again only when it has changed. */
export class SitePoints {
  private points: Vector3[] = [];
  private revision = -1;

  constructor(private readonly surface: Pick<GlobeSurface, 'sites' | 'revision'>) {}

  all(): readonly Vector3[] {
    const { sites, revision } = this.surface;
    if (this.revision !== revision || this.points.length !== sites.length) {
      this.points = sites.map((site) => site.point());
      this.revision = revision;
    }
    return this.points;
  }

  /** Of sites equally near, the first. */
  nearest(place: Vector3): SurfaceSite {
    const points = this.all();
    let nearest = 0;
    for (let index = 1; index < points.length; index++) {
      if (points[index]!.distanceToSquared(place) < points[nearest]!.distanceToSquared(place)) nearest = index;
    }
    return this.surface.sites[nearest]!;
  }
}
