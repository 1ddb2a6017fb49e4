import {
  BufferAttribute,
  BufferGeometry,
  Fog,
  type Material,
  Mesh,
  type PerspectiveCamera,
  Raycaster,
  type Scene,
  Vector3,
} from 'three';
import { copyPoint } from '../../../math/vectors';
import { sendFirst, sendRange } from '../../../models/kit/send-first';
import { WideView } from '../../../models/kit/wide-view';
import { type CaveSurface, DENT_MARGIN } from './cave-surface';
import { type GlowSources, rockMaterial } from './rock-material';
import { addTriangles, type RockVertices, writeVertices } from './sheet-geometry';

/** One sheet's stretch of a batch. */
interface RockSource {
  readonly surface: CaveSurface;
  /** In vertices. */
  readonly offset: number;
  readonly count: number;
  /** Its triangles among those of the batch, in indices. */
  readonly first: number;
  readonly end: number;
  /** The sheet's `renderRevision` that is drawn. */
  revision: number;
}

interface RockBatch {
  readonly mesh: Mesh;
  readonly vertices: RockVertices;
  /** Positions and colours, which a dent changes. */
  readonly dentable: readonly [BufferAttribute, BufferAttribute];
  readonly sources: RockSource[];
  /** Of all sheets. The geometry's own index begins with those in view; for the shadow pass the others follow. */
  readonly triangles: Uint32Array;
  /** In indices. */
  inView: number;
}

/** Nine squares cover the cavern: finer ones cost more in draw calls than their culling saves; m. */
const BATCH_SQUARE = 436;

/** From a sheet's bounds to the back of its slab, m. */
const SLAB = 8;

const middle = new Vector3();
const corner = new Vector3();

/** Draws the sheets in a few batches, and follows their dents. */
export class CaveRockView {
  readonly groups: readonly RockBatch[];
  private readonly material: Material;
  private readonly view = new WideView();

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

  /** Once a frame. Sheets that can't come into the picture are left out, and batches that lie wholly beyond the fog. */
  update(camera: PerspectiveCamera): void {
    const { fog } = this.scene;
    const isChosen = this.view.holds(camera);
    if (!isChosen) this.view.follow(camera);
    for (const group of this.groups) {
      refresh(group);
      if (!isChosen) this.choose(group);
      const sphere = group.mesh.geometry.boundingSphere;
      if (!sphere || !(fog instanceof Fog)) continue;
      // Fog goes by depth along the view, not by distance.
      const depth = -middle.copy(sphere.center).applyMatrix4(camera.matrixWorldInverse).z;
      group.mesh.visible = depth - sphere.radius < fog.far;
    }
  }

  state(): { surfaces: number; batches: number } {
    return { surfaces: this.groups.reduce((sum, { sources }) => sum + sources.length, 0), batches: this.groups.length };
  }

  private choose(group: RockBatch): void {
    const { mesh, triangles, sources } = group;
    const index = mesh.geometry.index!;
    const isShown = ({ surface: { bounds } }: RockSource): boolean => {
      copyPoint(bounds.lowerBound, corner);
      copyPoint(bounds.upperBound, middle).add(corner).divideScalar(2);
      return this.view.shows(middle, middle.distanceTo(corner) + SLAB);
    };
    const shown = sources.map(isShown);
    let count = 0;
    for (const wanted of mesh.castShadow ? [true, false] : [true]) {
      sources.forEach(({ first, end }, source) => {
        if (shown[source] !== wanted) return;
        index.array.set(triangles.subarray(first, end), count);
        count += end - first;
      });
      if (wanted) group.inView = count;
    }
    if (count > 0) sendFirst(index, count);
    mesh.geometry.setDrawRange(0, group.inView);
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
    const sources: RockSource[] = [];
    const triangles: number[] = [];
    let offset = 0;
    for (const surface of sheets) {
      const first = triangles.length;
      addTriangles(surface, offset, triangles);
      writeVertices(surface, offset, vertices);
      const source = { surface, offset, count: surface.vertices, first, end: triangles.length };
      sources.push({ ...source, revision: surface.renderRevision });
      surface.drawnContact = (a, b) => drawnContact(group, source, a, b);
      offset += surface.vertices;
    }
    const all = new Uint32Array(triangles);
    const group: RockBatch = { mesh, vertices, dentable, sources, triangles: all, inView: all.length };
    geometry.setIndex(new BufferAttribute(all.slice(), 1));
    geometry.setAttribute('position', dentable[0]);
    geometry.setAttribute('color', dentable[1]);
    geometry.setAttribute('sheet', new BufferAttribute(vertices.marks, 3));
    geometry.computeBoundingSphere();
    geometry.boundingSphere!.radius += DENT_MARGIN;
    mesh.name = 'cave-rock';
    mesh.castShadow = sheets[0]!.surfaceKind === 'deck';
    mesh.receiveShadow = true;
    mesh.onBeforeShadow = () => geometry.setDrawRange(0, all.length);
    mesh.onAfterShadow = () => geometry.setDrawRange(0, group.inView);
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

function drawnContact(
  group: RockBatch,
  { first, end }: Pick<RockSource, 'first' | 'end'>,
  a: Vector3,
  b: Vector3,
): Vector3 | undefined {
  refresh(group);
  const sheet = new BufferGeometry().setAttribute('position', group.dentable[0]);
  sheet.setIndex(new BufferAttribute(group.triangles.subarray(first, end), 1));
  const drawn = new Mesh(sheet, group.mesh.material);
  return new Raycaster(a, b.clone().sub(a).normalize(), 0, a.distanceTo(b)).intersectObject(drawn)[0]?.point;
}
