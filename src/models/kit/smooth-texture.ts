import { type DataTexture, LinearFilter, LinearMipmapLinearFilter } from 'three';

/** For a pattern that is computed: seen from afar and at a slant, it melts away instead of flickering. */
export function smoothed(texture: DataTexture, anisotropy = 4): DataTexture {
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.generateMipmaps = true;
  texture.anisotropy = anisotropy;
  texture.needsUpdate = true;
  return texture;
}
