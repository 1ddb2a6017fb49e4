import { Quaternion, Vector3 } from 'three';
import { attitudeOf } from '../../../../math/attitude';
import { UP } from '../../../../math/axes';
import { clamp, smoothBetween } from '../../../../math/scalars';
import { copyPoint, copyRotation, type Triple, toTriple } from '../../../../math/vectors';
import type { PlanetGround } from '../../../planet-trajectory';
import { arcBetween } from '../../surface/arcs';
import type { ColliderDescriptor, VectorLike } from '../../surface/colliders/collider-descriptor';
import { STREAM_AXIS, STREAM_FORWARD, streamDirection, streamFlow } from '../currents/stream-circle';
import { BELLY_DEPTH } from './carrier-shape';

export interface RouteOptions {
  /** m/s at the planet's base radius; a deck is higher up, and faster. */
  readonly speed?: number;
  /** m between neighbours. */
  readonly spacing?: number;
  /** Of the first carrier at time 0, rad from the north pole. */
  readonly startPhase?: number;
  /** m */
  readonly deckAltitude?: number;
}

type RouteGround = Pick<PlanetGround, 'radius' | 'center' | 'h'>;

export interface CarrierPose {
  readonly position: Vector3;
  readonly normal: Vector3;
  readonly forward: Vector3;
  readonly right: Vector3;
  readonly quaternion: Quaternion;
  /** Of the deck over the base radius, m. */
  height: number;
}

/** How near a carrier's belly comes to what lies under the whole route, m. */
interface ClearanceReport {
  readonly samples: number;
  readonly minBellyToTerrain: number;
  /** Null where the route passes over no roof. */
  readonly minBellyToNearbyRoof: number | null;
  readonly maximumDeckHeight: number;
  readonly roofCaps: number;
  readonly method: string;
}

/** m: the deck's height over a roof, the carrier's own reach, and the way over which the route comes down again. */
const OVER_ROOFS = { height: 15, envelope: 18, ramp: 75 };
const SURVEY_SAMPLES = 1024;
const SIGNS = [-1, 1];

export function emptyCarrierPose(): CarrierPose {
  const [position, normal, forward, right] = [new Vector3(), new Vector3(), new Vector3(), new Vector3()];
  return { position, normal, forward, right, quaternion: new Quaternion(), height: 0 };
}

function cornersOf(descriptor: ColliderDescriptor): readonly VectorLike[] {
  switch (descriptor.type) {
    case 'convex':
      return descriptor.vertices;
    case 'box': {
      const { x, y, z } = copyPoint(descriptor.halfExtents, new Vector3());
      return SIGNS.flatMap((a) => SIGNS.flatMap((b) => SIGNS.map((c): Triple => [a * x, b * y, c * z])));
    }
    case 'sphere':
      return SIGNS.flatMap((sign) =>
        [0, 1, 2].map((axis) => new Vector3().setComponent(axis, sign * descriptor.radius)),
      );
    default:
      return [];
  }
}

/**
 * The solid things that the route rises over. Lengths in m of arc from the middle of each; `roof` is over the base
 * radius.
 */
function buildRoofCaps(descriptors: readonly ColliderDescriptor[], { radius, center }: RouteGround) {
  return descriptors.flatMap((descriptor) => {
    const middle = copyPoint(descriptor.position, new Vector3()).sub(center);
    const turn = copyRotation(descriptor.quaternion ?? [0, 0, 0, 1], new Quaternion());
    const corners = cornersOf(descriptor).map((at) => copyPoint(at, new Vector3()).applyQuaternion(turn).add(middle));
    if (corners.length === 0) return [];
    const normal = middle.normalize();
    const roof = Math.max(...corners.map((corner) => corner.length())) - radius;
    const footprint = Math.max(...corners.map((corner) => arcBetween(corner.normalize(), normal, radius)));
    const core = footprint + OVER_ROOFS.envelope;
    const outer = core + OVER_ROOFS.ramp;
    return [{ id: descriptor.id, normal, roof, core, outer, cosOuter: Math.cos(outer / radius) }];
  });
}

