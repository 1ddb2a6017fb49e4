import { ConeGeometry, CylinderGeometry, Quaternion, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import type { Triple } from '../../../math/vectors';
import type { DestructibleStructure } from '../model/destructible-structure';
import { addConvexPart, convexPiece } from './convex-parts';

const cylinder = new CylinderGeometry(0.5, 0.5, 1, 12);
const cone = new ConeGeometry(0.5, 1, 12);
const PANELS = 6;
const ENGINES = 9;

/**
 * Stages on top of one another, each behind six panels, with nine engines below and a fairing on top. Lengths in m; the
 * first stage's foot stands at `bottom`, and `upper` is the last one. Returns the ids that a rocket keeps.
 */
export function buildRocketParts(
  rocket: DestructibleStructure,
  { radius = 2.25, bottom = 2, stageHeight = 6, stages: count = 6, upper = 13 } = {},
) {
  const panel = skinPiece(radius);
  panel.size[1] = stageHeight - 0.08;
  const stages: number[] = [];
  const skin: number[] = [];
  for (let stage = 0; stage < count; stage++) {
    const y = bottom + stageHeight * (stage + 0.5);
    const below = stages.at(-1);
    const core = rocket.part(0x536a6a, [0.65 * radius, stageHeight, 0.65 * radius], [0, y, 0], {
      geometry: cylinder,
      tag: stage === 0 ? 'core' : 'stage',
      hp: 95,
      supports: below === undefined ? undefined : [below],
    });
    const supports = [core];
    for (let k = 0; k < PANELS; k++) {
      const id = addConvexPart(rocket, stage % 2 ? 0xe0e2d6 : 0xe9e5d8, panel, {
        position: new Vector3(0, y, 0),
        quaternion: new Quaternion().setFromAxisAngle(UP, (k * Math.PI) / 3),
        tag: 'skinPanel',
        hp: 32,
        supports,
      });
      skin.push(id);
    }
    const ring = 2 * radius + 0.08;
    rocket.part(0x374c4f, [ring, 0.22, ring], [0, bottom + stageHeight * stage, 0], {
      geometry: cylinder,
      tag: 'interstage',
      hp: 45,
      supports,
    });
    for (const side of [-1, 1]) {
      rocket.part(0x526567, [0.12, stageHeight - 0.1, 0.22], [side * (radius + 0.04), y, 0], {
        tag: 'pipe',
        hp: 18,
        supports,
        collide: false,
      });
    }
    stages.push(core);
  }

  const top = bottom + stageHeight * count;
  const last = rocket.part(0xe0e2d6, [1.95 * radius, upper, 1.95 * radius], [0, top + upper / 2, 0], {
    geometry: cylinder,
    tag: 'upper',
    hp: 95,
    supports: stages.slice(-1),
  });
  rocket.part(0xe6e5d9, [2 * radius, Math.max(3, 3 * radius), 2 * radius], [0, top + upper + 1.5 * radius, 0], {
    geometry: cone,
    tag: 'fairing',
    hp: 60,
    supports: [last],
  });
  return { stages, core: stages[0]!, engines: mountEngines(rocket, radius, bottom, stages.slice(0, 1)), skin };
}

/** Eight in a ring and one in the middle. */
function mountEngines(
  rocket: DestructibleStructure,
  radius: number,
  bottom: number,
  supports: readonly number[],
): number[] {
  return Array.from({ length: ENGINES }, (_, k) => {
    const reach = k < ENGINES - 1 ? 0.58 * radius : 0;
    const turn = (k * Math.PI) / 4;
    const position: Triple = [Math.sin(turn) * reach, bottom - 0.7, Math.cos(turn) * reach];
    return rocket.part(0x344746, [0.32 * radius, 1.6, 0.32 * radius], position, {
      geometry: cone,
      tag: 'engine',
      hp: 26,
      supports,
    });
  });
}

/** A sixth of the outer skin, one unit high. */
function skinPiece(radius: number) {
  const half = Math.PI / 6 - 0.012;
  const inner = radius - 0.16;
  const corners = (y: number): Triple[] =>
    [
      [-half, inner],
      [-half, radius],
      [half, radius],
      [half, inner],
    ].map(([angle = 0, reach = 0]) => [Math.sin(angle) * reach, y, Math.cos(angle) * reach]);
  return convexPiece(
    [...corners(-0.5), ...corners(0.5)],
    [
      [0, 1, 2, 3],
      [4, 7, 6, 5],
      [0, 4, 5, 1],
      [1, 5, 6, 2],
      [2, 6, 7, 3],
      [3, 7, 4, 0],
    ],
  );
}
