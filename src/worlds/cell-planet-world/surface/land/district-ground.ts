import { BufferGeometry, type Color, Float32BufferAttribute, Group, type Object3D, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { lerp } from '../../../../math/scalars';
import type { PlanetLocation, PlanetLocations, PlanetTerrain } from '../../../planet-trajectory';

/** Lengths in m; `share` runs from 0 at the inner edge to 1 at the outer one. */
interface PatchOptions {
  inner?(angle: number): number;
  outer(angle: number): number;
  /** Over the ground. */
  readonly offset: number;
  /** Over the base sphere, in place of the offset: standing water does not follow its bed. */
  readonly level?: number;
  readonly rings?: number;
  readonly compactSpokes?: number;
  color(share: number): Color;
  alpha?(share: number): number;
}

/** Lays things on the ground of the districts, by each district's own coordinates. */
export class DistrictGround {
  constructor(
    readonly layout: PlanetLocations,
    private readonly terrain: Pick<PlanetTerrain, 'normalAt'> | undefined,
    readonly quality: number,
  ) {}

  normalAt(point: Vector3): Vector3 {
    return this.terrain?.normalAt(point) ?? point.clone().normalize();
  }

  /** A new group that stands upright on the slope. */
  localFrame(parent: Object3D, location: PlanetLocation, u: number, v: number, offset = 0): Group {
    const frame = new Group();
    frame.position.copy(this.layout.point(location, u, v, offset));
    frame.quaternion.setFromUnitVectors(UP, this.normalAt(frame.position));
    parent.add(frame);
    return frame;
  }

  /** Rings and spokes round the district's middle. Its uv are the district's coordinates, m. */
  polarPatch(location: PlanetLocation, options: PatchOptions): BufferGeometry {
    const { layout } = this;
    const { inner, outer, offset, level, color, alpha, rings = layout.compact ? 12 : 44 } = options;
    const spokes = layout.compact ? (options.compactSpokes ?? 40) : this.quality === 0 ? 112 : 176;
    const positions: number[] = [];
    const normals: number[] = [];
    const colours: number[] = [];
    const uvs: number[] = [];
    const corners: number[] = [];
    for (let ring = 0; ring <= rings; ring++) {
      const share = ring / rings;
      const colour = [...color(share), ...(alpha ? [alpha(share)] : [])];
      for (let spoke = 0; spoke <= spokes; spoke++) {
        const angle = (2 * Math.PI * spoke) / spokes;
        const reach = lerp(inner?.(angle) ?? 0, outer(angle), share);
        const [u, v] = [reach * Math.cos(angle), reach * Math.sin(angle)];
        const point = layout.point(location, u, v, offset);
        if (level !== undefined) point.setLength(layout.radius + level);
        positions.push(...point);
        // Level water that took its bed's normals would be lit as a bowl.
        normals.push(...(level === undefined ? this.normalAt(point) : new Vector3().copy(point).normalize()));
        colours.push(...colour);
        uvs.push(u, v);
        const here = ring * (spokes + 1) + spoke;
        const outside = here + spokes + 1;
        if (ring < rings && spoke < spokes) corners.push(here, here + 1, outside, here + 1, outside + 1, outside);
      }
    }
    const geometry = new BufferGeometry()
      .setAttribute('position', new Float32BufferAttribute(positions, 3))
      .setAttribute('normal', new Float32BufferAttribute(normals, 3))
      .setAttribute('color', new Float32BufferAttribute(colours, alpha ? 4 : 3))
      .setAttribute('uv', new Float32BufferAttribute(uvs, 2))
      .setIndex(corners);
    geometry.computeBoundingSphere();
    return geometry;
  }
}
