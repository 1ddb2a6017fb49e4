import { Mesh, type Object3D, type PerspectiveCamera, type Texture } from 'three';
import { AmmoTable } from '../../../catalogues/ammunition';
import { EnemyTierTable } from '../../../catalogues/enemy-tiers';
import type { SceneRenderer } from '../../../engine/contracts/engine-host';
import { buildBombModel, buildSupplyCrate, looseIce } from '../../../engine/library';
import { buildBomberModel } from '../../../models/fleet/bomber-model';
import type { GlobeHost } from '../world/collaborators';

export interface WarmUpReport {
  shaderClasses: string[];
  textures: number;
}

/** Compiles all that comes later, so that nothing does in the first wave. The effects stand in the scene already. */
export async function warmUp(
  { ctx, drawer }: GlobeHost,
  renderer: SceneRenderer,
  camera: PerspectiveCamera,
): Promise<WarmUpReport> {
  const { kit, forms, roundModels } = ctx.supplies;
  const samples: Object3D[] = [
    ...Object.keys(AmmoTable).map((id) => roundModels.buildRoundModel(id, ctx.roundSkin)),
    roundModels.buildRoundModel('ap', 'factory'),
    ...EnemyTierTable.map(({ model }) => ctx.makeEnemyTank({ model, skin: 'zebra' }).root),
    buildBomberModel(kit, forms).g,
    buildBombModel(kit),
    buildSupplyCrate(kit, 'REPAIR'),
    looseIce(),
  ];
  await drawer.warmup(renderer, camera, samples);
  const maps = new Set<Texture>();
  for (const sample of samples) {
    sample.traverse((node) => {
      if (node instanceof Mesh && node.material.map) maps.add(node.material.map);
    });
  }
  return { shaderClasses: ['physical-textured', 'physical-solid', 'sprite'], textures: maps.size };
}
