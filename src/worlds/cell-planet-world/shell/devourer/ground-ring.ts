import { BufferGeometry, Mesh, type Object3D, RingGeometry, Vector3 } from 'three';
import type { TissueMaterial } from '../../../cell-creatures';
import { devourerTissue, LAYERS } from './devourer-tissue';
import type { GroundSite } from './ground-site';

const SEGMENTS = 48;
/** m above the ground, and between two circles of a wide band: a longer triangle would dive under a hump. */
const LIFT = 0.065;
const BAND = 1.5;

const corner = new Vector3();

/** A mark that follows the ground. */
export class GroundRing {
  readonly mesh: Mesh<BufferGeometry, TissueMaterial>;

  constructor(parent: Object3D, colour: number, opacity: number) {
    const material = devourerTissue(colour, opacity);
    // The drawn ground is coarser than the true one, and would cut holes into the mark.
    Object.assign(material, { polygonOffset: true, polygonOffsetFactor: -4, polygonOffsetUnits: -8, innerGlow: 0.5 });
    this.mesh = Object.assign(new Mesh(new BufferGeometry(), material), { visible: false, renderOrder: LAYERS.marks });
    parent.add(this.mesh);
  }

  /** Round the place x m along the site's `right` and z along its `forward`. */
  layOut(site: GroundSite, x: number, z: number, inner: number, outer: number): void {
    const ring = new RingGeometry(inner, outer, SEGMENTS, Math.ceil((outer - inner) / BAND));
    const positions = ring.getAttribute('position');
    for (let index = 0; index < positions.count; index++) {
      site.point(x + positions.getX(index), z - positions.getY(index), LIFT, corner);
      positions.setXYZ(index, corner.x, corner.y, corner.z);
    }
    ring.computeVertexNormals();
    this.mesh.geometry.dispose();
    this.mesh.geometry = ring;
  }

  show(colour: number, opacity: number): void {
    this.mesh.material.color.setHex(colour);
    this.mesh.material.opacity = opacity;
  }
}
