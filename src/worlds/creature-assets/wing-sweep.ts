import { Bone, type Object3D, Quaternion, Vector3 } from 'three';

interface Overlay {
  readonly bone: Object3D;
  /** The rotation that the clip gave it. */
  readonly base: Quaternion;
}

/** The bones that turn, each with its share of the sweep: the elbow droops while the shoulder lifts. */
const JOINTS = ['L', 'R'].flatMap((side) => [
  { name: `root002_${side}003`, share: -1 },
  { name: `root002_${side}001`, share: 0.5 },
]);

const across = new Vector3();
const forward = new Vector3();
const outward = new Vector3();
const place = new Vector3();
const attitude = new Quaternion();
const turn = new Quaternion();

/** Beats the demon's wings on top of whatever clip plays. */
export class WingSweep {
  /** What the last sweep has replaced. */
  readonly overlays: Overlay[] = [];
  private readonly joints: (Overlay & { child: Object3D; share: number })[];

  constructor(private readonly group: Object3D) {
    this.joints = JOINTS.flatMap(({ name, share }) => {
      const bone = group.getObjectByName(name);
      const child = bone?.children.find((node) => node instanceof Bone);
      return bone && child ? [{ bone, child, share, base: new Quaternion() }] : [];
    });
  }

  /** Before the mixer runs: it writes only what has changed, and a sweep would add up. */
  undo(): void {
    for (const { bone, base } of this.overlays) bone.quaternion.copy(base);
    this.overlays.length = 0;
  }

  apply(angle: number): void {
    across.setFromMatrixColumn(this.group.matrixWorld, 0);
    forward.setFromMatrixColumn(this.group.matrixWorld, 2).normalize();
    for (const joint of this.joints) {
      const { bone, child, share, base } = joint;
      const side = Math.sign(child.getWorldPosition(outward).sub(bone.getWorldPosition(place)).dot(across)) || 1;
      base.copy(bone.quaternion);
      this.overlays.push(joint);
      bone.getWorldQuaternion(attitude).premultiply(turn.setFromAxisAngle(forward, side * share * angle));
      bone.quaternion.copy(bone.parent!.getWorldQuaternion(turn).invert().multiply(attitude));
    }
  }
}
