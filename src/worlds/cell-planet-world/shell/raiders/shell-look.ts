/*
 * Draws a flying shell as a glowing capsule with a trail. Each call of follow moves the mesh,
 * turns it along the velocity and hands the latest position to the line, until dispose takes both
 * out of the scene.
 */
import { CapsuleGeometry, Mesh, MeshStandardMaterial, type Object3D, Vector3 } from 'three';
import { FORWARD } from '../../../../math/axes';
import { pushBounded } from '../../../../math/lists';
import { type Triple, toTriple } from '../../../../math/vectors';
import { createPathLine, setPathLine } from '../../../planet-trajectory';

const TRAIL_POINTS = 36;
/**
 * three.js builds a capsule along y; the quarter turn lays it along z. The mesh of each shell uses
 * this one geometry and material.
 */
const GEOMETRY = new CapsuleGeometry(0.17, 0.8, 3, 7).rotateX(Math.PI / 2);
const MATERIAL = new MeshStandardMaterial({
  color: 0xe9b37a,
  emissive: 0xb84924,
  emissiveIntensity: 1.3,
  roughness: 0.35,
});

const heading = new Vector3();

export function createShellMesh(): Mesh {
  return Object.assign(new Mesh(GEOMETRY, MATERIAL), { castShadow: true });
}

/** A raider's shell and its trail. */
export class ShellLook {
  readonly mesh = createShellMesh();
  readonly trail = createPathLine(0xf2c18c, TRAIL_POINTS, { opacity: 0.75 });
  private readonly points: Triple[] = [];

  constructor(scene: Object3D) {
    scene.add(this.mesh, this.trail);
  }

  follow(position: Vector3, velocity: Vector3): void {
    this.mesh.position.copy(position);
    this.mesh.quaternion.setFromUnitVectors(FORWARD, heading.copy(velocity).normalize());
    pushBounded(this.points, toTriple(position), TRAIL_POINTS);
    setPathLine(this.trail, this.points);
  }

  dispose(): void {
    // The capsule's geometry and material still serve other shells, so only those of the trail are
    // freed.
    this.mesh.removeFromParent();
    this.trail.removeFromParent();
    this.trail.geometry.dispose();
    this.trail.material.dispose();
  }
}
