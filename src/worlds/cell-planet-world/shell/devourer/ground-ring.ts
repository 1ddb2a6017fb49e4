/*
 * Draws a coloured band that hugs the curved ground. The mesh starts hidden and without a useful
 * shape: `layOut` bends a band over a site's ground, `show` sets colour and opacity, and the owner
 * switches `mesh.visible`.
 */
import { type BufferGeometry, Mesh, type Object3D, RingGeometry } from 'three';
import type { TissueMaterial } from '../../../cell-creatures';
import { groundBand, OVER_GROUND } from '../ground-band';
import { devourerTissue, LAYERS } from './devourer-tissue';
import type { GroundSite } from './ground-site';

/** A glowing mark on the ground. */
export class GroundRing {
  readonly mesh: Mesh<BufferGeometry, TissueMaterial>;

  constructor(
    parent: Object3D,
    colour: number,
    private readonly innerAlpha = 1,
  ) {
    const material = Object.assign(devourerTissue(colour, 0), OVER_GROUND, { vertexColors: true, innerGlow: 0.6 });
    this.mesh = Object.assign(new Mesh(new RingGeometry(), material), { visible: false, renderOrder: LAYERS.marks });
    parent.add(this.mesh);
  }

  /** Round the place x m along the site's `right` and z along its `forward`. */
  layOut(site: GroundSite, x: number, z: number, inner: number, outer: number): void {
    // Three.js does not free geometry buffers by itself, so the old band is disposed of before its
    // reference is replaced.
    this.mesh.geometry.dispose();
    this.mesh.geometry = groundBand((u, v, lift) => site.point(x + u, z + v, lift), inner, outer, this.innerAlpha);
  }

  show(colour: number, opacity: number): void {
    this.mesh.material.color.setHex(colour);
    this.mesh.material.opacity = opacity;
  }
}
