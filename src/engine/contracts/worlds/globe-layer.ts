import type { PerspectiveCamera, Vector3 } from 'three';
import type { SceneRenderer } from '../engine-host';
import type { ReplayState } from '../korvant-game';
import type { AirliftControl, HelicopterCarrier, LayerName } from '../sub-world';
import type { LowerLayer } from './lower-layer';
import type { SphericalWorld } from './spherical-world';

/** The globe, as the engine sees it. */
export interface GlobeLayer extends SphericalWorld {
  readonly ready: Promise<unknown>;
  readonly surface: { site(id: string): { point(x: number, z: number, lift: number): Vector3 } };
  readonly content: { startApocalypse(): Promise<unknown> };
  readonly weapons: { warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<unknown> | undefined };
  readonly combatRuntime: {
    /** Set once a way down is there. */
    readonly gateway: object | null;
    returnFromLower(carrier?: HelicopterCarrier): void;
    actionAvailable(event: string): boolean;
    action(event: string, label: string): unknown;
  };
  readonly activities: {
    start(id: string): boolean;
    observeStory(dt: number, layer: LayerName, lower?: LowerLayer): void;
  };
  /** The helicopter that has brought the tank back up. */
  readonly airlift: AirliftControl | null;
  readonly replay: { readonly active: boolean };

  openReplay(): boolean;
  closeReplay(): void;
  seekReplay(fraction: number): ReplayState;
  replayState(): ReplayState;
}
