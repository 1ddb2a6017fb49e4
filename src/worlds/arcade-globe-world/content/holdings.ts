import type { Body, Constraint } from 'cannon-es';
import { InstancedMesh, type Object3D } from 'three';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { ArcadeGlobePhysics } from '../physics/arcade-globe-physics';

/** Tells by comparison what builders have put into scene and physics, so that exactly that can be taken out again. */
export class Holdings {
  private readonly bodies = new Set<Body>();
  private readonly roots = new Set<Object3D>();
  private readonly constraints = new Set<Constraint>();
  private foreign = new Set<object>();

  constructor(
    private readonly scene: Object3D,
    private readonly physics: ArcadeGlobePhysics,
  ) {
    this.ignorePresent();
  }

  /** What is there now and has not been claimed is somebody else's. */
  ignorePresent(): void {
    this.foreign = new Set([...this.allBodies(), ...this.scene.children, ...this.physics.world.constraints]);
  }

  claimNew(): void {
    const { foreign, physics, scene } = this;
    for (const body of this.allBodies()) if (!foreign.has(body) && !physics.isTerrainBody(body)) this.bodies.add(body);
    for (const root of scene.children) if (!foreign.has(root)) this.roots.add(root);
    for (const constraint of physics.world.constraints) if (!foreign.has(constraint)) this.constraints.add(constraint);
    foreign.clear();
  }

  release(): void {
    for (const constraint of this.constraints) this.physics.world.removeConstraint(constraint);
    for (const body of this.bodies) this.physics.remove(body);
    for (const root of this.roots) detach(root);
    for (const held of [this.constraints, this.bodies, this.roots]) held.clear();
  }

  /** An entity may have come later, or have changed its body. */
  drop(entity: GameEntity): void {
    entity.alive = false;
    this.physics.remove(entity.body);
    const root = entity.g ?? entity.m;
    if (root) detach(root);
  }

  /** Those that are streamed out too. */
  private allBodies(): Body[] {
    return [...this.physics.world.bodies, ...this.physics.regions.registry.keys()];
  }
}

/** Geometries and materials are shared with the flat map: only the instances' own buffers go. */
function detach(root: Object3D): void {
  root.removeFromParent();
  root.traverse((node) => void (node instanceof InstancedMesh && node.dispose()));
}
