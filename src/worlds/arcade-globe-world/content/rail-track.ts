import type { Body } from 'cannon-es';
import { InstancedBufferAttribute, Quaternion, Vector3 } from 'three';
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

type PieceFrame = Record<'position' | 'up' | 'right' | 'tangent', Vector3>;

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
const SLAB = { width: 7.4, length: 3.1 };
/** So far a slab or rail reaches past the joint with its neighbour, m. */
const OVERLAP = 0.04;
const SIDES = [-1, 1] as const;

export function buildRail(route: RailRoute, { surface, physics, environment }: GlobeHost): RailTrack {
  const [sleepers, rails, bridges] = [new FixedBlocks(), new FixedBlocks(), new FixedBlocks()];
  const bodies: Body[] = [];
  const slabEnds: number[] = [];
  const intoBody = new Quaternion();
  const frames = Array.from({ length: Math.ceil(route.length / STEP) }, (_, piece): PieceFrame => {
    const { position, up, right, tangent } = route.at((piece + 0.5) * STEP);
    return { position: position.clone(), up: up.clone(), right: right.clone(), tangent: tangent.clone() };
  });
  for (const [piece, frame] of frames.entries()) {
    const { position, up, right, tangent } = frame;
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

    const toJoint = (end: number, across: number): number =>
      reachToJoint(at(across, 0).position, frame, frames.at((piece + end) % frames.length)!);
    sleepers.add(at(0, -0.15), [SLAB.width, 0.5, SLAB.length], RING_COLOURS.bed);
    for (const end of SIDES) {
      for (const side of SIDES) slabEnds.push(end * (toJoint(end, (side * SLAB.width) / 2) / SLAB.length - 0.5));
    }
    for (const side of SIDES) {
      const length = Math.max(3.25, ...SIDES.map((end) => 2 * toJoint(end, GAUGE * side)));
      rails.add(at(GAUGE * side, 0.25), [0.45, 0.45, length], RING_COLOURS.rail);
    }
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
  bed.geometry.setAttribute('slabEnds', new InstancedBufferAttribute(new Float32Array(slabEnds), 4));
  paintInstancedBallast(bed.material, environment.look.space);
  return { bodies, meshes: [bed, rails.mesh('rail-rails'), bridges.mesh('rail-bridges')], bridgeParts: bridges.count };
}

/** Square ends would gape on the outside of a bend: a piece reaches from a point of it to the plane halfway to the next, m. */
function reachToJoint(from: Vector3, { position, tangent }: PieceFrame, next: PieceFrame): number {
  const facing = next.tangent.clone().add(tangent);
  const joint = next.position.clone().lerp(position, 0.5).sub(from);
  return Math.abs(joint.dot(facing) / tangent.dot(facing)) + OVERLAP;
}
