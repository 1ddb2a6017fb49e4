import {
  Box3,
  type BufferGeometry,
  Color,
  DynamicDrawUsage,
  InstancedMesh,
  type Material,
  Matrix4,
  type Mesh,
  type MeshLambertMaterial,
  type Object3D,
  Sphere,
  Vector3,
} from 'three';
import { UP } from '../../../math/axes';
import { fileUnder } from '../../../math/maps';
import { clamp, flatLength } from '../../../math/scalars';
import { FittingsBatch } from '../../../models/details/fittings-batch';
import { sendFirst } from '../../../models/kit/send-first';
import type { Frusta } from '../../rendering/view-frusta';
import { FinishedMaterial } from '../../structures/model/finished-material';
import { isPlainDiffuse } from '../../structures/model/structure-geometry';

/** A tree or a prop: its meshes are the children of its group. */
export interface ForestOwner {
  readonly g: Object3D;
  readonly alive: boolean;
  /** Keeps the meshes that the forest draws from now on where they aren't drawn again. Else they leave the group. */
  poolParts?(meshes: readonly Mesh[]): void;
}

/** What the camera sees, and what can throw a shadow into its frame. */
export interface PartLook {
  geometry: BufferGeometry;
  /** White: each part brings its colour. */
  material: Material;
}

interface ForestOptions {
  /** Measures how far an owner is; seen from above when absent. */
  distance?: (place: Vector3, centre: Vector3) => number;
  /** Up at a place; +y when absent. */
  upAt?: (place: Vector3, out: Vector3) => Vector3;
  /** The owners draw their small features themselves. */
  ownDetails?: boolean;
  /** What is drawn in place of the parts of a form; their shadows stay their own. */
  lookOf?: (form: BufferGeometry) => PartLook | undefined;
}

/** One mesh of an owner, and what draws it. */
interface ForestSlot {
  /** Drawn in the frame. */
  mesh: InstancedMesh;
  /** Drawn into the shadow map only. */
  shadow: InstancedMesh;
  /** Its instance in the frame's batch. */
  index: number;
  readonly matrix: Matrix4;
  readonly color: Color;
}

interface ForestRecord {
  readonly owner: ForestOwner;
  readonly parts: readonly Mesh[];
  readonly slots: readonly ForestSlot[];
  visible: boolean;
  shadow: boolean;
  /** Near enough to be seen, whichever way the camera looks. */
  radial: boolean;
  /** The same for its small details. */
  rangeDetail: boolean;
  readonly bounds: Sphere;
  /** Whether its details are shown; unknown before the first look. */
  detail?: boolean;
  /** The share of its width that the frame shows; its shadow stays whole. */
  width: number;
}

const WHITE = new Color(0xffffff);
/** Added to an owner's bounds, m: it sways in nobody's way at the edge of the frame. */
const MARGIN = 3;
const box = new Box3();
const narrowing = new Matrix4();
const narrowed = new Matrix4();
const upright = new Vector3();
const shift = new Vector3();

/**
 * Draws hundreds of small things with a handful of calls: all meshes of one geometry and kind of material together, once
 * for the frame and once for the shadows. Whatever begins to break is released and draws itself from then on.
 */
export class ForestBatcher {
  readonly records = new Map<ForestOwner, ForestRecord>();
  readonly batches: InstancedMesh[] = [];
  /** One for each of `batches`, in the same order. */
  readonly shadowBatches: InstancedMesh[] = [];
  readonly details: FittingsBatch;
  readonly distance?: (place: Vector3, centre: Vector3) => number;
  private readonly upAt: ForestOptions['upAt'];
  dirty = false;
  shadowDirty = false;

  constructor(
    private readonly scene: Object3D,
    owners: readonly ForestOwner[],
    { distance, upAt, ownDetails = false, lookOf }: ForestOptions = {},
  ) {
    this.distance = distance;
    this.upAt = upAt;
    const groups = new Map<string, { part: Mesh; slots: ForestSlot[] }[]>();
    for (const owner of owners) {
      owner.g.updateMatrixWorld(true);
      const parts = [...owner.g.children] as Mesh[];
      const slots: ForestSlot[] = [];
      for (const part of parts) fileUnder(groups, batchKey(part), { part, slots });
      const bounds = box.setFromObject(owner.g).getBoundingSphere(new Sphere());
      bounds.radius += MARGIN;
      this.records.set(owner, {
        owner,
        parts,
        slots,
        visible: true,
        shadow: true,
        radial: true,
        rangeDetail: true,
        bounds,
        width: 1,
      });
    }
    const all = [...this.records.values()].flatMap(({ parts }) => parts);
    this.details = new FittingsBatch(scene, ownDetails ? [] : all, { world: true });
    for (const group of groups.values()) this.addBatch(group, lookOf);
    for (const [owner, { parts }] of this.records) {
      if (owner.poolParts) owner.poolParts(parts);
      else owner.g.remove(...parts);
    }
  }

