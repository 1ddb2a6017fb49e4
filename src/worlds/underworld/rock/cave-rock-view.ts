import {
  BufferAttribute,
  BufferGeometry,
  type Camera,
  Fog,
  type Material,
  Mesh,
  Raycaster,
  type Scene,
  Vector3,
} from 'three';
import { sendRange } from '../../../models/kit/send-first';
import { type CaveSurface, DENT_MARGIN } from './cave-surface';
import { type GlowSources, rockMaterial } from './rock-material';
import { addTriangles, type RockVertices, writeVertices } from './sheet-geometry';

/** One sheet's stretch of a batch. */
interface RockSource {
  readonly surface: CaveSurface;
  /** In vertices. */
  readonly offset: number;
  readonly count: number;
  /** The sheet's `renderRevision` that is drawn. */
  revision: number;
}

interface RockBatch {
  readonly mesh: Mesh;
  readonly vertices: RockVertices;
  /** Positions and colours, which a dent changes. */
  readonly dentable: readonly [BufferAttribute, BufferAttribute];
  readonly sources: RockSource[];
}

/** Nine squares cover the cavern: finer ones cost more in draw calls than their culling saves; m. */
const BATCH_SQUARE = 436;

const middle = new Vector3();

/** Draws the sheets in a few batches, and follows their dents. */
export class CaveRockView {
  readonly groups: readonly RockBatch[];
  private readonly material: Material;

  constructor(
    private readonly scene: Scene,
    surfaces: readonly CaveSurface[],
    glow: GlowSources,
  ) {
    this.material = rockMaterial(glow);
    const squares = new Map<string, CaveSurface[]>();
    for (const sheet of surfaces) {
      const { x, z } = sheet.pos;
      const key = [sheet.surfaceKind === 'deck', Math.round(x / BATCH_SQUARE), Math.round(z / BATCH_SQUARE)].join();
      squares.set(key, [...(squares.get(key) ?? []), sheet]);
    }
    this.groups = [...squares.values()].map((sheets) => this.batch(sheets));
  }

  /** Once a frame; with a camera, batches that lie wholly beyond the fog are left out. */
  update(camera?: Camera): void {
    const { fog } = this.scene;
    for (const group of this.groups) {
      refresh(group);
      const sphere = group.mesh.geometry.boundingSphere;
      if (!camera || !sphere || !(fog instanceof Fog)) continue;
      // Fog goes by depth along the view, not by distance.
      const depth = -middle.copy(sphere.center).applyMatrix4(camera.matrixWorldInverse).z;
      group.mesh.visible = depth - sphere.radius < fog.far;
    }
  }

  state(): { surfaces: number; batches: number } {
    return { surfaces: this.groups.reduce((sum, { sources }) => sum + sources.length, 0), batches: this.groups.length };
  }

  private batch(sheets: readonly CaveSurface[]): RockBatch {
    const total = sheets.reduce((sum, sheet) => sum + sheet.vertices, 0);
    const vertices = {
      position: new Float32Array(3 * total),
      color: new Float32Array(3 * total),
      marks: new Float32Array(3 * total),
    };
    const geometry = new BufferGeometry();
    const mesh = new Mesh(geometry, this.material);
    const dentable = [new BufferAttribute(vertices.position, 3), new BufferAttribute(vertices.color, 3)] as const;
    const group: RockBatch = { mesh, vertices, dentable, sources: [] };
    const triangles: number[] = [];
    let offset = 0;
    for (const surface of sheets) {
      const firstIndex = triangles.length;
      addTriangles(surface, offset, triangles);
      writeVertices(surface, offset, vertices);
      const indices = triangles.length - firstIndex;
      surface.drawnContact = (a, b) => drawnContact(group, firstIndex, indices, a, b);
      group.sources.push({ surface, offset, count: surface.vertices, revision: surface.renderRevision });
      offset += surface.vertices;
    }
    geometry.setIndex(triangles);
    geometry.setAttribute('position', dentable[0]);
    geometry.setAttribute('color', dentable[1]);
    geometry.setAttribute('sheet', new BufferAttribute(vertices.marks, 3));
    geometry.computeBoundingSphere();
    geometry.boundingSphere!.radius += DENT_MARGIN;
    mesh.name = 'cave-rock';
    mesh.castShadow = sheets[0]!.surfaceKind === 'deck';
    mesh.receiveShadow = true;
    mesh.matrixAutoUpdate = false;
    this.scene.add(mesh);
    return group;
  }
}

/** Only a dented sheet's own stretch is sent again. */
function refresh({ vertices, dentable, sources }: RockBatch): void {
  for (const source of sources) {
    if (source.revision === source.surface.renderRevision) continue;
    source.revision = source.surface.renderRevision;
    writeVertices(source.surface, source.offset, vertices);
    for (const attribute of dentable) sendRange(attribute, source.offset, source.count);
  }
}

function drawnContact(group: RockBatch, first: number, count: number, a: Vector3, b: Vector3): Vector3 | undefined {
  refresh(group);
  const { mesh } = group;
  mesh.geometry.setDrawRange(first, count);
  const [hit] = new Raycaster(a, b.clone().sub(a).normalize(), 0, a.distanceTo(b)).intersectObject(mesh);
  mesh.geometry.setDrawRange(0, Number.POSITIVE_INFINITY);
  return hit?.point;
}
