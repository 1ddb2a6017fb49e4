import { type BufferGeometry, InstancedMesh, Matrix4, type PerspectiveCamera, Vector3 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { clamp } from '../../../math/scalars';
import { sendFirst } from '../../../models/kit/send-first';
import { WideView } from '../../../models/kit/wide-view';
import type { MembraneArt, MembraneArtEntry } from './membrane-art';

/** Growths are drawn in their full form up to so many of their own radii, by quality level. */
const FULL_FORM = [18, 28, 42] as const;
/** Of a growth's height, for its shadow. */
const SHADOW = 1.5;

interface Forms {
  readonly full: InstancedMesh;
  readonly coarse: InstancedMesh;
}

/** One growth as it is drawn. */
export interface DrawnGrowth {
  readonly g: MembraneArtEntry;
  /** m */
  readonly h: number;
  /** The share of its width that is drawn. */
  width: number;
}

const matrix = new Matrix4();
const slimness = new Vector3();

function emptyTwin(source: InstancedMesh, geometry: BufferGeometry): InstancedMesh {
  const twin = new InstancedMesh(geometry, source.material, source.count);
  twin.name = source.name;
  twin.receiveShadow = source.receiveShadow;
  twin.frustumCulled = false;
  twin.count = 0;
  return twin;
}

/** Draws a membrane's growths in place of their own meshes: only those in view, and the far ones in a coarse form. */
export class DrawnFlora {
  readonly growths: readonly DrawnGrowth[];
  private readonly forms = new Map<InstancedMesh, Forms>();
  private readonly view = new WideView();
  private quality?: QualityLevel;
  private isWidthNew = false;

  constructor(art: MembraneArt) {
    this.growths = art.getEntries().map((g) => ({ g, h: g.height, width: 1 }));
    for (const { bindings } of art.getEntries()) {
      for (const { mesh, geometry, coarse } of bindings) {
        if (this.forms.has(mesh)) continue;
        const forms = { full: emptyTwin(mesh, geometry), coarse: emptyTwin(mesh, coarse) };
        this.forms.set(mesh, forms);
        art.root.add(forms.full, forms.coarse);
        mesh.visible = false;
      }
    }
  }

  /** Before the frame's `update`. Rounds still meet the whole growth. */
  widen(growth: DrawnGrowth, by: number): void {
    const width = clamp(growth.width + by, 0, 1);
    if (width === growth.width) return;
    growth.width = width;
    this.isWidthNew = true;
  }

  /** Once a frame, when the camera has its place. */
  update(camera: PerspectiveCamera, quality: QualityLevel): void {
    const { growths, view, forms } = this;
    if (!this.isWidthNew && quality === this.quality && view.holds(camera)) return;
    this.isWidthNew = false;
    this.quality = quality;
    view.follow(camera);
    for (const { full, coarse } of forms.values()) full.count = coarse.count = 0;
    for (const { g, width } of growths) {
      const { position, height, radius, bindings } = g;
      if (width === 0 || !view.shows(position, SHADOW * height)) continue;
      slimness.set(width, 1, width);
      const form = position.distanceTo(camera.position) < radius * FULL_FORM[quality] ? 'full' : 'coarse';
      for (const { mesh, index } of bindings) {
        const drawn = forms.get(mesh)![form];
        mesh.getMatrixAt(index, matrix);
        matrix.scale(slimness);
        drawn.setMatrixAt(drawn.count++, matrix);
      }
    }
    for (const { full, coarse } of forms.values()) {
      full.castShadow = full.receiveShadow && quality > 0;
      for (const { instanceMatrix, count } of [full, coarse]) sendFirst(instanceMatrix, count);
    }
  }
}
