import { type Color, FrontSide, Material, MeshLambertMaterial, type MeshStandardMaterial, ShaderMaterial } from 'three';
import type { TankPaint } from '../../models/tanks/tank-paint';
import { type Finish, FinishedMaterial } from '../structures/model/finished-material';
import { isPlainDiffuse, structureMaterial } from '../structures/model/structure-geometry';

const isGrey = ({ r, g, b }: Color, level: number): boolean => r === level && g === level && b === level;

/** Whether meshes that share this very material may be drawn as instances of it. */
export function isBatchable(material: Material | Material[]): material is Material {
  if (Array.isArray(material) || material.transparent || !material.visible || !material.depthWrite) return false;
  const isStock =
    !(material instanceof ShaderMaterial) && material.onBeforeCompile === Material.prototype.onBeforeCompile;
  return isStock || material.userData.batchable === true;
}

const twins = new WeakMap<Material, Material>();

/**
 * The same material under a second identity: every property is read from the first. The renderer keeps one current
 * program for each, and works it out anew whenever a single mesh and a batch of one material take turns.
 */
export function instancedTwin(material: Material): Material {
  const known = twins.get(material);
  if (known) return known;
  const twin: Material = Object.create(material, {
    id: { value: new Material().id },
    _listeners: { value: {}, writable: true },
  });
  twins.set(material, twin);
  material.addEventListener('dispose', () => twin.dispose());
  return twin;
}

/** White stand-ins for the materials that differ in nothing but their colour or their skin. */
export class BatchMaterials {
  readonly matte = new MeshLambertMaterial({ flatShading: true });
  private readonly finishes: Partial<Record<Finish, Material>> = {};

  constructor(private readonly paint: Pick<TankPaint, 'allSkins'>) {}

  /** Asked for every frame: a material may begin to glow or fade. Undefined when only itself will do. */
  standInFor(material: Material | Material[]): Material | undefined {
    if (Array.isArray(material) || material.transparent || !material.visible) return undefined;
    if (isMatte(material)) return this.matte;
    if (material instanceof FinishedMaterial && material.side === FrontSide) return this.whiteOf(material);
    if (material.userData.fleetSkin === undefined || material.side !== FrontSide) return undefined;
    const { emissive } = material as MeshStandardMaterial;
    return isGrey(emissive, 0) ? this.paint.allSkins().material : undefined;
  }

  /** What a copy brings to its stand-in, to be read at once. */
  tintOf(material: Material): Color {
    const { color } = material as MeshLambertMaterial;
    const skin: string | undefined = material.userData.fleetSkin;
    return skin === undefined ? color : this.paint.allSkins().tintFor(skin, color);
  }

  private whiteOf({ finish }: FinishedMaterial): Material {
    this.finishes[finish] ??= structureMaterial(0xffffff, false, finish);
    return this.finishes[finish];
  }
}

function isMatte(material: Material): boolean {
  return (
    isPlainDiffuse(material) &&
    material.flatShading &&
    material.side === FrontSide &&
    !material.vertexColors &&
    !material.polygonOffset &&
    isGrey(material.emissive, 0) &&
    material.onBeforeCompile === Material.prototype.onBeforeCompile
  );
}
