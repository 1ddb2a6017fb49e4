import {
  BoxGeometry,
  type BufferGeometry,
  Color,
  Group,
  InstancedMesh,
  type Material,
  Matrix4,
  type Mesh,
  Object3D,
  type Scene,
  SkinnedMesh,
  Vector3,
} from 'three';
import { emptyList, keepIf } from '../../math/lists';
import { boxesBakedInto } from '../../models/details/detail-boxes';
import { type BatchMaterials, isBatchable } from './batch-materials';
import { type BatchKind, batchMesh, InstanceBatch } from './instance-batch';
import { giveDepthMaterial } from './instanced-shadows';
import type { Frusta } from './view-frusta';

/** The meshes of one frame that can share a draw call. */
interface Alike extends BatchKind {
  /** Lists keep their length, and with it their memory; the counts say how much of them is meant. */
  readonly casters: Mesh[];
  readonly others: Mesh[];
  casterCount: number;
  otherCount: number;
  copies: number;
  /** Frames since it last had a member. */
  idle: number;
  batch?: InstanceBatch;
}

/** Of the last frame. */
export interface BatcherState {
  /** Draw calls that stood in for meshes, and how many meshes those were. */
  batches: number;
  batched: number;
  /** Meshes in the frame that no batch could take. */
  refused: number;
}

/** More copies than this cost more to write than the call that they save. */
const MOST_COPIES = 64;
/** Normals that are off by so little light a mesh as well as true ones. */
const MOST_SHEAR = 0.2;
const LONGEST_IDLE = 300;
/** The camera's layer, and none. */
const DRAWN = 1;
const UNDRAWN = 0;

const unitBox = new BoxGeometry();
const matrix = new Matrix4();
const colour = new Color();
const xAxis = new Vector3();
const yAxis = new Vector3();
const zAxis = new Vector3();

/**
 * Wheels, hulls, wagons and rubble are meshes of their own, so that each can move and break by itself; drawn that way,
 * a battle takes over a thousand calls. For the length of one frame, all that look alike give way to one batch.
 */
export class SceneBatcher {
  private readonly root = new Group();
  private readonly byShape = new Map<BufferGeometry, Alike[]>();
  private readonly all: Alike[] = [];
  /** In a frame these stand in for the scene's children, so that the renderer walks past nothing that it won't draw. */
  private readonly drawn: Object3D[] = [];
  private children: Object3D[];
  private readonly counts: BatcherState = { batches: 0, batched: 0, refused: 0 };

  constructor(
    private readonly scene: Scene,
    private readonly materials: BatchMaterials,
    private readonly frusta: Frusta,
  ) {
    this.root.name = 'batches';
    this.root.visible = false;
    scene.add(this.root);
    this.children = scene.children;
  }

  /** Right before the frame is drawn. */
  gather(): void {
    const { scene, all, counts, drawn } = this;
    counts.batches = counts.batched = counts.refused = 0;
    this.children = scene.children;
    this.visitChildren(scene, false);
    // The renderer would work out every place once more, also of all that is hidden.
    scene.matrixWorldAutoUpdate = false;
    this.root.visible = true;
    for (let index = 0; index < all.length; index++) {
      const alike = all[index]!;
      if (alike.copies > 1) this.fill(alike);
    }
    keepIf(drawn, hasSomethingToDraw);
    drawn.push(this.root);
    scene.children = drawn;
  }

  /** Right after it: the scene is the game's again. */
  release(): void {
    const { scene, all } = this;
    scene.children = this.children;
    emptyList(this.drawn);
    scene.matrixWorldAutoUpdate = true;
    this.root.visible = false;
    for (let index = all.length - 1; index >= 0; index--) {
      const alike = all[index]!;
      setLayer(alike, DRAWN);
      alike.batch?.hide();
      alike.idle = alike.copies > 0 ? 0 : alike.idle + 1;
      alike.casterCount = alike.otherCount = alike.copies = 0;
      if (alike.idle > LONGEST_IDLE) this.forget(index);
    }
  }

