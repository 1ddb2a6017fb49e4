import {
  BoxGeometry,
  type BufferGeometry,
  type Color,
  DynamicDrawUsage,
  Euler,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  type Object3D,
  Vector3,
} from 'three';
import type { Point3 } from '../../math/vectors';
import { placeInstance } from '../../models/kit/place-instance';
import type { GroundFrame } from '../contracts/ground-frame';

const MOST_CHIPS = 400;
const LIFE = 45; // s
const SHRINK_TIME = 2; // s
/** Stronger than the world's: small things that fall at their true pace seem to float. */
const GRAVITY = 19; // m/s²
/** A chip that lands more slowly than this stays, m/s. */
const BOUNCES = 4;
/** Steps between two looks at the ground under a lying chip: a crater may have taken it away. */
const GROUND_STRIDE = 20;

class Chip {
  readonly position = new Vector3();
  readonly velocity = new Vector3();
  /** m */
  size = 0.5;
  /** Seconds. */
  left = 0;
  tumble = 0.5;
  flying = false;
}

const matrix = new Matrix4();
const angles = new Euler();
const up = new Vector3();
const scale = new Vector3();

/** Clods and bits of masonry that fly, bounce and litter the ground. They touch nothing but the ground. */
export class Chips {
  readonly mesh = new InstancedMesh(chipGeometry(), new MeshLambertMaterial({ flatShading: true }), MOST_CHIPS);
  private readonly chips = Array.from({ length: MOST_CHIPS }, () => new Chip());
  private next = 0;
  private steps = 0;

  constructor(
    scene: Object3D,
    private readonly ground: GroundFrame,
  ) {
    const { mesh } = this;
    mesh.name = 'chips';
    mesh.instanceMatrix.setUsage(DynamicDrawUsage);
    // The colours must be there when the scene is compiled.
    mesh.setColorAt(0, mesh.material.color);
    mesh.count = 0;
    mesh.visible = mesh.frustumCulled = false;
    mesh.receiveShadow = true;
    scene.add(mesh);
  }

  /** With all in use, the oldest one is taken over. */
  add(position: Point3, velocity: Point3, size: number, colour: Color): void {
    const { mesh, next } = this;
    const chip = this.chips[next]!;
    chip.position.copy(position);
    chip.velocity.copy(velocity);
    chip.size = size;
    chip.left = LIFE;
    chip.tumble = next;
    chip.flying = true;
    mesh.setColorAt(next, colour);
    if (mesh.instanceColor) mesh.instanceColor.needsUpdate = true;
    mesh.count = Math.max(mesh.count, next + 1);
    this.pose(chip, next);
    this.next = (next + 1) % MOST_CHIPS;
  }

  update(dt: number): void {
    const { mesh } = this;
    const turn = this.steps++ % GROUND_STRIDE;
    let living = 0;
    for (let index = 0; index < mesh.count; index++) {
      const chip = this.chips[index]!;
      if (chip.left <= 0) continue;
      living++;
      chip.left -= dt;
      const moves = chip.flying || index % GROUND_STRIDE === turn;
      if (moves) this.fall(chip, dt);
      if (moves || chip.left < SHRINK_TIME) this.pose(chip, index);
    }
    mesh.visible = living > 0;
    if (living === 0) mesh.count = this.next = 0;
  }

  private fall(chip: Chip, dt: number): void {
    const { position, velocity } = chip;
    velocity.addScaledVector(this.ground.up(position, up), -GRAVITY * dt);
    position.addScaledVector(velocity, dt);
    const clearance = this.ground.altitude(position) - 0.2 * chip.size;
    const climb = velocity.dot(up);
    if (chip.flying) chip.tumble += 7 * dt;
    chip.flying = clearance > 0 || climb < -BOUNCES;
    if (clearance > 0) return;
    position.addScaledVector(up, -clearance);
    if (chip.flying) velocity.multiplyScalar(0.4).addScaledVector(up, -0.65 * climb);
    else velocity.set(0, 0, 0);
  }

  private pose({ position, size, left, tumble }: Chip, index: number): void {
    const shown = size * Math.max(0, Math.min(1, left / SHRINK_TIME));
    matrix.makeRotationFromEuler(angles.set(tumble, 1.7 * index, 0.6 * tumble));
    placeInstance(this.mesh, index, matrix.scale(scale.setScalar(shown)).setPosition(position));
  }
}

/** A brick with one end knocked off. */
function chipGeometry(): BufferGeometry {
  const geometry = new BoxGeometry(1, 0.5, 0.7);
  const corners = geometry.getAttribute('position');
  for (let corner = 0; corner < corners.count; corner++) {
    const [x, y, z] = [corners.getX(corner), corners.getY(corner), corners.getZ(corner)];
    if (x > 0) corners.setXYZ(corner, x - 0.5 * y + 0.4 * z, 0.7 * y, 0.55 * z);
  }
  return geometry;
}
