import type { Body } from 'cannon-es';
import type { Point3, Triple } from '../../../math/vectors';
import type { FlightEnvelope } from '../../creature-assets';

export interface WalkRoute {
  mode: 'direct' | 'route' | 'entrance' | 'blocked' | 'yield';
  /** Nodes left on the path. */
  remaining: number;
  waypoint?: Triple;
  waitingFor?: number | null;
}

/** What the movement queries read and write on a creature. */
export interface Walker {
  readonly species: { readonly build: WalkerBuild; readonly flies: boolean };
  readonly pos: Readonly<Point3>;
  readonly yaw: number;
  readonly radius: number;
  readonly body?: Body;
  /** The length of this update's step, m. */
  readonly walkStep?: number;
  readonly rig?: { readonly flightEnvelope?: Readonly<FlightEnvelope> };
  walkBlock?: 'rock' | 'crowd' | null;
  /** Index of the creature that is in the way. */
  waitingFor?: number | null;
  /** A heading round an obstacle, kept until that time of the world's clock. */
  walkDetour?: { yaw: number; until: number } | null;
  walkRoute?: WalkRoute;
}

/** A creature as the others make room for it. */
export interface CrowdMember extends Walker {
  readonly index: number;
  readonly alive: boolean;
  readonly behavior?: string;
  /** Where it is going to land. */
  readonly attackTarget?: Readonly<Point3> | null;
}

/** m */
export interface WalkerBuild {
  halfWidth: number;
  /** The heights at which its way must be free. */
  probes: readonly [number, number];
  lungeHeight: number;
  /** The radius that it needs to be placed as a guard. */
  clearance: number;
}

export const SPIDER_BUILD: WalkerBuild = { halfWidth: 5.25, probes: [2, 5.5], lungeHeight: 4.5, clearance: 3.5 };
export const BRUTE_BUILD: WalkerBuild = { halfWidth: 8.3, probes: [2, 8], lungeHeight: 3, clearance: 5 };

/** The highest step that a walker takes, and how far above it the ground is looked for; m. */
export const HIGHEST_STEP = 2.4;
export const STEP_SEARCH = 2.5;
export const LONGEST_LUNGE = 27; // m
