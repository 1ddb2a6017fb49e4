import type { BufferGeometry, Color, Material, Mesh } from 'three';
import { getOrMake } from '../../../math/maps';
import type { Triple } from '../../../math/vectors';
import { type CapturedDetail, captureDetails } from '../../../models/details/detail-boxes';
import type { CapturedMaterial, CapturedMaterials, SnapshotCatalogue } from '../../contracts/original-world';

/**
 * Lends out the geometries and materials of the flat map by name. They are numbered in the order in which the capture
 * meets them, so the same map gives them the same names.
 */
export class SourceCatalogue {
  private readonly geometries = new Map<BufferGeometry, string>();
  private readonly materials = new Map<Material, CapturedMaterial>();
  private readonly geometryOf = new Map<string, BufferGeometry>();
  private readonly materialOf = new Map<string, Material>();
  private readonly detailsOf = new WeakMap<Mesh, readonly CapturedDetail[]>();

  readonly geometryRef = (geometry: BufferGeometry): string => {
    if (!geometry?.isBufferGeometry) throw new Error('Source geometry must be a real BufferGeometry');
    const ref = getOrMake(this.geometries, geometry, () => `geometry-${this.geometries.size}`);
    this.geometryOf.set(ref, geometry);
    return ref;
  };

  material(material: Material | readonly Material[]): CapturedMaterials {
    if (Array.isArray(material)) return material.map((one: Material) => this.oneMaterial(one));
    return this.oneMaterial(material as Material);
  }

  /** A vehicle's piece is met as a part, as a node and as a fitting: its boxes are written down once. */
  details(mesh: Mesh): readonly CapturedDetail[] {
    return getOrMake(this.detailsOf, mesh, () => captureDetails(mesh));
  }

  findGeometry(ref: string): BufferGeometry {
    const geometry = this.geometryOf.get(ref);
    if (!geometry) throw new Error(`Unknown original geometry: ${ref}`);
    return geometry;
  }

  findMaterial(ref: string): Material {
    const material = this.materialOf.get(ref);
    if (!material) throw new Error(`Unknown original material: ${ref}`);
    return material;
  }

  state(): SnapshotCatalogue {
    return {
      geometries: this.geometries.size,
      materials: this.materials.size,
      ownership: 'borrowed-canonical-read-only',
    };
  }

  private oneMaterial(material: Material): CapturedMaterial {
    const { type, opacity, transparent, side, vertexColors } = material;
    const { color } = material as Material & { color?: Color };
    const record = getOrMake(this.materials, material, () => ({
      ref: `material-${this.materials.size}`,
      type,
      color: color ? (color.toArray() as Triple) : null,
      opacity,
      transparent,
      side,
      vertexColors,
    }));
    this.materialOf.set(record.ref, material);
    return record;
  }
}
