import type { PerspectiveCamera, Scene } from 'three';
import type { SceneRenderer } from './engine-host';

export type LayerName = 'surface' | 'lower' | 'cell' | 'planet' | 'globe' | 'loading';
export type FurtherLayer = Exclude<LayerName, 'surface' | 'loading'>;

/** What the layer manager needs of a further world. */
export interface SubWorld {
  enter(options?: { resume?: boolean }): unknown;
  leave(options?: { suspend?: boolean; transfer?: boolean }): void;
  step(dt: number): void;
  render(renderer: SceneRenderer, camera: PerspectiveCamera): void;
  readonly scene: Scene;
  readonly replay?: { readonly active: boolean };
}
