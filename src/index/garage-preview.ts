import type { AmmoId, RoundSkinId, SkinId, TankClassId } from '../catalogues/ids';
import { SkinTable } from '../catalogues/skins';

/** What the garage shows on its canvas and its paint buttons. */
export interface GaragePreview {
  showTank(model: TankClassId, skin: SkinId): void;
  showRound(ammo: AmmoId, roundSkin: RoundSkinId): void;
  swatch(skin: SkinId): HTMLElement;
}

export function createGaragePreview(): GaragePreview {
  return {
    showTank() {},
    showRound() {},
    swatch(skin) {
      const swatch = document.createElement('i');
      const [paint, accent, dark] = SkinTable[skin].colors;
      swatch.style.background = `linear-gradient(120deg, ${paint} 60%, ${accent} 60% 80%, ${dark} 80%)`;
      return swatch;
    },
  };
}
