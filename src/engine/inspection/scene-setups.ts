import { Vector3 } from 'three';
import type { FlatGame } from '../runtime/start/flat-game';
import { housesOf } from './structure-members';
import { putDown } from './tank-members';

/** Beyond a house's wall, m. */
const HOUSE_VIEW = 23;
const BEARINGS = 24;
const FARTHER = 18; // m
const EDGE = 20; // m
const DRY = 2; // m
/** Upward share of the ground's normal. */
const LEVEL = 0.85;
const ROOM = 6; // m

/** Finds a place with a good view of something and puts the tank there. */
export function sceneSetups(game: FlatGame) {
  const { terrain, places, player, helicopter } = game;
  return {
    /** Before the house's +z face, looking at it. */
    focusHouse(index = 0) {
      const house = housesOf(game).filter(({ alive }) => alive)[index];
      if (!house) return null;
      const { g, depth = 0 } = house;
      const spot = new Vector3(0, 0, depth / 2 + HOUSE_VIEW).applyQuaternion(g.quaternion).add(g.position);
      const facing = new Vector3(0, 0, 1).applyQuaternion(g.quaternion);
      putDown(game, spot.x, spot.z, Math.atan2(facing.x, facing.z) + Math.PI);
      player.ty = 0;
      return house.snapshot();
    },

    /** On dry, level and free ground round a named place, looking at it. */
    focusLocation(siteId: string, distance = 55, phase = 0) {
      helicopter.airlift?.stow();
      const site = places.site(siteId);
      if (!site) return null;
      for (const radius of [distance, distance + FARTHER]) {
        for (let bearing = 0; bearing < BEARINGS; bearing++) {
          const angle = phase + (bearing * 2 * Math.PI) / BEARINGS;
          const x = site.x + radius * Math.sin(angle);
          const z = site.z + radius * Math.cos(angle);
          const h = terrain.heightWithDeck(x, z);
          const isGood =
            Math.abs(x) < terrain.half - EDGE &&
            Math.abs(z) < terrain.halfZ - EDGE &&
            h > DRY &&
            terrain.terrainNormal(x, z).y > LEVEL &&
            places.isFreeSpot(x, z, ROOM);
          if (!isGood) continue;
          putDown(game, x, z, Math.atan2(site.x - x, site.z - z));
          player.ty = 0;
          places.focusedSiteId = siteId;
          return { site: { ...site }, spot: { x, z, h } };
        }
      }
      return null;
    },
  };
}
