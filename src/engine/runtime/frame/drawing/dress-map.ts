import type { FlatGame } from '../../start/flat-game';

/**
 * What only the eye needs of the finished map: the land's pictures and cuts, sown fields, far shadows, and details where
 * the camera stands. Made in the first frame: the driver is still linking shaders then, and the menu is ready sooner.
 */
export function dressMap({ stage, drawer, registry, openGround, groundLook, tiles, flora, culling }: FlatGame): void {
  groundLook.land.takeAll();
  tiles.cut();
  flora.sowFields(
    registry.entities.filter(({ kind }) => kind === 'house').map(({ pos }) => pos),
    (x, z) => !openGround.isCovered(x, z) && !openGround.isClearing(x, z),
  );
  culling.refresh();
  drawer.sendShaders(stage.renderer, stage.camera);
}