/** Where the carriers are at any time: above the stream, clear of the ground and of what stood there at the start. */
export class CarrierRoute {
  readonly speed: number;
  readonly spacing: number;
  readonly startPhase: number;
  readonly deckAltitude: number;
  readonly roofCaps: ReturnType<typeof buildRoofCaps>;
  private clearance?: ClearanceReport;

  constructor(
    private readonly ground: RouteGround,
    obstacles: readonly ColliderDescriptor[],
    { speed = 8, spacing = 45, startPhase = 0.1, deckAltitude = 24 }: RouteOptions = {},
  ) {
    this.speed = clamp(speed, 0.1, 20);
    this.spacing = Math.max(35, spacing);
    this.startPhase = startPhase;
    this.deckAltitude = Math.max(18, deckAltitude);
    this.roofCaps = buildRoofCaps(obstacles, ground);
  }

  /** Of the carrier at this place in the line, rad. */
  phaseOf(index: number, time: number): number {
    return this.startPhase + (time * this.speed - index * this.spacing) / this.ground.radius;
  }

  /** Of a deck over the base radius, m. */
  heightAt(direction: Vector3): number {
    const { ground, roofCaps } = this;
    const plain = ground.h(direction) + this.deckAltitude;
    let rise = 0;
    for (let index = 0; index < roofCaps.length; index++) {
      const { normal, roof, core, outer, cosOuter } = roofCaps[index]!;
      if (direction.dot(normal) <= cosOuter) continue;
      const nearness = 1 - smoothBetween(core, outer, arcBetween(direction, normal, ground.radius));
      rise = Math.max(rise, (roof + OVER_ROOFS.height - plain) * nearness);
    }
    return plain + rise;
  }

  poseAt(phase: number, out = emptyCarrierPose()): CarrierPose {
    const { position, normal, forward, right, quaternion } = out;
    right.crossVectors(streamDirection(phase, normal), streamFlow(normal, forward));
    out.height = this.heightAt(normal);
    position.copy(this.ground.center).addScaledVector(normal, this.ground.radius + out.height);
    attitudeOf(normal, forward, quaternion);
    return out;
  }

  measureClearance(): ClearanceReport {
    const { ground, roofCaps } = this;
    const direction = new Vector3();
    const overGround: number[] = [];
    const overRoofs: number[] = [];
    const decks: number[] = [];
    for (let sample = 0; sample < SURVEY_SAMPLES; sample++) {
      const deck = this.heightAt(streamDirection((2 * Math.PI * sample) / SURVEY_SAMPLES, direction));
      decks.push(deck);
      overGround.push(deck - BELLY_DEPTH - ground.h(direction));
      const below = roofCaps.filter(({ normal, core }) => arcBetween(direction, normal, ground.radius) < core);
      if (below.length > 0) overRoofs.push(deck - BELLY_DEPTH - Math.max(...below.map(({ roof }) => roof)));
    }
    return {
      samples: SURVEY_SAMPLES,
      minBellyToTerrain: Math.min(...overGround),
      minBellyToNearbyRoof: overRoofs.length > 0 ? Math.min(...overRoofs) : null,
      maximumDeckHeight: Math.max(...decks),
      roofCaps: roofCaps.length,
      method: 'whole great-circle; actual descriptor radial roof/footprint +18m carrier envelope',
    };
  }

  state() {
    const { speed, spacing, startPhase, deckAltitude } = this;
    const { radius } = this.ground;
    const length = 2 * Math.PI * radius;
    // Only inspection asks for it, so the first entry need not wait for it.
    this.clearance ??= this.measureClearance();
    return {
      ...{ radius, speed, spacing, startPhase, length, deckAltitude },
      originNormal: toTriple(UP),
      tangent: toTriple(STREAM_FORWARD),
      axis: toTriple(STREAM_AXIS),
      period: length / speed,
      clearance: { ...this.clearance },
    };
  }
}
