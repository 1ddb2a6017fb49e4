import type { Body } from 'cannon-es';
import { Matrix4, Quaternion, Vector3 } from 'three';
import { type PointXZ, toTriple } from '../../math/vectors';
import { RAIL_X } from '../flat-world/ground/rail/straight-rail';
import type { FlatGame } from '../runtime/start/flat-game';
import type { RailCrossing } from '../structures/sites/rail-crossings';
import { mountainSlide } from './landmark-members';
import { housesOf } from './structure-members';
import { moveTank, putDown } from './tank-members';

/** Beyond a house's wall, m. */
const HOUSE_VIEW = 23;
const CROSSING_VIEW = 22;
/** A spot keeps so far from the map's edge, over the water and from anything else, m. */
const EDGE = 20;
const DRY = 2;
const ROOM = 6;
/** Bodies so near a set piece take part in what happens to it, m. */
const REGION = 70;
/** What the crew looks from, over the ground, m. */
const EYES = 2.6;
const DROP = 2.2;
const RAIL_ROOM = 12;
/** Least exposure of the target to a shot from the spot. */
const OPEN = 0.7;

/** Finds a place with a good view of something and puts the tank there. */
export function sceneSetups(game: FlatGame) {
  const { terrain, places, player, helicopter, physics, arcade } = game;

  /** Dry, free and level: `level` is the least upward share of the ground's normal. */
  function isGoodSpot(x: number, z: number, level: number): boolean {
    return (
      Math.abs(x) < terrain.half - EDGE &&
      Math.abs(z) < terrain.halfZ - EDGE &&
      terrain.heightWithDeck(x, z) > DRY &&
      terrain.terrainNormal(x, z).y > level &&
      places.isFreeSpot(x, z, ROOM)
    );
  }

  /** The body that the tank is to see of a set piece. */
  function bodyOf(focus: string): Body | undefined {
    switch (focus) {
      case 'mountain':
        return mountainSlide(game)?.support.body;
      case 'rockfall':
        return arcade.slide?.support.body;
      case 'submarine':
        return (arcade.torpedoes.find(({ alive }) => alive) ?? arcade.sub)?.body;
      default:
        return arcade.train?.cars[0]?.body;
    }
  }

  /** Level with the ground, looking at the target. */
  function standFacing(x: number, z: number, target: PointXZ): void {
    const up = terrain.terrainNormal(x, z, new Vector3());
    const heading = Math.atan2(target.x - x, target.z - z);
    const right = new Vector3().crossVectors(up, new Vector3(Math.sin(heading), 0, Math.cos(heading))).normalize();
    const forward = new Vector3().crossVectors(right, up);
    const turn = new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(right, up, forward));
    moveTank(game, x, terrain.heightWithDeck(x, z) + DROP, z, turn);
    player.ty = 0;
    player.elev = 0.05;
  }

  return {
    /** Before the house's +z face, looking at it. */
    focusHouse(index = 0) {
      const house = housesOf(game).filter(({ alive }) => alive)[index];
      if (!house) return null;
      const { g, depth = 0 } = house;
      const spot = new Vector3(0, 0, depth / 2 + HOUSE_VIEW).applyQuaternion(g.quaternion).add(g.position);
      const face = new Vector3(0, 0, 1).applyQuaternion(g.quaternion);
      putDown(game, spot.x, spot.z, Math.atan2(face.x, face.z) + Math.PI);
      player.ty = 0;
      return house.snapshot();
    },

    focusLocation(siteId: string, distance = 55, phase = 0) {
      helicopter.airlift?.stow();
      const site = places.site(siteId);
      if (!site) return null;
      for (const [along, aside] of circles([distance, distance + 18], 24, phase)) {
        const x = site.x + aside;
        const z = site.z + along;
        if (!isGoodSpot(x, z, 0.85)) continue;
        putDown(game, x, z, Math.atan2(site.x - x, site.z - z));
        player.ty = 0;
        places.focusedSiteId = siteId;
        return { site: { ...site }, spot: { x, z, h: terrain.heightWithDeck(x, z) } };
      }
      return null;
    },

    /** In sight of a set piece: "rockfall", "submarine", "train", or the "mountain" with its own rocks. */
    focusArcade(focus = 'rockfall', distance = 35) {
      const isMountain = focus === 'mountain';
      const target = isMountain ? mountainSlide(game)?.support.pos : arcade.pointOf(focus);
      if (!target) return null;
      physics.regions.ensure(target, REGION);
      const body = bodyOf(focus);
      const bearings = focus === 'submarine' ? 96 : 24;
      const eyes = new Vector3();
      for (const [along, aside] of circles([distance, distance + 15, distance + 30], bearings)) {
        const x = target.x + along;
        const z = target.z + aside;
        if (Math.abs(x - RAIL_X) <= RAIL_ROOM || !isGoodSpot(x, z, isMountain ? 0.78 : 0.96)) continue;
        eyes.set(x, terrain.heightWithDeck(x, z) + EYES, z);
        if (!terrain.segmentAboveGround(eyes, target)) continue;
        if (physics.blastExposure(eyes, target, { body, extent: 0.5 }) <= OPEN) continue;
        standFacing(x, z, target);
        if (isMountain) places.focusedSiteId = 'crater';
        else arcade.focus = focus;
        return toTriple(target);
      }
      return null;
    },

    /** Beside the railway, where a road may cross it; `side` −1 or 1 says on which side. */
    focusCrossing(index = 0, side = -1): RailCrossing | null {
      const crossing = places.crossings[index];
      if (!crossing) return null;
      const { x, z, nx, nz } = crossing;
      const [spotX, spotZ] = [x + nx * side * CROSSING_VIEW, z + nz * side * CROSSING_VIEW];
      putDown(game, spotX, spotZ, Math.atan2(-side * nx, -side * nz), terrain.terrainHeight(spotX, spotZ));
      return { ...crossing };
    },
  };
}

/** Points on circles, the first radius first, as cosine and sine parts of the radius. */
function* circles(radii: readonly number[], count: number, phase = 0): Iterable<[along: number, aside: number]> {
  for (const radius of radii) {
    for (let index = 0; index < count; index++) {
      const angle = phase + (index * 2 * Math.PI) / count;
      yield [radius * Math.cos(angle), radius * Math.sin(angle)];
    }
  }
}
