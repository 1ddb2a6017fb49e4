import { type Camera, Frustum, Group, InstancedMesh, Matrix4, type Object3D, Sphere, Vector3 } from 'three';
import { emptyList } from '../../../../math/lists';
import { fileUnder, getOrMake } from '../../../../math/maps';
import type { MembraneArt } from '../../../cell-creatures';
import type { BarePlanet } from '../bare-planet';
import type { CellPlanetNature } from '../land/nature';
import { copyInstances, subsetInstancedGeometry } from './instance-subset';
import { cubeSectorKey, isBehindBall } from './sectors';

interface ChunkedWorld extends BarePlanet {
  readonly globalArt: MembraneArt;
  readonly planetNature?: CellPlanetNature | null;
}

interface Part {
  readonly proxy: InstancedMesh;
  readonly ids: readonly number[];
}

interface Chunk {
  readonly group: Group;
  readonly sphere: Sphere;
  instances: number;
}

interface SourceRecord {
  readonly source: InstancedMesh;
  /** Its layer mask before it was taken over. */
  readonly layer: number;
  readonly parts: readonly Part[];
  /** Of its matrices and colours at the last copy. */
  version: number;
}

/** No camera draws it. */
const HIDDEN_LAYER = 31;
/** m: round a sector, for what sways; and below the deepest valley, for the ball that hides sectors. */
const MARGIN = { sector: 2, occluder: 4 };
/** Of the compact planet, m. Its hollows and lakes go down to twice that, but towards the horizon nobody looks through them. */
const HORIZON_HEIGHT = -5;

/** With more copies in view, as from orbit, the few whole batches are cheaper, far side and all. */
const MOST_COPIES = 120;

const frustum = new Frustum();
const matrix = new Matrix4();
const point = new Vector3();

/** Both only ever count up. */
const versionOf = ({ instanceMatrix, instanceColor }: InstancedMesh): number =>
  instanceMatrix.version + (instanceColor?.version ?? 0);

/**
 * Cuts the batches that span the planet into sectors, which can be left out of a frame. The sources stay what
 * everybody else reads and writes; the copies that are drawn follow them.
 */
export class CellRenderChunks {
  readonly root = new Group();
  readonly chunks = new Map<string, Chunk>();
  readonly sources: SourceRecord[] = [];
  private readonly occluder: Sphere;
  private visibleChunks = 0;
  private submittedInstances = 0;

  constructor({ scene, terrain, globalArt, planetNature }: ChunkedWorld) {
    const lowest = terrain.compact ? HORIZON_HEIGHT : terrain.state().minHeight - MARGIN.occluder;
    this.occluder = new Sphere(terrain.center, terrain.radius + lowest);
    this.root.name = 'cell-geographic-render-chunks';
    scene.add(this.root);
    for (const root of [globalArt.root, planetNature?.root]) {
      root?.updateWorldMatrix(true, true);
      root?.traverse((node) => node instanceof InstancedMesh && node.material.visible && this.takeOver(node));
    }
  }

