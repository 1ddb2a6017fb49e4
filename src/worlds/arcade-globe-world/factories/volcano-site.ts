import { Quaternion, Vector3 } from 'three';
import type { WorldSite } from '../../../engine/contracts/flat-terrain';
import type { SphericalApocalypseContext, VolcanoSite } from '../../../engine/contracts/worlds/apocalypse';
import { siteContext } from '../../../engine/library';
import { attitudeOf } from '../../../math/attitude';
import { flatLength } from '../../../math/scalars';
import type { ContentContext } from '../content/content-context';
import type { GlobeSurface } from '../ground/globe-surface';
import { sourceAnchorFrame } from './anchor-frames';

/** Keeps a ray that runs nearly level with the summit from ending far out in space. */
const LEAST_COSINE = 0.25;

const ray = new Vector3();

/** Offsets are true metres along the ground from the site: the map's own chart would draw the volcano together. */
export function sourceSiteOnSphere(surface: GlobeSurface, site: Readonly<WorldSite>): VolcanoSite {
  const { up: normal, right, forward } = sourceAnchorFrame(surface, site);
  const direction = (x = 0, z = 0, out = new Vector3()): Vector3 => {
    const angle = flatLength(x, z) / surface.radius;
    const away = out.copy(right).multiplyScalar(x).addScaledVector(forward, z).setLength(Math.sin(angle));
    return away.addScaledVector(normal, Math.cos(angle));
  };
  const point = (x?: number, z?: number, lift = 0): Vector3 => surface.surfacePoint(direction(x, z), lift);
  return { ...site, sourceSiteId: site.id, normal, right, forward, direction, point };
}

/** The apocalypse works in the frame of the summit as it was before the volcano rose. */
export function volcanoSiteContext(ctx: ContentContext, site: VolcanoSite): SphericalApocalypseContext {
  const { surface } = ctx;
  const { radius, center } = surface;
  const { normal, right, forward } = site;
  const summit = site.point();
  const reach = summit.distanceTo(center);
  const frame = { position: summit, quaternion: attitudeOf(normal, forward, new Quaternion()) };
  const framed = siteContext({ ...ctx, poseForStructure: undefined }, frame);
  return {
    ...framed,
    site,
    // The lava asks for a thousand heights four times a second.
    height: (x, z) =>
      surface
        .surfacePoint(site.direction(x, z, ray), 0, ray)
        .sub(summit)
        .dot(normal),
    chartPoint(x, z, y = 0) {
      site.direction(x, z, ray);
      return framed.toLocal(ray.multiplyScalar((reach + y) / Math.max(LEAST_COSINE, ray.dot(normal))).add(center));
    },
    chartCoordinates(point) {
      const up = surface.upAt(point);
      const angle = up.angleTo(normal);
      const metres = angle > 1e-8 ? (angle * radius) / Math.sin(angle) : radius;
      const height = new Vector3().subVectors(point, summit).dot(normal);
      return new Vector3(up.dot(right) * metres, height, up.dot(forward) * metres);
    },
    sculptVolcano: (plan) => surface.sculptVolcano(plan, site),
  };
}
