import type { LightShadow } from 'three';
import type { SceneRenderer } from '../contracts/engine-host';

const lastDrawn = new WeakMap<SceneRenderer, LightShadow>();

/** The renderer makes a new map, of the size that is set then, for the next frame that needs one. */
export function freeShadowMap(shadow: LightShadow): void {
  shadow.map?.dispose();
  shadow.map = null;
}

/** Worlds stay loaded, but only the one that is drawn holds a shadow map: each takes up to 33 MB. */
export function holdOnlyShadowMap(renderer: SceneRenderer, shadow: LightShadow): void {
  const last = lastDrawn.get(renderer);
  if (last === shadow) return;
  // A replay borrows the map of its world.
  if (last && last.map !== shadow.map) freeShadowMap(last);
  lastDrawn.set(renderer, shadow);
}
