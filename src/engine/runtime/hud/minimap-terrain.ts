import { clamp } from '../../../math/scalars';
import type { Triple } from '../../../math/vectors';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { RailRoute } from '../../contracts/structure-context';
import { biomeTerrainColor, type MapIdentity } from '../../flat-world/ground/climates';

export interface MappedLand {
  terrain: FlatTerrain;
  /** Whose climates colour the land. */
  profile: MapIdentity;
  /** 0..1; roughens the colours. */
  noise(x: number, z: number): number;
  /** A closed ring; without one the rail runs straight along z at `railX`. */
  railRoute?: RailRoute;
  railX: number;
}

function landColour(profile: MapIdentity, x: number, z: number, height: number): Triple {
  if (height < 0) return [32, 64, 96];
  const biome = biomeTerrainColor(profile, x, z, height);
  if (biome) return [biome[0] * 180, biome[1] * 180, biome[2] * 180];
  if (height < 1.5) return [150, 140, 100];
  if (height > 44) return [140, 140, 140];
  const rise = clamp(height / 40, 0, 1);
  return [60 + 60 * rise, 105 + 30 * rise, 48 + 30 * rise];
}

/** Fills a square image of the whole map, four bytes to a pixel. */
export function paintLand(pixels: Uint8ClampedArray, size: number, { terrain, profile, noise }: MappedLand): void {
  const { half, halfZ } = terrain;
  for (let row = 0; row < size; row++) {
    const z = -halfZ + (row / size) * 2 * halfZ;
    for (let column = 0; column < size; column++) {
      const x = -half + (column / size) * 2 * half;
      const [red, green, blue] = landColour(profile, x, z, terrain.terrainHeight(x, z));
      const grain = (noise(0.1 * x, 0.1 * z) - 0.5) * 18;
      const at = (row * size + column) * 4;
      pixels[at] = red + grain;
      pixels[at + 1] = green + grain;
      pixels[at + 2] = blue + grain;
      pixels[at + 3] = 255;
    }
  }
}

export function drawRail(
  context: CanvasRenderingContext2D,
  size: number,
  { terrain: { half, halfZ }, railRoute, railX }: MappedLand,
): void {
  context.strokeStyle = 'rgba(20,20,20,.5)';
  context.lineWidth = 2;
  context.beginPath();
  if (railRoute) {
    for (const { x, z } of railRoute.points) {
      context.lineTo(((x + half) / (2 * half)) * size, ((z + halfZ) / (2 * halfZ)) * size);
    }
    context.closePath();
  } else {
    const x = ((railX + half) / (2 * half)) * size;
    context.moveTo(x, 0);
    context.lineTo(x, size);
  }
  context.stroke();
}
