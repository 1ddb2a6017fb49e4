import { BufferGeometry, DoubleSide, Mesh, MeshStandardMaterial, type Vector3 } from 'three';
import { flatLength } from '../../../math/scalars';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import type { SupportAt } from '../rock/cave-expanse';
import { type GalleryZone, onZoneFloor } from './gallery-zones';

const RIM_POINTS = 20;
/** Above the floor, m. */
const LIFT = 0.035;
/** A floor that has moved by more has drained it, m. */
const DRAINING = 0.12;

/** Farther off it is thinner than a pixel, m. */
const RANGE = 120;

const WET_STONE = new MeshStandardMaterial({
  color: 0x24494c,
  roughness: 0.22,
  // Tints what it mirrors: the environment map is daylight, and would show as grey concrete.
  metalness: 0.75,
  side: DoubleSide,
  polygonOffset: true,
  polygonOffsetFactor: -1,
  polygonOffsetUnits: -2,
});

/** A patch of wet stone that lies on the floor until a crater moves that. */
export class Puddle {
  readonly mesh: Mesh;
  /** False for good once a crater has drained it. */
  isWet = true;
  private readonly floorSamples: Vector3[];

  constructor(
    zone: GalleryZone,
    spot: Vector3,
    private readonly support: SupportAt,
  ) {
    const centre = onZoneFloor(zone, spot, support);
    const rim = Array.from({ length: RIM_POINTS }, (_, corner) => {
      const angle = (2 * Math.PI * corner) / RIM_POINTS;
      const wobble = 1 + 0.13 * Math.sin(3.7 * corner);
      const point = centre.clone().addScaledVector(zone.side, 5.5 * wobble * Math.cos(angle));
      point.addScaledVector(zone.out, 3.2 * wobble * Math.sin(angle));
      return point.setY(support(point.x, point.z, centre.y + 4));
    });
    this.floorSamples = [centre, ...rim];
    for (const sample of this.floorSamples) sample.y += LIFT;

    const geometry = new BufferGeometry().setFromPoints(this.floorSamples);
    geometry.setIndex(rim.flatMap((_, corner) => [0, 1 + ((corner + 1) % RIM_POINTS), 1 + corner]));
    geometry.computeVertexNormals();
    this.mesh = new Mesh(geometry, WET_STONE);
    this.mesh.name = `${zone.id}-wet-stone`;
    this.mesh.userData.floorSamples = this.floorSamples;
    this.mesh.receiveShadow = true;
  }

  show(eye: Readonly<Point3>): void {
    this.mesh.visible = this.isWet && areCloserThan(this.floorSamples[0]!, eye, RANGE);
  }

  groundChanged(centre: Readonly<Point3>, radius: number): void {
    this.isWet &&= !this.floorSamples.some(
      ({ x, y, z }) =>
        flatLength(x - centre.x, z - centre.z) < radius + 1 &&
        Math.abs(this.support(x, z, y + 0.1) + LIFT - y) > DRAINING,
    );
  }
}
