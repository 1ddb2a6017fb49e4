import {
  BackSide,
  type BufferGeometry,
  type Color,
  InstancedMesh,
  type Material,
  type Matrix4,
  Mesh,
  MeshLambertMaterial,
  type Object3D,
  Vector3,
} from 'three';
import { copyMaterial, Leaves } from '../../../../engine/library';
import { getOrMake } from '../../../../math/maps';
import { detailBoxes } from '../../../../models/details/detail-boxes';
import type { InteractableBinding } from '../props/interactable-entry';

interface Item {
  /** Of its prop; they are filled when the batch is built. */
  readonly bindings: InteractableBinding[];
  readonly matrix: Matrix4;
  readonly colour?: Color;
  /** What the piece wears outside the batch. */
  readonly loose: Pick<InteractableBinding, 'material' | 'drawnOnly' | 'isTrim'>;
}

interface Batch {
  readonly geometry: BufferGeometry;
  readonly material: Material;
  readonly items: Item[];
}

/** A round piece needs more girth than a box to show as much of itself. */
const BARK_GIRTH = new Vector3(1.3, 1, 1.3);

const barkPiece = (trunk: Matrix4, place: Matrix4): Matrix4 => trunk.clone().multiply(place).scale(BARK_GIRTH);

/** Gathers the props' pieces into one instanced mesh for each form and material. */
export class NatureBatches {
  readonly leaves = new Leaves();
  private readonly batches = new Map<string, Batch>();
  /** Trees come in a score of colours, which their instances carry. */
  private readonly wood = new MeshLambertMaterial({ flatShading: true, emissive: 0x221d14 });
  /** For the plain crowns that rounds meet: while a tree stands, its leaves cover them. */
  private readonly covered = new MeshLambertMaterial({ visible: false });
  private readonly tints = new Map<string, Material>();

  constructor() {
    // With both sides a crown's core would shade itself in stripes.
    this.leaves.material.shadowSide = BackSide;
  }

  get size(): number {
    return this.batches.size;
  }

  /** The model has its place in the world. The list that is returned stays empty until `build`. */
  add(model: Object3D, isTree: boolean): InteractableBinding[] {
    const bindings: InteractableBinding[] = [];
    model.updateMatrixWorld();
    for (const piece of model.children) {
      if (!(piece instanceof Mesh)) continue;
      const { geometry, material, matrixWorld: matrix } = piece;
      const item = { bindings, matrix, loose: { material } };
      if (!isTree) {
        this.put(geometry, material, item);
        continue;
      }
      const colour: Color = material.color;
      const leafy = this.leaves.forms.get(geometry)?.geometry;
      const plain = { material: this.tinted(this.wood, colour) };
      this.put(geometry, leafy ? this.covered : this.wood, { ...item, colour, loose: plain });
      // Roots and bark marks take the trunk's own form, and so cost no batch of their own.
      for (const { matrix: place, color } of detailBoxes(piece)) {
        this.put(geometry, this.wood, {
          bindings,
          matrix: barkPiece(matrix, place),
          colour: color,
          loose: { drawnOnly: true, isTrim: true },
        });
      }
      if (!leafy) continue;
      const loose = { material: this.tinted(this.leaves.material, colour), drawnOnly: true };
      this.put(leafy, this.leaves.material, { ...item, colour, loose });
    }
    return bindings;
  }

  build(root: Object3D): void {
    for (const { geometry, material, items } of this.batches.values()) {
      const mesh = new InstancedMesh(geometry, material, items.length);
      mesh.name = `forest-${geometry.type}`;
      mesh.castShadow = mesh.receiveShadow = true;
      items.forEach(({ bindings, matrix, colour, loose }, index) => {
        mesh.setMatrixAt(index, matrix);
        if (colour) mesh.setColorAt(index, colour);
        bindings.push({ mesh, index, geometry, ...loose });
      });
      root.add(mesh);
    }
  }

  private put(geometry: BufferGeometry, material: Material, item: Item): void {
    const key = `${geometry.uuid}:${material.uuid}`;
    getOrMake(this.batches, key, () => ({ geometry, material, items: [] })).items.push(item);
  }

  /** What an instance of that colour looks like, for a piece that has left its batch. */
  private tinted(source: Material, tint: Color): Material {
    const key = `${source.uuid}:${tint.getHex()}`;
    return getOrMake(this.tints, key, () => copyMaterial({ source, tint }));
  }
}
