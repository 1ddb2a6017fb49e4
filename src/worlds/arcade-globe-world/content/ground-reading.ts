import type { Vector3 } from 'three';
import { BARE_GROUND, GROUND_KINDS, GROUND_MATERIALS, MUD_KINDS } from '../../../engine/library';
import type { GlobeSurface } from '../ground/globe-surface';

const OFF_THE_MAP = { kind: 'none', disturbed: false, grip: 1, drag: 0 };

/** The captured ground under a point, with the water or mud that lies on it. */
export function readGround(surface: GlobeSurface, point: Vector3) {
  const water = surface.waterAt(point);
  const { x, z, inside } = surface.sourceCoordinates(water.normal);
  const isOnMap = inside && x !== null && z !== null;
  const { kind, disturbed, grip, drag } = isOnMap ? surface.originalWorld.terrain.sampleGround(x, z) : OFF_THE_MAP;
  const mud = water.kind === 'dry' || water.kind === 'river' ? undefined : MUD_KINDS[water.kind];
  const name = water.liquid ? (mud?.name ?? 'ВОДА') : disturbed ? BARE_GROUND : groundName(kind);
  return Object.assign(water, { disturbed, grip, drag, name, viscosity: mud?.viscosity ?? 0 });
}

function groundName(captured: string | number): string {
  const kind = GROUND_KINDS.find((known) => known === captured);
  return kind ? GROUND_MATERIALS[kind].name : 'ЗЕМЛЯ';
}
