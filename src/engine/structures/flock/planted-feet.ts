import { type BufferGeometry, type Quaternion, Vector3 } from 'three';
import { attitudeOf, turned } from '../../../math/attitude';
import { UP } from '../../../math/axes';
import type { GroundFrame } from '../../contracts/ground-frame';
import type { PhysicsHost } from '../../contracts/physics-host';
import type { Pose } from '../../contracts/structure-context';
import type { Chicken } from './chicken';
import { CHICKEN_LEG_PARTS } from './chicken-models';

/** The top of the coop's floor over its origin, and how high a foot is lifted in a stride, m. */
const FLOOR = 0.14;
const LIFT = 0.12;
const LEG_CORNERS = uniqueVertices(CHICKEN_LEG_PARTS);

const corner = new Vector3();
const lowest = new Vector3();

/** Stands birds along the slope of a planet, with each foot on what is under it. */
export class PlantedFeet {
  private readonly floor: { point: Vector3; normal: Vector3 };
  /** Of the bird that was stood last. */
  private readonly normal = new Vector3();

  constructor(
    private readonly ground: GroundFrame,
    private readonly physics: Pick<PhysicsHost, 'isTerrainBody'>,
    { position, quaternion }: Pose,
  ) {
    const normal = turned(UP, quaternion, new Vector3());
    this.floor = { point: position.clone().addScaledVector(normal, FLOOR), normal };
  }

  /** Writes the bird's `drawQuaternion`. */
  stand(bird: Chicken, isLoose: boolean): void {
    const { normal } = this;
    if (!isLoose) normal.copy(this.floor.normal);
    else if (bird.swimming) normal.copy(bird.up);
    else if (bird.support) normal.copy(bird.support.normal);
    else this.ground.normal(bird.pos, normal);
    attitudeOf(normal, bird.forward, bird.drawQuaternion);
  }

  /** Moves a leg's place until its lowest corner has the height of its stride, which runs from −1 to 1. */
  plant(
    bird: Chicken,
    isLoose: boolean,
    leg: number,
    stride: number,
    place: Vector3,
    turn: Quaternion,
    scale: number,
  ): void {
    const { normal } = this;
    const foot = bird.feet[leg]!;
    foot.swing = LIFT * Math.max(0, stride);
    foot.correction = 0;
    foot.grounded = bird.grounded;
    if (!bird.grounded || bird.swimming) return;
    // Under one foot the ground is as good as a plane: it is asked for one corner only.
    let least = Number.POSITIVE_INFINITY;
    for (const vertex of LEG_CORNERS) {
      const height = corner.copy(vertex).multiplyScalar(scale).applyQuaternion(turn).dot(normal);
      if (height >= least) continue;
      least = height;
      lowest.addVectors(corner, place);
    }
    const { support } = bird;
    const plane = !isLoose ? this.floor : support && !this.physics.isTerrainBody?.(support.body) ? support : undefined;
    foot.correction = plane
      ? foot.swing - lowest.sub(plane.point).dot(plane.normal)
      : (foot.swing - this.ground.altitude(lowest)) * normal.dot(bird.up);
    place.addScaledVector(normal, foot.correction);
  }
}

function uniqueVertices(geometry: BufferGeometry): Vector3[] {
  const places = geometry.getAttribute('position');
  const vertices: Vector3[] = [];
  for (let index = 0; index < places.count; index++) {
    const vertex = new Vector3().fromBufferAttribute(places, index);
    if (!vertices.some((known) => known.equals(vertex))) vertices.push(vertex);
  }
  return vertices;
}
