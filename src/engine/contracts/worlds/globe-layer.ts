/*
 * Adds to the common contract of spherical worlds what the engine asks of the globe alone: waiting
 * for readiness, finding points at a named site, starting its events, and the passage to and from
 * the lower world.
 */
import type { PerspectiveCamera, Vector3 } from 'three';
import type { SceneRenderer } from '../engine-host';
import type { HelicopterCarrier } from '../sub-world';
import type { SphericalWorld } from './spherical-world';

/** The globe, as the engine sees it. */
export interface GlobeLayer extends SphericalWorld {
  readonly ready: Promise<unknown>;
  readonly surface: { site(id: string): { point(x: number, z: number, lift: number): Vector3 } };
  readonly content: { startApocalypse(): Promise<unknown> };
  /**
   * The result may be undefined, with nothing to wait for.
   */
  readonly weapons: { warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<unknown> | undefined };
  readonly combatRuntime: {
    /** Set once a way down is there. */
    readonly gateway: object | null;
    returnFromLower(carrier?: HelicopterCarrier): void;
  };
  readonly activities: { start(id: string): boolean };
}
