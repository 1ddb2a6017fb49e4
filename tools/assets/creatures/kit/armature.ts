import { Bone, Euler, Matrix4, Quaternion, Vector3 } from 'three';
import type { Triple } from '../../../../src/math/vectors.ts';

/** Name, parent and place in the model's frame. No bone is turned at rest, so every bone has the model's axes. */
export type BoneRow = readonly [name: string, parent: string | null, place: Triple];

/** +1 on the creature's left (+x), −1 on its right. */
export type Side = 1 | -1;
export const SIDES: readonly Side[] = [1, -1];

export const vector = (place: readonly number[]): Vector3 => new Vector3().fromArray(place);

/** A skeleton, and the ways to pose it. */
export class Armature {
  readonly bones: Bone[] = [];
  private readonly rows = new Map<string, { index: number; place: Triple; offset: Vector3 }>();

  constructor(table: readonly BoneRow[]) {
    for (const [name, parent, place] of table) {
      const bone = new Bone();
      bone.name = name;
      bone.position.fromArray(place);
      if (parent) this.bone(parent).add(bone);
      if (parent) bone.position.sub(this.place(parent));
      this.rows.set(name, { index: this.bones.length, place, offset: bone.position.clone() });
      this.bones.push(bone);
    }
  }

  indexOf(name: string): number {
    return this.row(name).index;
  }

  bone(name: string): Bone {
    return this.bones[this.indexOf(name)]!;
  }

  /** At rest. */
  place(name: string): Vector3 {
    return vector(this.row(name).place);
  }

  rest(): void {
    for (const bone of this.bones) {
      bone.quaternion.identity();
      bone.position.copy(this.row(bone.name).offset);
    }
  }

  move(name: string, x: number, y: number, z: number): void {
    this.bone(name).position.add(new Vector3(x, y, z));
  }

  /** Against its parent, rad. Pitch lowers the front; yaw and roll are given for the left side and mirrored. */
  turn(name: string, pitch: number, yaw = 0, roll = 0, side: Side = 1): void {
    this.bone(name).quaternion.setFromEuler(new Euler(pitch, side * yaw, side * roll, 'YZX'));
  }

  /** Like `turn`, but against the model, whatever the parents do. */
  hold(name: string, pitch: number, yaw = 0, roll = 0, side: Side = 1): void {
    this.orient(name, new Quaternion().setFromEuler(new Euler(pitch, side * yaw, side * roll, 'YZX')));
  }

  /** Where the pose has taken a point that rests at `place` and goes with the bone. */
  carried(name: string, place: Vector3): Vector3 {
    return this.bone(name).localToWorld(place.clone().sub(this.place(name)));
  }

  /** Turns the bone the shortest way so that its point `tip` looks at the target. */
  aim(name: string, tip: Vector3, target: Vector3): void {
    const bone = this.bone(name);
    const wanted = bone.parent!.worldToLocal(target.clone()).sub(bone.position).normalize();
    bone.quaternion.setFromUnitVectors(tip.clone().sub(this.place(name)).normalize(), wanted);
  }

  /** Two-bone inverse kinematics. The middle joint stays a hinge, and sticks out towards `pole`: as at rest, without one. */
  reach([upper, lower, end]: readonly [string, string, string], target: Vector3, pole?: Vector3): void {
    const restUpper = this.place(lower).sub(this.place(upper));
    const restLower = this.place(end).sub(this.place(lower));
    const restHinge = new Vector3().crossVectors(restUpper, restLower);
    const [a, b] = [restUpper.length(), restLower.length()];
    const root = this.bone(upper).getWorldPosition(new Vector3());
    const line = target.clone().sub(root);
    const span = Math.min(line.length(), 0.995 * (a + b));
    line.normalize();
    const restLine = restUpper.clone().add(restLower).normalize();
    const outward = (pole?.clone() ?? restUpper.clone().projectOnPlane(restLine)).projectOnPlane(line).normalize();
    const along = (span * span + a * a - b * b) / (2 * span);
    const toJoint = outward.multiplyScalar(Math.sqrt(Math.max(0, a * a - along * along))).addScaledVector(line, along);
    const toEnd = line.multiplyScalar(span).sub(toJoint);
    const hinge = new Vector3().crossVectors(toJoint, toEnd);
    this.orient(upper, frameOf(toJoint, hinge).multiply(frameOf(restUpper, restHinge).invert()));
    this.orient(lower, frameOf(toEnd, hinge).multiply(frameOf(restLower, restHinge).invert()));
  }

  private orient(name: string, attitude: Quaternion): void {
    const bone = this.bone(name);
    bone.parent!.getWorldQuaternion(bone.quaternion).invert().multiply(attitude);
  }

  private row(name: string) {
    const row = this.rows.get(name);
    if (!row) throw new Error(`Armature: no bone is called ${name}`);
    return row;
  }
}

function frameOf(along: Vector3, hinge: Vector3): Quaternion {
  const x = along.clone().normalize();
  const y = hinge.clone().normalize();
  return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(x, y, x.clone().cross(y)));
}
