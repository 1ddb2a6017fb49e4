import { Vector3 } from 'three';
import { turned } from '../../../../math/attitude';
import { UP } from '../../../../math/axes';
import type { CellPlanet } from '../build-planet';
import { meshBoundsInFrame, soleVertices, verticesBelow } from '../model-vertices';
import { visibleGroundPoint } from './visible-ground';

/** Vertices up to this far above the lowest one are a track's sole, m. */
const SOLE = 0.04;

/** Of each of the player's tracks, in the world. */
export function playerSoles({ player, physics }: CellPlanet): Vector3[][] {
  return soleVertices(player.t, physics.soleLocalY + SOLE);
}

/** A belt rides on its links, so its own sole lies higher than the tank's. */
function beltSoles({ player }: CellPlanet): Vector3[][] {
  const { g, trackBelts } = player.t;
  return trackBelts.map(({ belt }) => verticesBelow(g, [belt], meshBoundsInFrame(g, [belt]).min.y + SOLE));
}

/** How the drawn tracks stand on the true ground and on the drawn one; gaps in m. */
export function trackSupport(planet: CellPlanet) {
  const { physics } = planet;
  const { position, quaternion } = physics.tank;
  const soles = { belt: beltSoles(planet), all: playerSoles(planet) };
  const trueGap = (vertex: Vector3) => physics.groundDistance(vertex);
  const seenGap = (vertex: Vector3) => vertex.length() - (visibleGroundPoint(planet, vertex)?.length() ?? -Infinity);
  const least = (of: 'belt' | 'all', gap: typeof trueGap) => soles[of].map((sole) => Math.min(...sole.map(gap)));
  const hullUp = turned(UP, quaternion, new Vector3());
  return {
    belts: least('belt', trueGap),
    visualBelts: least('belt', seenGap),
    shoes: least('all', trueGap),
    visualShoes: least('all', seenGap),
    radialAlignment: hullUp.dot(physics.upAt(position)),
    terrainAlignment: hullUp.dot(physics.normalTerrain(position)),
    wheels: physics.state().wheels,
    colliders: physics.terrainColliders.state(),
  };
}
