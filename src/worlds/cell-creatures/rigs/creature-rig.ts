import { Group, InstancedMesh, Line, Mesh, Vector3 } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { toTriple } from '../../../math/vectors';
import type { SupportGap } from '../../../models/kit/mesh-vertices';
import { type AttackPose, type AttackWeights, attackTimeline } from './attack-pose';
import { freeUnlessShared } from './rig-meshes';
import { supportGap } from './support-gap';

export type CellCreatureKind = 'driller' | 'macrophage' | 'guard';

const REST: Readonly<AttackPose> = attackTimeline(0);

/**
 * A puppet: meshes and a pose made of four weights. Clock, phases, place and damage are its owner's. Every pose starts
 * from the rest values, so nothing accumulates.
 */
export abstract class CellCreatureRig {
  /** The owner places, turns and scales it; +z is the creature's front. */
  readonly root = new Group();
  readonly puppet = new Group();
  readonly forward: Readonly<Vector3> = new Vector3(0, 0, 1);
  /** Grows whenever the shape changes: what was measured at the same count still holds. */
  revision = 0;
  abstract readonly weakPoint: Mesh;
  /** The mouth; a driller has none. */
  abstract readonly nose: Mesh | undefined;
  /** What touches the ground. */
  abstract readonly supportMeshes: readonly Mesh[];
  private readonly last: AttackPose = { ...REST, prepare: Number.NaN };

  constructor(readonly kind: CellCreatureKind) {
    this.root.name = `cell-creature-${kind}`;
    this.root.add(this.puppet);
  }

  /** For reports; the direction is in the root's frame. */
  abstract metrics(): { grounded: boolean; attackDirection: number[] };

  /** The three weights come faded by `recover`; `raw` holds them as they were given. */
  protected abstract shape(prepare: number, attack: number, hit: number, raw: Readonly<AttackWeights>): void;

  pose(weights: Readonly<Partial<AttackPose>>): this {
    const { last } = this;
    const { prepare = 0, attack = 0, hit = 0, recover = 0 } = weights;
    last.time = weights.time ?? REST.time;
    last.phase = weights.phase ?? REST.phase;
    if (prepare !== last.prepare || attack !== last.attack || hit !== last.hit || recover !== last.recover) {
      last.prepare = prepare;
      last.attack = attack;
      last.hit = hit;
      last.recover = recover;
      const left = 1 - recover;
      this.shape(prepare * left, attack * left, hit * left, last);
      this.revision++;
    }
    this.refresh();
    return this;
  }

  animate(time: number): this {
    return this.pose(attackTimeline(time));
  }

  /** Brings all world matrices up to date; nothing else does where nothing is drawn. */
  refresh(): void {
    this.root.updateWorldMatrix(true, false);
    this.puppet.updateMatrixWorld(true);
  }

  sampleSupport(height: HeightAt): SupportGap {
    this.refresh();
    return supportGap(this.supportMeshes, height);
  }

  /** Lifts or lowers the root until its lowest support stands `clearance` m above the ground. Returns the gap before. */
  fitSurface(height: HeightAt, clearance = 0.025): SupportGap {
    const support = this.sampleSupport(height);
    if (Number.isFinite(support.minGap)) {
      this.root.position.y += clearance - support.minGap;
      this.refresh();
    }
    return support;
  }

  state() {
    this.refresh();
    return {
      kind: this.kind,
      phase: this.last.phase,
      time: this.last.time,
      position: toTriple(this.puppet.getWorldPosition(new Vector3())),
      forward: toTriple(this.root.getWorldDirection(new Vector3())),
      weakPoint: toTriple(this.weakPoint.getWorldPosition(new Vector3())),
      ...this.metrics(),
    };
  }

  dispose(): void {
    this.root.traverse((node) => {
      if (!(node instanceof Mesh || node instanceof Line)) return;
      freeUnlessShared(node.geometry);
      freeUnlessShared(node.material);
      if (node instanceof InstancedMesh) node.dispose();
    });
    this.root.removeFromParent();
  }
}
