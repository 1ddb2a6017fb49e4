import { LinearFilter, LinearMipmapLinearFilter, type Texture } from 'three';

/** For a pattern that is computed: seen from afar and at a slant, it melts away instead of flickering. */
export function smoothed<Kind extends Texture>(texture: Kind, anisotropy = 4): Kind {
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.generateMipmaps = true;
  texture.anisotropy = anisotropy;
  texture.needsUpdate = true;
  return texture;
}
