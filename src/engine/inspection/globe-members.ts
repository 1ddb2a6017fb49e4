import { type Triple, toTriple } from '../../math/vectors';
import type { FlatGame } from '../runtime/start/flat-game';
import { fixedCamera } from './fixed-camera';
import { createGlobeProfile } from './globe-profile';

export function globeMembers(game: FlatGame) {
  const { layers } = game;
  return {
    globeState: () => layers.globe?.state() ?? null,
    globeSupport: () => layers.globe?.support() ?? null,

    globePoint(siteId: string, x = 0, z = 0, lift = 0) {
      return layers.globe ? toTriple(layers.globe.surface.site(siteId).point(x, z, lift)) : null;
    },

    globeProfile: createGlobeProfile(game),

    globeApocalypse: () => layers.globe?.content.startApocalypse(),
    globeActivity: (id: string) => layers.globe?.activities.start(id) ?? false,
    globeAimAt: (point: Triple) => layers.at('globe')?.aimAt(point) ?? false,

    globeInspect(position: Triple | null = null, target: Triple | null = null) {
      if (layers.globe) layers.globe.inspection = fixedCamera(position, target);
    },
  };
}
