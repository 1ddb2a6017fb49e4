/*
 * Builds the scene objects of one creature and animates them from a pose and a time step. The
 * constructor has the body for that kind fill the group and poses it once at ease before it notes
 * where the inner parts rest. From then on pose() hands the pose to the body and lets the inner
 * parts wander about those places.
 */
import { Group, InstancedMesh, Mesh, Vector3 } from 'three';
import type { RandomStream } from '../../../../math/random-streams';
import { eased } from '../../../../math/scalars';
import { transformSnapshot } from '../../../cell-creatures';
import type { StandingRig } from '../../surface/encounters/ground-fit';
import { FAUNA_BODIES, type FaunaBody, type FaunaShapes } from './fauna-bodies';
import type { FaunaKind, FaunaPose } from './fauna-kinds';

/** How far an inner part strays along each axis, m, and how fast it follows, 1/s. */
const DRIFT = { x: 0.25, y: 0.2, z: 0.24, ease: 1.35 };

/** The model of one creature. */
export class FaunaRig implements StandingRig {
  readonly root = new Group();
  readonly body: FaunaBody;
  /**
   * Grows by one for each pose that the body reports as a change.
   */
  revision = 0;
  private readonly drifting: { mesh: Mesh; rest: Vector3; target: Vector3 }[];
  /**
   * Starting at 0 makes the first pose() pick targets, so no part is drawn towards the initial (0,
   * 0, 0).
   */
  private internalTimer = 0;

  constructor(kind: FaunaKind, shapes: FaunaShapes) {
    const { root } = this;
    root.name = `fauna-${kind}`;
    root.userData = { softBiology: true, collidable: false };
    this.body = FAUNA_BODIES[kind](root, shapes);
    this.body.pose({ moving: false, stride: 0, feedPulse: 0, open: 1 });
    this.drifting = this.body.internal.map((mesh) => ({ mesh, rest: mesh.position.clone(), target: new Vector3() }));
    for (const mesh of root.children) {
      if (!(mesh instanceof Mesh)) continue;
      mesh.userData = { softBiology: true, projectilePassThrough: true };
      mesh.receiveShadow = true;
      mesh.castShadow = !shapes.isPlain && !mesh.material.transparent;
    }
  }

  get supportMeshes(): readonly Mesh[] {
    return this.body.supportMeshes;
  }

  pose(pose: FaunaPose, dt: number, random: RandomStream): void {
    if (this.body.pose(pose)) this.revision++;
    this.internalTimer -= dt;
    if (this.internalTimer <= 0) {
      this.internalTimer = 1.1 + 1.8 * random();
      for (const { rest, target } of this.drifting) {
        // With random() from 0 to 1, x strays at most 0.125 m to either side of rest; adding to
        // `rest`, not to the current position, keeps the drift from building up.
        target.set((random() - 0.5) * DRIFT.x, (random() - 0.5) * DRIFT.y, (random() - 0.5) * DRIFT.z).add(rest);
      }
    }
    // Only in an envelope is there room to drift.
    if (!this.body.envelope) return;
    for (const { mesh, rest, target } of this.drifting) {
      // lerp() returns the position it has just changed, so the tilt follows the new place: 0.1 m
      // off in x gives 0.04 rad about z.
      const { x, y } = mesh.position.lerp(target, eased(DRIFT.ease, dt));
      mesh.rotation.set(0.5 * (y - rest.y), 0, 0.4 * (x - rest.x));
    }
  }

  refresh(): void {
    this.root.updateWorldMatrix(true, true);
  }

  state() {
    const { envelope, internal } = this.body;
    return { shell: envelope ? transformSnapshot(envelope) : null, internals: internal.map(transformSnapshot) };
  }

  dispose(): void {
    for (const mesh of this.root.removeFromParent().children) {
      if (mesh instanceof Mesh) mesh.material.dispose();
      if (mesh instanceof InstancedMesh) mesh.dispose();
    }
  }
}