  /** The owner gets its meshes back at once; the batches close the gap before the next frame. */
  release(owner: ForestOwner): void {
    const record = this.records.get(owner);
    if (!record) return;
    for (const part of record.parts) {
      this.details.release(part);
      owner.g.add(part);
    }
    owner.g.visible = true;
    this.records.delete(owner);
    this.dirty = true;
    this.shadowDirty = true;
  }

  /** Changes the share of an owner's width that is drawn, between none and all; shown by the next look. */
  widen(owner: ForestOwner, change: number): void {
    const record = this.records.get(owner);
    if (!record) return;
    const width = clamp(record.width + change, 0, 1);
    if (width !== record.width) this.dirty = true;
    record.width = width;
  }

  /** Draws what the last look and the releases since have changed. */
  flush(): void {
    this.details.flush();
    if (!this.dirty && !this.shadowDirty) return;
    const { dirty, shadowDirty, batches, shadowBatches } = this;
    if (dirty) for (const batch of batches) batch.count = 0;
    if (shadowDirty) for (const batch of shadowBatches) batch.userData.forestCount = 0;
    for (const { owner, visible, shadow, slots, width } of this.records.values()) {
      const isDrawn = dirty && visible && width > 0;
      const isCast = shadowDirty && shadow;
      if (!isDrawn && !isCast) continue;
      for (const slot of slots) {
        if (isDrawn) {
          slot.index = slot.mesh.count++;
          write(slot.mesh, slot.index, slot);
          if (width < 1) slot.mesh.setMatrixAt(slot.index, narrow(slot.matrix, owner.g.position, width, this.upAt));
        }
        if (isCast) write(slot.shadow, slot.shadow.userData.forestCount++, slot);
      }
    }
    if (dirty) for (const batch of batches) upload(batch, batch.count);
    if (shadowDirty) for (const batch of shadowBatches) upload(batch, batch.userData.forestCount);
    this.dirty = false;
    this.shadowDirty = false;
  }

  /** Shows what lies within the far range (m) and the frusta, and details within the near one. */
  update(centre: Vector3, far = 550, near = 180, frusta?: Frusta): void {
    for (const record of this.records.values()) {
      const { owner } = record;
      const { position } = owner.g;
      const away = this.distance?.(position, centre) ?? flatLength(position.x - centre.x, position.z - centre.z);
      const isInRange = owner.alive && away < far;
      const visible = isInRange && (!frusta || frusta.view.intersectsSphere(record.bounds));
      const shadow = isInRange && (!frusta || frusta.shadow.intersectsSphere(record.bounds));
      const detail = visible && away < near && record.width === 1;
      record.radial = isInRange;
      record.rangeDetail = isInRange && away < near;
      if (detail !== record.detail) {
        record.detail = detail;
        for (const part of record.parts) this.details.show(part, detail);
      }
      if (visible !== record.visible) this.dirty = true;
      if (shadow !== record.shadow) this.shadowDirty = true;
      record.visible = visible;
      record.shadow = shadow;
    }
    this.flush();
  }

  dispose(): void {
    for (const batch of [...this.batches, ...this.shadowBatches]) {
      batch.removeFromParent();
      batch.dispose();
    }
    this.details.dispose();
    this.batches.length = 0;
    this.shadowBatches.length = 0;
    this.records.clear();
  }

  /** What stands round the last centre, as meshes for another scene. */
  snapshot(): InstancedMesh[] {
    const copies = new Map(this.batches.map((batch) => [batch, emptyCopy(batch)]));
    const details = this.details.mesh && emptyCopy(this.details.mesh, this.details.count);
    for (const { radial, rangeDetail, slots, parts } of this.records.values()) {
      if (radial) for (const slot of slots) append(copies.get(slot.mesh) as InstancedMesh, slot);
      if (!details || !rangeDetail) continue;
      for (const part of parts) {
        const fittings = this.details.records.get(part);
        if (!fittings) continue;
        for (const { matrix, color } of fittings.boxes)
          append(details, { matrix: fittings.frame.clone().multiply(matrix), color });
      }
    }
    const all = details ? [...copies.values(), details] : [...copies.values()];
    for (const copy of all) copy.computeBoundingSphere();
    return all;
  }

