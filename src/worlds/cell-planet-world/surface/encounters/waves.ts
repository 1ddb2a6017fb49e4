import { Vector3 } from 'three';
import type { SphericalSurface, SurfaceFrame } from '../../../../engine/contracts/spherical-surface';
import type { Point3 } from '../../../../math/vectors';
import { surfaceFrame } from '../../../planet-trajectory';
import { arcStep, levelHeading } from '../arcs';
import type { BioActorKind } from './specs';

/** By its direction from the planet's centre, or else by a point. */
type Place = { readonly normal: Readonly<Point3> } | { readonly position: Readonly<Point3> };

type PoreSpec = Place & { readonly id?: string };

export type WaveSpec = Place & {
  readonly id?: string;
  /** m of arc. */
  readonly activationRadius?: number;
  readonly pores?: readonly PoreSpec[];
  /** So many of the pores get a driller. */
  readonly virusCount?: number;
  readonly patrolNormals?: readonly Readonly<Point3>[];
  /** False: no macrophage. */
  readonly macro?: boolean;
};

export interface Pore {
  readonly id: string;
  readonly normal: Vector3;
  readonly position: Vector3;
}

export interface EncounterWave {
  readonly id: string;
  readonly normal: Vector3;
  readonly position: Vector3;
  readonly frame: SurfaceFrame;
  readonly activationRadius: number;
  readonly pores: readonly Pore[];
  /** Unit directions. */
  readonly patrol: readonly Vector3[];
  /** Woken, and for good. */
  active: boolean;
  activatedAt: number | null;
  /** s active and not frozen. */
  age: number;
  /** Its actors are shown. */
  near: boolean;
}

/** Where an actor begins. */
export interface ActorStart {
  readonly kind: BioActorKind;
  readonly id: string;
  readonly normal: Vector3;
  readonly index: number;
  readonly pore?: Pore;
}

/** m of arc from a wave's middle, or from a pore. */
const PATROL_REACH = 18;
const MACROPHAGE_START = 22;
const DRILLER_START = { first: 6, more: 0.7 };
const THIRDS = [0, 1, 2];

/** The unit tangent at a bearing from a frame's forward towards its right, rad. */
function bearing({ right, forward }: SurfaceFrame, angle: number): Vector3 {
  return right.clone().multiplyScalar(Math.sin(angle)).addScaledVector(forward, Math.cos(angle));
}

/** Three directions evenly round a frame's up, `spread` rad from it. */
export function poreDirections(frame: SurfaceFrame, spread: number): Vector3[] {
  return THIRDS.map((third) =>
    bearing(frame, (third * 2 * Math.PI) / 3)
      .multiplyScalar(spread)
      .add(frame.up)
      .normalize(),
  );
}

/** `place` is the wave's number among its manager's. */
export function buildWave(spec: WaveSpec, place: number, terrain: SphericalSurface, radius: number) {
  const directionOf = (at: Place) =>
    'normal' in at ? new Vector3().copy(at.normal).normalize() : terrain.upAt(at.position);
  const { id = `wave-${place}`, activationRadius = 85, virusCount = 3, patrolNormals = [] } = spec;
  const normal = directionOf(spec);
  const frame = surfaceFrame(normal);
  const poreSpecs =
    spec.pores ?? poreDirections(frame, 0.025).map((normal, at) => ({ id: `${id}-${'abc'[at]}`, normal }));
  const pores = poreSpecs.slice(0, virusCount).map((pore, index): Pore => {
    const normal = directionOf(pore);
    return { id: pore.id ?? `${id}-pore-${index}`, normal, position: terrain.surfacePoint(normal) };
  });
  const patrol =
    patrolNormals.length > 0
      ? patrolNormals.map((normal) => directionOf({ normal }))
      : THIRDS.map((third) => arcStep(normal, bearing(frame, 2.094 * third), PATROL_REACH, radius));
  const position = terrain.surfacePoint(normal);
  const asleep = { active: false, activatedAt: null, age: 0, near: true };
  const wave: EncounterWave = { id, normal, position, frame, activationRadius, pores, patrol, ...asleep };

  const starts = pores.map((pore, index): ActorStart => {
    const aside = DRILLER_START.first + DRILLER_START.more * index;
    const start = arcStep(pore.normal, levelHeading(frame.right, pore.normal), aside, radius);
    return { kind: 'driller', id: `driller-${pore.id}`, normal: start, index, pore };
  });
  if (spec.macro !== false) {
    const start = arcStep(normal, frame.right, -MACROPHAGE_START, radius);
    starts.push({ kind: 'macrophage', id: `macrophage-${id}`, normal: start, index: place });
  }
  return { wave, starts };
}