  /** For a scene that is left: without frames, nothing would ever count as idle. */
  forgetAll(): void {
    while (this.all.length > 0) this.forget(this.all.length - 1);
  }

  state(): BatcherState {
    return { ...this.counts };
  }

  /** For the shader warm-up: a batch of every kind that these meshes could form. */
  sampleBatches(meshes: readonly Mesh[]): Group {
    const copies = new Map<Alike, number>();
    for (const mesh of meshes) {
      const alike = this.alikeOf(mesh);
      if (alike) copies.set(alike, (copies.get(alike) ?? 0) + copiesOf(mesh));
    }
    const samples = new Group();
    for (const [alike, count] of copies) if (count > 1) samples.add(batchMesh(alike, 1));
    return samples;
  }

  /** `isListed`: the renderer gets to these children through one of their ancestors. */
  private visitChildren({ children }: Object3D, isListed: boolean): void {
    for (let index = 0; index < children.length; index++) {
      const node = children[index]!;
      if (!node.visible || !hasSomethingToDraw(node)) continue;
      node.updateWorldMatrix(false, false, true);
      if (node.castShadow && (node instanceof InstancedMesh || node instanceof SkinnedMesh)) giveDepthMaterial(node);
      const isUnseen = node.layers.mask === DRAWN && (node as Mesh).isMesh && !this.offer(node as Mesh);
      const lists = !isListed && !isUnseen && !isMereGroup(node);
      if (lists) this.drawn.push(node);
      if (node.children.length > 0) this.visitChildren(node, isListed || lists);
    }
  }

  /** False when neither the mesh nor its shadow can be in the frame. */
  private offer(mesh: Mesh): boolean {
    const { frusta } = this;
    if (isEmpty(mesh)) return false;
    const casts = mesh.castShadow && (!mesh.frustumCulled || frusta.shadow.intersectsObject(mesh));
    if (!casts && mesh.frustumCulled && !frusta.view.intersectsObject(mesh)) return false;
    const alike = mesh.matrixWorld.determinantAffine() > 0 ? this.alikeOf(mesh) : undefined;
    // The renderer turns a mirrored mesh's faces round, but not those of a single copy; nor does it shear its normals.
    if (!alike || (!alike.tinted && isSheared(mesh.matrixWorld))) {
      this.counts.refused++;
      return true;
    }
    if (casts) alike.casters[alike.casterCount++] = mesh;
    else alike.others[alike.otherCount++] = mesh;
    alike.copies += copiesOf(mesh);
    return true;
  }

  /** Undefined for a mesh that only itself can draw. */
  private alikeOf(mesh: Mesh): Alike | undefined {
    const { material, geometry, receiveShadow } = mesh;
    if (!isOrdinary(mesh) || copiesOf(mesh) > MOST_COPIES) return undefined;
    if (boxesBakedInto(mesh)) return this.alike(unitBox, this.materials.matte, receiveShadow, true);
    const standIn = this.materials.standInFor(material);
    if (standIn) return this.alike(geometry, standIn, receiveShadow, true);
    const isSingle = !(mesh as InstancedMesh).isInstancedMesh && !mesh.customDepthMaterial;
    return isSingle && isBatchable(material) ? this.alike(geometry, material, receiveShadow, false) : undefined;
  }

  private alike(
    geometry: BufferGeometry,
    material: Material,
    receiveShadow: boolean,
    tinted: boolean,
  ): Alike | undefined {
    const known = this.byShape.get(geometry);
    if (known) {
      for (const alike of known) if (alike.material === material && alike.receiveShadow === receiveShadow) return alike;
    } else if (hasInstanceData(geometry)) return undefined;
    const members = { casters: [], others: [], casterCount: 0, otherCount: 0, copies: 0, idle: 0 };
    const alike = { geometry, material, receiveShadow, tinted, ...members };
    this.byShape.set(geometry, [...(known ?? []), alike]);
    this.all.push(alike);
    return alike;
  }