  state() {
    const records = [...this.records.values()];
    return {
      trees: records.length,
      visibleTrees: records.filter(({ visible }) => visible).length,
      shadowTrees: records.filter(({ shadow }) => shadow).length,
      instances: this.batches.reduce((sum, { count }) => sum + count, 0),
      shadowInstances: this.shadowBatches.reduce((sum, { userData }) => sum + userData.forestCount, 0),
      batches: this.batches.length,
      details: this.details.state(),
    };
  }

  private addBatch(group: readonly { part: Mesh; slots: ForestSlot[] }[], lookOf?: ForestOptions['lookOf']): void {
    const { geometry, material } = (group[0] as (typeof group)[0]).part as Mesh<BufferGeometry, Material>;
    const drawn = drawnMaterial(material);
    const look = lookOf?.(geometry) ?? { geometry, material: drawn };
    const mesh = new InstancedMesh(look.geometry, look.material, group.length);
    mesh.receiveShadow = true;
    const shadow = shadowBatch(geometry, drawn, group.length);
    group.forEach(({ part, slots }, index) => {
      const color = isShared(part.material) ? part.material.color : WHITE;
      const slot = { mesh, shadow, index, matrix: part.matrixWorld.clone(), color };
      write(mesh, index, slot);
      write(shadow, index, slot);
      slots.push(slot);
    });
    for (const batch of [mesh, shadow]) {
      // Every owner is culled by itself.
      batch.frustumCulled = false;
      batch.instanceMatrix.setUsage(DynamicDrawUsage);
      batch.instanceColor?.setUsage(DynamicDrawUsage);
      this.scene.add(batch);
    }
    this.batches.push(mesh);
    this.shadowBatches.push(shadow);
  }
}

/** Towards the upright line through a place. */
function narrow(matrix: Matrix4, place: Vector3, width: number, upAt: ForestOptions['upAt']): Matrix4 {
  const up = upAt?.(place, upright) ?? UP;
  narrowing.makeScale(width, width, width);
  for (let row = 0; row < 3; row++) {
    for (let column = 0; column < 3; column++) {
      narrowing.elements[4 * column + row]! += (1 - width) * up.getComponent(row) * up.getComponent(column);
    }
  }
  narrowing.setPosition(shift.copy(place).applyMatrix4(narrowing).negate().add(place));
  return narrowed.multiplyMatrices(narrowing, matrix);
}

/** Colours may differ within a batch, but nothing else of a material. */
function isShared(material: Material | Material[]): material is MeshLambertMaterial {
  return isPlainDiffuse(material) && !material.vertexColors;
}

function batchKey({ geometry, material }: Mesh): string {
  if (!isShared(material)) return `${geometry.id}:${(material as Material).uuid}`;
  const pattern = material instanceof FinishedMaterial ? material.finish : '';
  return `${geometry.id}:${material.type}:${material.side}:${material.flatShading}:${pattern}`;
}

function drawnMaterial(material: Material): Material {
  if (!isShared(material)) return material;
  const white = material.clone();
  white.color.copy(WHITE);
  return white;
}

/** Empty but for the moment in which the shadow map is drawn. */
function shadowBatch(geometry: BufferGeometry, material: Material, size: number): InstancedMesh {
  const shadow = new InstancedMesh(geometry, material, size);
  shadow.castShadow = true;
  shadow.userData.forestCount = size;
  shadow.count = 0;
  shadow.onBeforeShadow = () => {
    shadow.count = shadow.userData.forestCount;
  };
  const hide = (): void => {
    shadow.count = 0;
  };
  shadow.onAfterShadow = hide;
  shadow.onBeforeRender = hide;
  return shadow;
}

function write(batch: InstancedMesh, index: number, { matrix, color }: Pick<ForestSlot, 'matrix' | 'color'>): void {
  batch.setMatrixAt(index, matrix);
  batch.setColorAt(index, color);
}

function upload(batch: InstancedMesh, count: number): void {
  // The renderer sets everything up for an empty batch before it finds that there is nothing to draw.
  batch.visible = count > 0;
  for (const buffer of [batch.instanceMatrix, batch.instanceColor]) {
    if (buffer && count > 0) sendFirst(buffer, count);
  }
}

function emptyCopy({ geometry, material, instanceMatrix }: InstancedMesh, size = instanceMatrix.count): InstancedMesh {
  const copy = new InstancedMesh(geometry, material, size);
  copy.castShadow = true;
  copy.count = 0;
  return copy;
}

function append(copy: InstancedMesh, slot: Pick<ForestSlot, 'matrix' | 'color'>): void {
  write(copy, copy.count++, slot);
}
