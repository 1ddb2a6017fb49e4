import { BufferAttribute, BufferGeometry, Mesh, type Object3D, Vector3 } from 'three';
import { type CellBodyRig, listOf, MITOCHONDRIA } from '../../../cell-creatures';
import { FallingCellPart, type PartKind } from './cell-part';

const SECTORS_AROUND = 6;
/** Cosine of the angle from a sector's aim point within which the studs go with it. */
const STUDS_WITHIN = 0.85;
/** Layers of what the camera draws, and of what is only there to be hit. */
const DRAWN = 1;
const UNDRAWN = 0;

/** The corners of the triangles in each sector: six round the lower half, six round the upper. */
function sortIntoSectors(skin: BufferGeometry): number[][] {
  const sectors = listOf<number[]>(2 * SECTORS_AROUND, () => []);
  const places = skin.getAttribute('position');
  const corner = new Vector3();
  for (let first = 0; first < (skin.index ?? places).count; first += 3) {
    const face = listOf(3, (next) => skin.index?.getX(first + next) ?? first + next);
    const { x, y, z } = face.reduce((sum, at) => sum.add(corner.fromBufferAttribute(places, at)), new Vector3());
    const around = Math.floor(((Math.atan2(z, x) + Math.PI) / (2 * Math.PI)) * SECTORS_AROUND);
    sectors[(y < 0 ? 0 : SECTORS_AROUND) + Math.min(SECTORS_AROUND - 1, around)]!.push(...face);
  }
  return sectors;
}

function cutOut(skin: BufferGeometry, corners: readonly number[]): BufferGeometry {
  const sector = new BufferGeometry();
  for (const [name, source] of Object.entries(skin.attributes)) {
    const { itemSize } = source;
    const values = corners.flatMap((corner) => listOf(itemSize, (part) => source.getComponent(corner, part)));
    sector.setAttribute(name, new BufferAttribute(new Float32Array(values), itemSize));
  }
  return sector;
}

/**
 * Takes a cell's rig apart into what can be shot off. The envelope's skin is cut into twelve sectors that breathe with it;
 * until one of them is lost the skin is drawn whole, in one call in place of twelve.
 */
export class CellAnatomy {
  readonly parts: readonly FallingCellPart[];
  private readonly skin: BufferGeometry;
  private readonly sectors: Mesh[];

  constructor(
    private readonly rig: CellBodyRig,
    cellId: string,
  ) {
    const { envelope } = rig;
    this.skin = envelope.geometry;
    this.sectors = sortIntoSectors(this.skin).map((corners, index) => {
      const sector = new Mesh(cutOut(this.skin, corners), envelope.material);
      sector.name = `${cellId}-membrane-sector-${index}`;
      sector.renderOrder = envelope.renderOrder;
      sector.layers.mask = UNDRAWN;
      return sector;
    });
    envelope.add(...this.sectors);
    rig.group.updateWorldMatrix(true, true);
    const part = (localId: string, kind: PartKind, root: Object3D) => new FallingCellPart(cellId, localId, kind, root);
    this.parts = [
      ...this.sectors.map((sector, index) => part(`membrane-${index}`, 'membrane', sector)),
      part('nucleus-skin', 'nuclear-envelope', rig.nucleusSkin),
      part('nucleolus', 'nucleolus', rig.nucleolus),
      part('dna', 'dna', rig.dna.group),
      ...rig.organelles.map((root, at) =>
        part(`organelle-${at}`, at < MITOCHONDRIA ? 'mitochondrion' : 'vesicle', root),
      ),
      ...rig.reticulum.map((tube, index) => part(`reticulum-${index}`, 'reticulum', tube)),
    ];
  }

  /** The other sectors stay; the studs of this one would be left hanging in the air. */
  loseSector(sector: FallingCellPart): void {
    const { group, studs, envelope } = this.rig;
    if (envelope.geometry === this.skin) {
      envelope.geometry = new BufferGeometry().setFromPoints([]);
      for (const { layers } of this.sectors) layers.mask = DRAWN;
    }
    const towards = group.worldToLocal(sector.aimPoint()).normalize();
    for (const stud of studs) {
      if (stud.position.dot(towards) > STUDS_WITHIN * stud.position.length()) stud.visible = false;
    }
  }

  dispose(): void {
    for (const sector of this.sectors) sector.removeFromParent().geometry.dispose();
    this.rig.envelope.geometry = this.skin;
  }
}
