/*
 * Adds to the common contract of spherical worlds what the engine asks of the cell planet alone:
 * compiling shaders early, moving and supporting the tank, and inspecting enemies, carriers and
 * destruction as loosely typed data.
 */
import type { PerspectiveCamera, Quaternion, Vector3 } from 'three';
import type { Triple } from '../../../math/vectors';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { SceneRenderer } from '../engine-host';
import type { SphericalWorld } from './spherical-world';

export interface CarrierPose {
  position: Vector3;
  normal: Vector3;
  forward: Vector3;
  velocity: Vector3;
  quaternion: Quaternion;
}

/** The cell planet, as the engine sees it. */
export interface PlanetLayer extends SphericalWorld {
  readonly sky: { readonly ready: Promise<unknown> };
  readonly enemies: { state(options: { support: boolean }): unknown };
  /**
   * May be null, so check it before reading `entities` or calling `state`.
   */
  readonly raiders: {
    readonly entities: readonly { readonly id: string; readonly t: TankRig }[];
    state(options: { support: boolean }): { entities: { id: string }[] };
  } | null;
  /**
   * Null can come from two places, the field itself and `predict`; a caller needs both checks
   * before it uses the pose.
   */
  readonly traffic: { predict(id: string, dt: number): CarrierPose | null } | null;

  /** Compiles its shaders while "loading" still shows. */
  warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<unknown> | undefined;
  presetOrbit(): boolean;
  interact(action?: string): unknown;
  relocate(direction: Triple, forward: Triple | null): unknown;
  deckSupport(carrierId?: string): unknown;
  devourerSupport(): unknown;
  destructionState(options: object): unknown;
}
