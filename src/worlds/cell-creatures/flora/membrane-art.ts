/*
 * Plants instanced growths on a surface, from ready frames or from sampled ones. The constructor
 * groups the frames by variant, fills an instanced mesh for each batch of a variant in use, and
 * notes in each entry which instances draw it. Hiding a growth later follows those notes from its
 * id and shrinks the instances to nothing. `update` passes on the time and catches ids that joined
 * the kept set since the last call.
 */
import {
  type BufferGeometry,
  Group,
  InstancedMesh,
  type Material,
  Matrix4,
  type Object3D,
  Quaternion,
  Vector3,
} from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { UP } from '../../../math/axes';
import { createMotes } from './motes';
import { type ArtSampling, type MembraneArtFrame, membraneArtId, sampleMembraneArtFrames } from './placement';
import { type FloraPrototype, floraPrototypes } from './prototypes';

/** Which instance of which mesh draws one batch of a growth. */
interface MembraneArtBinding {
  readonly mesh: InstancedMesh;
  readonly index: number;
  readonly geometry: BufferGeometry;
  readonly coarse: BufferGeometry;
  readonly material: Material;
  /**
   * As planted. The bindings of one frame share this object, so clone it before changing it.
   */
  readonly matrix: Matrix4;
}

export interface MembraneArtEntry extends MembraneArtFrame {
  readonly id: string;
  readonly kind: string;
  /** m */
  readonly height: number;
  readonly radius: number;
  readonly bindings: MembraneArtBinding[];
}

/** An entry of a flora mesh's `cellBioBindings`. */
interface CellBioBinding {
  readonly id: string;
  readonly index: number;
}

interface MembraneArtOptions extends Partial<ArtSampling> {
  scene: Object3D;
  quality?: QualityLevel;
  /** Ready frames, in place of sampling. */
  entries?: readonly MembraneArtFrame[];
  particles?: boolean;
  destroyedIds?: ReadonlySet<string>;
}

/** By quality level. */
const CANDIDATES = [420, 760, 1050] as const;
const MOST_MOTES = [90, 210, 210] as const;
const NOTHING: Readonly<Vector3> = new Vector3();

/**
 * The yaw is applied first, about the growth's own stem, and then the stem is tilted onto the
 * normal. In the other order the yaw would swing the tilted stem away from the normal.
 */
function matrixOf({ position, normal, yaw, scale }: MembraneArtFrame): Matrix4 {
  const turn = new Quaternion().setFromUnitVectors(UP, normal).multiply(new Quaternion().setFromAxisAngle(UP, yaw));
  return new Matrix4().compose(position, turn, new Vector3().setScalar(scale));
}

/** The growths on a membrane: one draw call for each variant and material, however many there are. */
export class MembraneArt {
  readonly root = new Group();
  private readonly entries = new Map<string, MembraneArtEntry>();
  private readonly meshes: InstancedMesh[] = [];
  private readonly types: { name: string; count: number }[];
  private readonly motes?: ReturnType<typeof createMotes>;
  /**
   * One object for good: `createMotes` receives it, so `update` writes its `value` and must not
   * replace it.
   */
  private readonly time = { value: 0 };
  private readonly counts: { placements: number; candidates: number; excluded: number; particles: number };
  private minNormalAlignment = 1;
  private destroyedIds?: ReadonlySet<string>;
  /** Size of that set when it was last applied. */
  private appliedSize = 0;

  constructor(options: MembraneArtOptions) {
    const { scene, sample, bounds, isDriveway, entries, seed = 21973, quality = 1, particles = true } = options;
    if (!scene) throw new Error('Membrane art needs a scene/group');
    const count = options.count ?? CANDIDATES[quality];
    // Ready frames win over sampling. With neither frames nor both `sample` and `bounds`, the
    // membrane stays bare.
    const { frames, excluded } =
      !entries && sample && bounds
        ? sampleMembraneArtFrames({ sample, bounds, count, seed, isDriveway })
        : { frames: entries ?? [], excluded: 0 };

    this.root.name = 'membrane-glycocalyx';
    scene.add(this.root);
    // A frame's `variant` is an index into the prototypes. An unused variant gets no mesh but is
    // still listed, with count 0.
    this.types = floraPrototypes().map((prototype, variant) => {
      const own = frames.filter((frame) => frame.variant === variant);
      if (own.length > 0) this.plant(prototype, own);
      return { name: prototype.name, count: own.length };
    });
    // Only after planting, since it goes through the meshes made there.
    this.setQuality(quality);
    // No more motes than growths: at level 2, 40 frames give 40 motes and 300 give 210.
    const moteCount = particles ? Math.min(MOST_MOTES[quality], frames.length) : 0;
    if (moteCount > 0) {
      this.motes = createMotes(frames, moteCount, this.time);
      this.root.add(this.motes);
    }
    this.counts = { placements: frames.length, candidates: count, excluded, particles: moteCount };
    if (options.destroyedIds) this.setDestroyedIds(options.destroyedIds);
  }

