import { type BufferGeometry, InstancedMesh, Matrix4, type PerspectiveCamera } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { sendFirst } from '../../../models/kit/send-first';
import { WideView } from '../../../models/kit/wide-view';
import type { MembraneArt } from './membrane-art';

/** Growths are drawn in their full form up to so many of their own radii, by quality level. */
const FULL_FORM = [18, 28, 42] as const;
/** Of a growth's height, for its shadow. */
const SHADOW = 1.5;

interface Forms {
  readonly full: InstancedMesh;
  readonly coarse: InstancedMesh;
}

const matrix = new Matrix4();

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
  private readonly forms = new Map<InstancedMesh, Forms>();
  private readonly view = new WideView();
  private quality?: QualityLevel;

  constructor(private readonly art: MembraneArt) {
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

  /** Once a frame, when the camera has its place. */
  update(camera: PerspectiveCamera, quality: QualityLevel): void {
    const { art, view, forms } = this;
    if (quality === this.quality && view.holds(camera)) return;
    this.quality = quality;
    view.follow(camera);
    for (const { full, coarse } of forms.values()) full.count = coarse.count = 0;
    for (const { position, height, radius, bindings } of art.getEntries()) {
      if (!view.shows(position, SHADOW * height)) continue;
      const form = position.distanceTo(camera.position) < radius * FULL_FORM[quality] ? 'full' : 'coarse';
      for (const { mesh, index } of bindings) {
        const drawn = forms.get(mesh)![form];
        mesh.getMatrixAt(index, matrix);
        drawn.setMatrixAt(drawn.count++, matrix);
      }
    }
    for (const { full, coarse } of forms.values()) {
      full.castShadow = full.receiveShadow && quality > 0;
      for (const { instanceMatrix, count } of [full, coarse]) sendFirst(instanceMatrix, count);
    }
  }
}
