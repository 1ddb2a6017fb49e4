/*
 * Copies a node's transform at construction and writes every later pose to the live node from that
 * copy, so calling one method twice replaces its first result.
 */
import type { Euler, Object3D, Vector3 } from 'three';

/** Where a part was built. Every pose starts from here, so none accumulates. */
export class RestPose<Node extends Object3D = Object3D> {
  readonly position: Readonly<Vector3>;
  readonly rotation: Readonly<Euler>;
  readonly scale: Readonly<Vector3>;

  constructor(readonly node: Node) {
    this.position = node.position.clone();
    this.rotation = node.rotation.clone();
    this.scale = node.scale.clone();
  }

  shift(x: number, y: number, z: number): this {
    this.node.position.set(this.position.x + x, this.position.y + y, this.position.z + z);
    return this;
  }

  /**
   * Adds radians to each Euler angle and leaves the node's rotation order as it is.
   */
  turn(x: number, y: number, z: number): this {
    this.node.rotation.set(this.rotation.x + x, this.rotation.y + y, this.rotation.z + z);
    return this;
  }

  swell(factor: number): this {
    this.node.scale.copy(this.scale).multiplyScalar(factor);
    return this;
  }
}
