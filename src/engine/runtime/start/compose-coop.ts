import { surveyOf } from '../../flat-world/sites/map-survey';
import { gradeTerrain } from '../../flat-world/sites/terrain-grading';
import { ChickenCoop } from '../../structures/flock/chicken-coop';
import { findCoopSite } from '../../structures/flock/coop-site';
import type { FlatGame } from './flat-game';

const ROOM = 8; // m
const YARD = { radius: 5.5, feather: 4 };
/** The ground is levelled a little below the site, and the coop stands just clear of it, m. */
const SUNK = 0.04;
const CLEAR = 0.025;

/** The chicken coop, near the first village or house that has room for it. */
export function composeCoop(game: FlatGame): void {
  const { session, terrain, places, registry, player, recording, contexts } = game;
  const site = findCoopSite({
    ...surveyOf(terrain, places),
    profile: session.contentProfile,
    anchors: [...places.villages, ...registry.entities.filter(({ kind }) => kind === 'house').map(({ pos }) => pos)],
    player: player.pos,
  });
  places.reserve({ x: site.x, z: site.z, r: ROOM });
  gradeTerrain(terrain, places, site.x, site.z, site.y - SUNK, YARD.radius, { feather: YARD.feather });
  site.y = terrain.terrainHeight(site.x, site.z) + CLEAR;
  places.sites.push(site);
  const options = { seed: session.seed, half: terrain.half, halfZ: terrain.halfZ };
  const args = { site: { ...site }, options };
  game.coop = recording.recordFactory('ChickenCoop', args, new ChickenCoop(contexts.coop(), site, options));
  places.landmarks.push(game.coop);
}
