import type { Object3D } from 'three';
import type { Detach } from '../../engine/contracts/debris';
import { type ActorFractureOptions, DebrisPool, fractureActorMesh } from '../../engine/library';

const STILL = { x: 0, y: 0, z: 0 };
const TUMBLE = { x: 0.8, y: 1, z: 0.4 }; // rad/s

/** The debris of a world on a height field, with the two ways in which things get into it. */
export class Fragments extends DebrisPool {
  /** The mesh stays where it is in the world, and its scale counts as its size. */
  readonly detach: Detach = (mesh, velocity = STILL, _spin, chain) => {
    this.scene.attach(mesh);
    return this.add(mesh, mesh.scale, velocity, TUMBLE, chain);
  };

  /** Breaks a dead creature up; `ground` keeps its pieces from starting under the floor. */
  fractureActor(model: Object3D, options: Omit<ActorFractureOptions, 'scene' | 'add'>) {
    return fractureActorMesh(model, { ...options, scene: this.scene, add: (...piece) => this.add(...piece) });
  }
}
