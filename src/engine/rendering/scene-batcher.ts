import {
  BoxGeometry,
  type BufferGeometry,
  Color,
  Group,
  type InstancedMesh,
  type Material,
  Matrix4,
  type Mesh,
  type MeshLambertMaterial,
  Object3D,
  type Scene,
} from 'three';
import { boxesBakedInto } from '../../models/details/detail-boxes';
import type { BatchMaterials } from './batch-materials';
import { InstanceBatch } from './instance-batch';
import { giveDepthMaterial } from './instanced-shadows';
import type { Frusta } from './view-frusta';

/** The meshes of one picture that have the same shape and stand-in. */
interface Alike {
  readonly geometry: BufferGeometry;
  readonly material: Material;
  /** Lists keep their length, and with it their memory; the counts say how much of them is meant. */
  readonly casters: Mesh[];
  readonly others: Mesh[];
  casterCount: number;
  otherCount: number;
  copies: number;
  /** Pictures since it last had a member. */
  idle: number;
  batch?: InstanceBatch;
}

/** More copies than this cost more to write than the call that they save. */
const MOST_COPIES = 64;
const LONGEST_IDLE = 300;
/** The camera's layer, and none. */
const DRAWN = 1;
const UNDRAWN = 0;

const unitBox = new BoxGeometry();
const matrix = new Matrix4();
const colour = new Color();

/**
 * Wheels, hulls, wagons and rubble are meshes of their own, so that each can move and break by itself; drawn that way,
 * a battle takes over a thousand calls. For the length of one picture, all that look alike give way to one batch.
 */
export class SceneBatcher {
  private readonly root = new Group();
  private readonly byShape = new Map<BufferGeometry, Alike[]>();
  private readonly all: Alike[] = [];

  constructor(
    private readonly scene: Scene,
    private readonly materials: BatchMaterials,
    private readonly frusta: Frusta,
  ) {
    this.root.name = 'batches';
    this.root.visible = false;
    scene.add(this.root);
  }

  /** Right before the picture is drawn. */
  gather(): void {
    const { scene, all } = this;
    this.visitChildren(scene);
    // The renderer would work out every place once more, also of all that is hidden.
    scene.matrixWorldAutoUpdate = false;
    this.root.visible = true;
    for (let index = 0; index < all.length; index++) {
      const alike = all[index]!;
      if (alike.copies > 1) this.fill(alike);
    }
  }

  /** Right after it: the scene is the game's again. */
  release(): void {
    const { scene, all } = this;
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

  private visitChildren({ children }: Object3D): void {
    for (let index = 0; index < children.length; index++) {
      const node = children[index]!;
      const isDrawn = node.layers.mask === DRAWN;
      if (!node.visible || (node.layers.mask === UNDRAWN && node.children.length === 0)) continue;
      node.updateWorldMatrix(false, false, true);
      if (node.castShadow && (node as InstancedMesh).isInstancedMesh) giveDepthMaterial(node as InstancedMesh);
      if (isDrawn && (node as Mesh).isMesh && isOrdinary(node)) this.offer(node as Mesh);
      if (node.children.length > 0) this.visitChildren(node);
    }
  }

  private offer(mesh: Mesh): void {
    const { materials, frusta } = this;
    const boxes = boxesBakedInto(mesh);
    const material = boxes ? materials.matte : materials.standInFor(mesh.material);
    const copies = boxes?.length ?? mesh.count;
    // The renderer turns a mirrored mesh's faces round, but not those of a single copy.
    if (!material || copies > MOST_COPIES || mesh.matrixWorld.determinantAffine() <= 0) return;
    const casts = mesh.castShadow && frusta.shadow.intersectsObject(mesh);
    if (!casts && !frusta.view.intersectsObject(mesh)) return;
    const alike = this.alike(boxes ? unitBox : mesh.geometry, material);
    if (casts) alike.casters[alike.casterCount++] = mesh;
    else alike.others[alike.otherCount++] = mesh;
    alike.copies += copies;
  }

  private alike(geometry: BufferGeometry, material: Material): Alike {
    let known = this.byShape.get(geometry);
    if (!known) {
      known = [];
      this.byShape.set(geometry, known);
    }
    for (const alike of known) if (alike.material === material) return alike;
    const alike = { geometry, material, casters: [], others: [], casterCount: 0, otherCount: 0, copies: 0, idle: 0 };
    known.push(alike);
    this.all.push(alike);
    return alike;
  }

  private fill(alike: Alike): void {
    alike.batch ??= new InstanceBatch(this.root, alike.geometry, alike.material);
    const { batch, casters, others } = alike;
    batch.begin(alike.copies);
    for (let index = 0; index < alike.casterCount; index++) addCopies(casters[index]!, batch);
    batch.endCasters();
    for (let index = 0; index < alike.otherCount; index++) addCopies(others[index]!, batch);
    batch.show();
    setLayer(alike, UNDRAWN);
  }

  private forget(index: number): void {
    const [alike] = this.all.splice(index, 1) as [Alike];
    alike.batch?.dispose();
    const rest = this.byShape.get(alike.geometry)?.filter((other) => other !== alike) ?? [];
    if (rest.length > 0) this.byShape.set(alike.geometry, rest);
    else this.byShape.delete(alike.geometry);
  }
}

/** It asks nothing of the renderer that a batch wouldn't do. */
function isOrdinary(node: Object3D): boolean {
  return (
    node.frustumCulled &&
    node.receiveShadow &&
    node.renderOrder === 0 &&
    node.onBeforeRender === Object3D.prototype.onBeforeRender
  );
}

/** Unlike hiding them, this leaves their children in the picture. */
function setLayer({ casters, others, casterCount, otherCount }: Alike, mask: number): void {
  for (let index = 0; index < casterCount; index++) casters[index]!.layers.mask = mask;
  for (let index = 0; index < otherCount; index++) others[index]!.layers.mask = mask;
}

function addCopies(mesh: Mesh, batch: InstanceBatch): void {
  const { matrixWorld } = mesh;
  const { color } = mesh.material as MeshLambertMaterial;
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
