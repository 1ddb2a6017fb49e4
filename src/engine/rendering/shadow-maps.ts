import { type DirectionalLight, type LightShadow, WebGLRenderTarget } from 'three';
import type { SceneRenderer } from '../contracts/engine-host';

const lastDrawn = new WeakMap<SceneRenderer, LightShadow>();
const depthOnly = new WeakSet<WebGLRenderTarget>();

/**
 * Shadows rest by fading out and no longer being drawn: were the sun to stop casting them, every shader of its scene
 * would be compiled anew.
 */
export function setShadows(sun: DirectionalLight, areCast: boolean, areResting: boolean): void {
  sun.castShadow = areCast;
  sun.shadow.intensity = areResting ? 0 : 1;
  sun.shadow.autoUpdate = !areResting || !sun.shadow.map;
}

/** The renderer makes a new map, of the size that is set then, for the next frame that needs one. */
export function freeShadowMap(shadow: LightShadow): void {
  shadow.map?.dispose();
  shadow.map = null;
}

/** Worlds stay loaded, but only the one that is drawn holds a shadow map: each takes up to 17 MB. */
export function holdOnlyShadowMap(renderer: SceneRenderer, shadow: LightShadow): void {
  const last = lastDrawn.get(renderer);
  if (last === shadow) return;
  // A replay borrows the map of its world.
  if (last && last.map !== shadow.map) freeShadowMap(last);
  lastDrawn.set(renderer, shadow);
}

/** After a frame. three gives every shadow map a colour picture as large as its depths, which no shader reads. */
export function dropShadowColours(renderer: SceneRenderer, { map }: LightShadow): void {
  if (!(map instanceof WebGLRenderTarget) || depthOnly.has(map)) return;
  depthOnly.add(map);
  const gl = renderer.getContext();
  // Only the bound framebuffer lets go of a texture that is deleted.
  renderer.setRenderTarget(map);
  const colours: WebGLTexture | null = gl.getFramebufferAttachmentParameter(
    gl.FRAMEBUFFER,
    gl.COLOR_ATTACHMENT0,
    gl.FRAMEBUFFER_ATTACHMENT_OBJECT_NAME,
  );
  if (colours) gl.deleteTexture(colours);
  renderer.setRenderTarget(null);
}
