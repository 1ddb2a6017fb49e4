import { InstancedMesh, Matrix4, type Object3D, SphereGeometry, Vector3 } from 'three';
import { caveMaterial } from '../view/cave-material';

const ball = new SphereGeometry(1, 6, 4);
const glow = caveMaterial(0xff752b, true).clone();
// Tone mapping would make so bright an orange pink, and the searchlight on top of it yellow.
glow.setValues({ toneMapped: false, color: 0x000000 });

const placed = new Matrix4();
const unused = new Vector3();

/** Six glowing dots in two rows. */
export class SpiderEyes extends InstancedMesh {
  constructor(radius: number) {
    super(ball, glow, 6);
    for (let eye = 0; eye < this.count; eye++) {
      placed.makeScale(radius, radius, radius).setPosition(0.25 * ((eye % 3) - 1), 0.22 * Math.floor(eye / 3), 0.62);
      this.setMatrixAt(eye, placed);
    }
  }

  /** They turn with the head, or they would leave the face when the spider rears; but they do not take its scale. */
  follow(head: Object3D, group: Object3D): void {
    placed
      .copy(group.matrixWorld)
      .invert()
      .multiply(head.matrixWorld)
      .decompose(this.position, this.quaternion, unused);
  }
}