  /** Once for each frame, when the camera has its place. */
  update(camera: Camera): void {
    for (const record of this.sources) this.follow(record);
    camera.updateMatrixWorld();
    frustum.setFromProjectionMatrix(matrix.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse));
    this.visibleChunks = this.submittedInstances = 0;
    let copies = 0;
    for (const { group, sphere, instances } of this.chunks.values()) {
      group.visible = frustum.intersectsSphere(sphere) && !this.occluded(sphere, camera);
      if (!group.visible) continue;
      this.visibleChunks++;
      this.submittedInstances += instances;
      copies += group.children.length;
    }
    this.drawWhole(copies > MOST_COPIES);
  }

  /** Draws one instance of a source changed by a matrix, until its copy is made anew. The source stays as it is. */
  distort(mesh: Object3D, index: number, change: Matrix4): void {
    for (const { source, parts } of this.sources) {
      if (source !== mesh) continue;
      source.getMatrixAt(index, matrix);
      for (const { proxy, ids } of parts) {
        const place = ids.indexOf(index);
        if (place < 0) continue;
        proxy.setMatrixAt(place, matrix.premultiply(change));
        proxy.instanceMatrix.needsUpdate = true;
      }
    }
  }

  occluded(sphere: Sphere, camera: Camera): boolean {
    return isBehindBall(sphere, this.occluder, point.setFromMatrixPosition(camera.matrixWorld));
  }

  state() {
    const { chunks, sources, visibleChunks, submittedInstances } = this;
    const sourceInstances = sources.reduce((sum, { source }) => sum + source.count, 0);
    return { chunks: chunks.size, visibleChunks, sourceBatches: sources.length, sourceInstances, submittedInstances };
  }

  dispose(): void {
    for (const { source, layer, parts } of this.sources) {
      source.layers.mask = layer;
      for (const { proxy } of parts) {
        if (proxy.geometry !== source.geometry) proxy.geometry.dispose();
        proxy.dispose();
      }
    }
    this.root.removeFromParent();
    this.chunks.clear();
    emptyList(this.sources);
  }

  private drawWhole(isWhole: boolean): void {
    this.root.visible = !isWhole;
    if (isWhole) this.submittedInstances = 0;
    for (const { source, layer } of this.sources) {
      if (isWhole) {
        source.layers.mask = layer;
        this.submittedInstances += source.count;
      } else source.layers.set(HIDDEN_LAYER);
    }
  }

  private follow(record: SourceRecord): void {
    const { source, parts } = record;
    // The quality level switches shadows on the sources.
    if (parts[0]?.proxy.castShadow !== source.castShadow) {
      for (const { proxy } of parts) proxy.castShadow = source.castShadow;
    }
    if (record.version === versionOf(source)) return;
    record.version = versionOf(source);
    for (const { proxy, ids } of parts) copyInstances(source, proxy, ids);
  }

  private takeOver(source: InstancedMesh): void {
    const sectors = new Map<string, number[]>();
    for (let index = 0; index < source.count; index++) {
      source.getMatrixAt(index, matrix);
      point.setFromMatrixPosition(matrix).applyMatrix4(source.matrixWorld);
      fileUnder(sectors, cubeSectorKey(point.sub(this.occluder.center)), index);
    }
    const parts = [...sectors].map(([key, ids]) => this.addPart(source, key, ids));
    this.sources.push({ source, layer: source.layers.mask, parts, version: versionOf(source) });
    source.layers.set(HIDDEN_LAYER);
  }

  private addPart(source: InstancedMesh, key: string, ids: readonly number[]): Part {
    const proxy = new InstancedMesh(subsetInstancedGeometry(source.geometry, ids), source.material, ids.length);
    const { castShadow, receiveShadow, customDepthMaterial, customDistanceMaterial } = source;
    Object.assign(proxy, { castShadow, receiveShadow, customDepthMaterial, customDistanceMaterial });
    proxy.name = `${source.name}@${key}`;
    proxy.matrixAutoUpdate = proxy.matrixWorldAutoUpdate = false;
    proxy.matrixWorld.copy(proxy.matrix.copy(source.matrixWorld));
    copyInstances(source, proxy, ids);

    const bounds = proxy.boundingSphere!.clone().applyMatrix4(proxy.matrixWorld);
    bounds.radius += MARGIN.sector;
    const chunk = this.chunkAt(key);
    chunk.group.add(proxy);
    chunk.sphere.union(bounds);
    chunk.instances += ids.length;
    return { proxy, ids };
  }

  private chunkAt(key: string): Chunk {
    return getOrMake(this.chunks, key, () => {
      const group = new Group();
      group.name = `cell-render-sector-${key}`;
      this.root.add(group);
      return { group, sphere: new Sphere(), instances: 0 };
    });
  }
}
