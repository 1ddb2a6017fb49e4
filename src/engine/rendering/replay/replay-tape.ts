import { type BufferGeometry, type Material, type Matrix4, type Mesh, Quaternion, Vector3 } from 'three';
import { bakeDetails } from '../../../models/details/detail-boxes';

/** Numbers of one mesh in one frame: position, quaternion, scale, and 1 when it was there. */
export const VALUES = 11;
export const VISIBLE = 10;

/** What a replay needs to show a recorded mesh again; geometry and material stay the live mesh's own. */
export interface ReplayActor {
  /** Its slot in every frame. */
  id: number;
  meshId: number;
  geometry: BufferGeometry;
  material: Material | Material[];
  role?: string;
  /** The small boxes on the mesh, baked into one. */
  details?: { geometry: BufferGeometry; material: Material | Material[] };
  /** Recorder time. */
  lastSeen: number;
}

export interface ReplayFrame {
  /** Recorder time, s. */
  time: number;
  /** Slot after slot. */
  data: Float32Array;
}

const position = new Vector3();
const rotation = new Quaternion();
const scale = new Vector3();

/** The last frames of a bounded number of meshes, in one block of memory that is written round and round. */
export class ReplayTape {
  /** By the id of the mesh that holds the slot. */
  readonly actors = new Map<number, ReplayActor>();
  /** Frames held now. */
  count = 0;
  private readonly stride: number;
  private readonly data: Float32Array;
  private readonly times: Float64Array;
  /** Place of the next frame in the block. */
  private next = 0;

  constructor(
    readonly capacity: number,
    readonly limit: number,
  ) {
    this.stride = capacity * VALUES;
    this.data = new Float32Array(limit * this.stride);
    this.times = new Float64Array(limit);
  }

  /** Writes one frame; meshes beyond the capacity are left out. */
  record(time: number, subjects: readonly Mesh[]): void {
    const used = Math.min(subjects.length, this.capacity);
    for (let index = 0; index < used; index++) {
      const actor = this.actors.get(subjects[index]!.id);
      if (actor) actor.lastSeen = time;
    }
    const start = this.next * this.stride;
    this.data.fill(0, start, start + this.stride);
    this.times[this.next] = time;
    for (let index = 0; index < used; index++) {
      const mesh = subjects[index]!;
      const actor = this.actors.get(mesh.id) ?? this.takeSlot(mesh, time);
      if (!actor) continue;
      if (!actor.details) {
        const baked = bakeDetails(mesh);
        if (baked) actor.details = { geometry: baked.geometry, material: baked.material };
      }
      mesh.updateWorldMatrix(true, false);
      this.writePose(mesh.matrixWorld, start + actor.id * VALUES);
    }
    this.next = (this.next + 1) % this.limit;
    this.count = Math.min(this.limit, this.count + 1);
  }

  /** Of the oldest frame held. */
  get firstTime(): number {
    return this.times[(this.next - this.count + this.limit) % this.limit]!;
  }

  /** Copies of all frames, oldest first. */
  frames(): ReplayFrame[] {
    const first = (this.next - this.count + this.limit) % this.limit;
    return Array.from({ length: this.count }, (_, index) => {
      const place = (first + index) % this.limit;
      return {
        time: this.times[place]!,
        data: this.data.slice(place * this.stride, (place + 1) * this.stride),
      };
    });
  }

  private writePose(pose: Matrix4, at: number): void {
    pose.decompose(position, rotation, scale);
    // Written out: `toArray` serves every kind of list, and leaves each number on the heap.
    const { data } = this;
    data[at] = position.x;
    data[at + 1] = position.y;
    data[at + 2] = position.z;
    data[at + 3] = rotation.x;
    data[at + 4] = rotation.y;
    data[at + 5] = rotation.z;
    data[at + 6] = rotation.w;
    data[at + 7] = scale.x;
    data[at + 8] = scale.y;
    data[at + 9] = scale.z;
    data[at + VISIBLE] = 1;
  }

  /** A free slot, or that of a mesh that has gone. */
  private takeSlot(mesh: Mesh, time: number): ReplayActor | undefined {
    let id = this.actors.size;
    if (id >= this.capacity) {
      const gone = this.findGone(time);
      if (gone === undefined) return undefined;
      id = (this.actors.get(gone) as ReplayActor).id;
      this.actors.delete(gone);
      for (let at = id * VALUES + VISIBLE; at < this.data.length; at += this.stride) this.data[at] = 0;
    }
    const { geometry, material, userData } = mesh;
    const actor: ReplayActor = { id, meshId: mesh.id, geometry, material, role: userData.replayRole, lastSeen: time };
    this.actors.set(mesh.id, actor);
    return actor;
  }

  private findGone(time: number): number | undefined {
    for (const id of this.actors.keys()) if (this.actors.get(id)?.lastSeen !== time) return id;
    return undefined;
  }
}