  private fill(alike: Alike): void {
    alike.batch ??= new InstanceBatch(this.root, alike);
    const { batch, casters, others } = alike;
    batch.begin(alike.copies);
    for (let index = 0; index < alike.casterCount; index++) addCopies(casters[index]!, batch, this.materials);
    batch.endCasters();
    for (let index = 0; index < alike.otherCount; index++) addCopies(others[index]!, batch, this.materials);
    batch.show();
    setLayer(alike, UNDRAWN);
    this.counts.batches++;
    this.counts.batched += alike.casterCount + alike.otherCount;
  }

  private forget(index: number): void {
    const [alike] = this.all.splice(index, 1) as [Alike];
    alike.batch?.dispose();
    const rest = this.byShape.get(alike.geometry)?.filter((other) => other !== alike) ?? [];
    if (rest.length > 0) this.byShape.set(alike.geometry, rest);
    else this.byShape.delete(alike.geometry);
  }
}

/** It only holds its children together, and doesn't say when they are drawn. */
function isMereGroup(node: Object3D): boolean {
  return (node.type === 'Group' || node.type === 'Object3D' || node.type === 'Bone') && node.renderOrder === 0;
}

const hasSomethingToDraw = (node: Object3D): boolean => node.layers.mask !== UNDRAWN || node.children.length > 0;

/** A pool with nothing in it. The renderer would still set its program and all its uniforms. */
export function isEmpty(mesh: Mesh): boolean {
  const { drawRange, attributes } = mesh.geometry;
  const hasNothing = mesh.count === 0 || drawRange.count === 0 || attributes.position?.count === 0;
  // Some meshes fill only for the shadow pass.
  return hasNothing && mesh.onBeforeShadow === Object3D.prototype.onBeforeShadow;
}

/** It asks nothing of the renderer that a batch wouldn't do. */
function isOrdinary(node: Mesh): boolean {
  return (
    node.frustumCulled &&
    !('isSkinnedMesh' in node || 'isBatchedMesh' in node) &&
    node.morphTargetInfluences === undefined &&
    node.renderOrder === 0 &&
    node.onBeforeRender === Object3D.prototype.onBeforeRender
  );
}

function copiesOf(mesh: Mesh): number {
  return boxesBakedInto(mesh)?.length ?? mesh.count;
}

/** Its attributes count the instances of its own mesh, not those of a batch. */
function hasInstanceData(geometry: BufferGeometry): boolean {
  if ('isInstancedBufferGeometry' in geometry) return true;
  for (const name in geometry.attributes) if ('isInstancedBufferAttribute' in geometry.attributes[name]!) return true;
  return false;
}

/** Its axes are no longer square to each other: it is turned inside a parent that is stretched. */
function isSheared({ elements }: Matrix4): boolean {
  xAxis.fromArray(elements, 0).normalize();
  yAxis.fromArray(elements, 4).normalize();
  zAxis.fromArray(elements, 8).normalize();
  return Math.abs(xAxis.dot(yAxis)) + Math.abs(yAxis.dot(zAxis)) + Math.abs(zAxis.dot(xAxis)) > MOST_SHEAR;
}

/** Unlike hiding them, this leaves their children in the frame. */
function setLayer({ casters, others, casterCount, otherCount }: Alike, mask: number): void {
  for (let index = 0; index < casterCount; index++) casters[index]!.layers.mask = mask;
  for (let index = 0; index < otherCount; index++) others[index]!.layers.mask = mask;
}

function addCopies(mesh: Mesh, batch: InstanceBatch, materials: BatchMaterials): void {
  const { matrixWorld } = mesh;
  const color = materials.tintOf(mesh.material as Material);
  const boxes = boxesBakedInto(mesh);
  if (boxes) {
    for (const box of boxes) batch.add(matrix.multiplyMatrices(matrixWorld, box.matrix), box.color);
  } else if ((mesh as InstancedMesh).isInstancedMesh) {
    const instanced = mesh as InstancedMesh;
    for (let index = 0; index < instanced.count; index++) {
      instanced.getMatrixAt(index, matrix);
      if (instanced.instanceColor) instanced.getColorAt(index, colour).multiply(color);
      batch.add(matrix.premultiply(matrixWorld), instanced.instanceColor ? colour : color);
    }
  } else batch.add(matrixWorld, color);
}