  /** Variant by variant, each in the order of its frames. */
  getEntries(): MembraneArtEntry[] {
    return [...this.entries.values()];
  }

  /** The set is kept: what is added to it later vanishes at the next `update`. Nothing comes back. */
  setDestroyedIds(ids: ReadonlySet<string>): void {
    // Another set may happen to have the same size, so the remembered size can't stand for it.
    if (ids !== this.destroyedIds) this.appliedSize = 0;
    this.destroyedIds = ids;
    this.hideDestroyed();
  }

  /** The growths stay where they are; on the lowest level they cast no shadows. */
  setQuality(quality: QualityLevel): void {
    // `receiveShadow` holds whether the batch is opaque, so clear batches cast no shadow at any
    // level.
    for (const mesh of this.meshes) mesh.castShadow = mesh.receiveShadow && quality > 0;
  }

  update(time: number): void {
    this.time.value = time;
    this.hideDestroyed();
  }

  /**
   * Counts date from the planting. Destroyed growths remain in them, because hiding removes no
   * instance and no draw call.
   */
  state() {
    return {
      ...this.counts,
      types: this.types.map((type) => ({ ...type })),
      drawCalls: this.meshes.length + (this.motes ? 1 : 0),
      physicsBodies: 0,
      forbiddenPlacements: 0,
      minNormalAlignment: this.minNormalAlignment,
    };
  }

  /** The variants' geometries and materials are shared, and stay. */
  dispose(): void {
    this.root.removeFromParent();
    for (const mesh of this.meshes) mesh.dispose();
    this.motes?.geometry.dispose();
    this.motes?.material.dispose();
  }

  private plant(prototype: FloraPrototype, frames: readonly MembraneArtFrame[]): void {
    const kind = `membrane-${prototype.name}`;
    const planted = frames.map((frame) => {
      const id = membraneArtId(frame);
      const size = { height: prototype.height * frame.scale, radius: prototype.footprint * frame.scale };
      // Frames with the same id share the first one's entry, which then gathers the bindings of
      // them all, so they vanish together.
      const entry = this.entries.get(id) ?? { ...frame, ...size, id, kind, bindings: [] };
      this.entries.set(id, entry);
      const matrix = matrixOf(frame);
      // Cosine of the angle between the planted stem and the normal, 1 when they agree. The
      // direction is normalized, so scale doesn't matter.
      const alignment = UP.clone().transformDirection(matrix).dot(frame.normal);
      this.minNormalAlignment = Math.min(this.minNormalAlignment, alignment);
      return { entry, matrix };
    });
    for (const { geometry, coarse, material, opaque } of prototype.batches) {
      const mesh = new InstancedMesh(geometry, material, frames.length);
      mesh.name = kind;
      mesh.receiveShadow = opaque;
      // Position in this list equals the instance index, which leads from an instance back to its
      // growth's id.
      mesh.userData.cellBioBindings = planted.map(({ entry, matrix }, index): CellBioBinding => {
        mesh.setMatrixAt(index, matrix);
        entry.bindings.push({ mesh, index, geometry, coarse, material, matrix });
        return { id: entry.id, index };
      });
      this.meshes.push(mesh);
      this.root.add(mesh);
    }
  }

  private hideDestroyed(): void {
    const ids = this.destroyedIds;
    // Size is the only sign of change, so ids may be added but not swapped. Growth from 3 to 4
    // goes through all 4 again, which does the first 3 no harm.
    if (!ids || ids.size === this.appliedSize) return;
    this.appliedSize = ids.size;
    for (const id of ids) {
      // Ids that belong to no growth here are passed over.
      for (const { mesh, index, matrix } of this.entries.get(id)?.bindings ?? []) {
        mesh.setMatrixAt(index, matrix.clone().scale(NOTHING));
        mesh.instanceMatrix.needsUpdate = true;
      }
    }
  }
}

export function createMembraneArt(options: MembraneArtOptions): MembraneArt {
  return new MembraneArt(options);
}
