import type { Body } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import type { Pose } from '../../../engine/contracts/structure-context';
import { BRIDGE_COLOURS, paintInstancedBallast, RING_COLOURS } from '../../../engine/library';
import { attitudeOf } from '../../../math/attitude';
import type { Triple } from '../../../math/vectors';
import type { GlobeHost } from '../world/collaborators';
import { type BlockMesh, FixedBlocks } from './fixed-blocks';
import type { RailRoute } from './rail-route';

export interface RailTrack {
  readonly bodies: readonly Body[];
  /** Sleepers, rails and bridges. */
  readonly meshes: readonly BlockMesh[];
  readonly bridgeParts: number;
}

/** Metres of track in one piece. */
const STEP = 3.2;
/** From the middle to either rail, m. */
const GAUGE = 1.6;
/** Pieces that share a body. */
const BODY_PIECES = 25;
/** Ground this far below the rails is bridged, m. */
const BRIDGED = 2.2;
const PIECES_BETWEEN_PIERS = 3;
/** From the rails down to the underside of a bridge's deck, m. */
const DECK_DEPTH = 1.9;
const SIDES = [-1, 1] as const;

export function buildRail(route: RailRoute, { surface, physics, environment }: GlobeHost): RailTrack {
  const [sleepers, rails, bridges] = [new FixedBlocks(), new FixedBlocks(), new FixedBlocks()];
  const bodies: Body[] = [];
  const intoBody = new Quaternion();
  for (let piece = 0; piece < Math.ceil(route.length / STEP); piece++) {
    const { position, up, right, tangent } = route.at((piece + 0.5) * STEP);
    const quaternion = attitudeOf(up, tangent, new Quaternion());
    if (piece % BODY_PIECES === 0) {
      bodies.push(physics.compound(position, quaternion));
      intoBody.copy(quaternion).invert();
    }
    const body = bodies.at(-1)!;
    const at = (across: number, height: number): Pose => ({
      position: position.clone().addScaledVector(right, across).addScaledVector(up, height),
      quaternion,
    });
    const solid = (pose: Pose, size: Triple): void => {
      const offset = pose.position.clone().sub(body.position).applyQuaternion(intoBody);
      physics.block(body, new Vector3(...size), offset, intoBody.clone().multiply(quaternion));
    };

    sleepers.add(at(0, -0.15), [7.4, 0.5, 3.1], RING_COLOURS.bed);
    for (const side of SIDES) rails.add(at(GAUGE * side, 0.25), [0.45, 0.45, 3.25], RING_COLOURS.rail);
    solid(at(0, -0.35), [8, 0.8, 3.3]);

    const drop = surface.signedDistance(position);
    if (drop <= BRIDGED) continue;
    bridges.add(at(0, -1.2), [9, 1.4, 3.25], BRIDGE_COLOURS.deck);
    for (const side of SIDES) {
      bridges.add(at(4.6 * side, 1.4), [0.4, 3, STEP], BRIDGE_COLOURS.wall);
      if (piece % PIECES_BETWEEN_PIERS !== 0) continue;
      const height = Math.max(2, drop - DECK_DEPTH);
      const pier = at(3.4 * side, -DECK_DEPTH - height / 2);
      bridges.add(pier, [1.5, height, 1.5], BRIDGE_COLOURS.pier);
      solid(pier, [1.5, height, 1.5]);
    }
  }
  const bed = sleepers.mesh('rail-sleepers');
  paintInstancedBallast(bed.material, environment.look.space);
  return { bodies, meshes: [bed, rails.mesh('rail-rails'), bridges.mesh('rail-bridges')], bridgeParts: bridges.count };
}
