import { type Body, Vec3, type World } from 'cannon-es';
import type { BodyHinges, HingeLink } from '../../../engine/contracts/physics-host';
import type { SphericalSurface } from '../../../engine/contracts/spherical-surface';
import { MarkedBody } from '../../../engine/library';
import { copyPoint, type Point3 } from '../../../math/vectors';

/** A hinge lets go when the ground under it has moved by so much, m. */
const UNDERMINED = 0.35;

/** Hangs bodies on a ground that is no one body: each hinge gets an anchor of its own, for as long as it holds. */
export class GroundHinges {
  readonly anchors = new Set<Body>();

  constructor(
    private readonly world: World,
    private readonly links: BodyHinges,
    private readonly surface: Pick<SphericalSurface, 'signedDistance'>,
  ) {}

  /** The axis runs through the first two points. */
  hinge(body: Body, [a, b]: readonly Point3[]): HingeLink | undefined {
    if (!a || !b) return undefined;
    const { surface } = this;
    const middle = new Vec3((a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2);
    const anchor = new MarkedBody({ mass: 0, position: middle, collisionFilterGroup: 0, collisionFilterMask: 0 });
    anchor.name = 'arcade-terrain-anchor';
    this.world.addBody(anchor);
    this.anchors.add(anchor);
    const height = surface.signedDistance(middle);
    const holds = (): boolean => Math.abs(surface.signedDistance(middle) - height) < UNDERMINED;
    const local = (point: Point3): Vec3 => copyPoint(point, new Vec3()).vsub(middle);
    const link = this.links.hinge(body, anchor, local(a), local(b), holds);
    this.clean();
    return link;
  }

  /** Removes the anchors that no hinge uses. */
  clean(): void {
    if (this.anchors.size === 0) return;
    for (const anchor of this.anchors) {
      if (this.links.links.some((link) => link.anchor === anchor)) continue;
      this.world.removeBody(anchor);
      this.anchors.delete(anchor);
    }
  }
}
