import { type Triple, toTriple } from '../../math/vectors';
import type { FlatGame } from '../runtime/start/flat-game';
import { createGlobeProfile } from './globe-profile';
import { fixedCamera, inspectedWorlds } from './inspected-worlds';

export function globeMembers(game: FlatGame) {
  const { layers } = game;
  const worlds = inspectedWorlds(layers);
  return {
    globeState: () => worlds.globe?.state() ?? null,
    globeSupport: () => worlds.globe?.support?.() ?? null,

    globePoint(siteId: string, x = 0, z = 0, lift = 0) {
      return worlds.globe ? toTriple(worlds.globe.surface.site(siteId).point(x, z, lift)) : null;
    },

    globeProfile: createGlobeProfile(game),

    globeApocalypse: () => worlds.globe?.content.startApocalypse(),
    globeActivity: (id: string) => worlds.globe?.activities?.start(id) ?? false,
    globeAimAt: (point: Triple) => (layers.isAt('globe') && worlds.globe?.aimAt?.(point)) || false,

    globeInspect(position: Triple | null = null, target: Triple | null = null) {
      if (worlds.globe) worlds.globe.inspection = fixedCamera(position, target);
    },
  };
}
