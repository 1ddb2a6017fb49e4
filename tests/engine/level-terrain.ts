import { Vector3 } from 'three';
import type { FlatTerrain } from '../../src/engine/contracts/flat-terrain';

/** A dry, level map of 5 m cells without a rail; its grid can be written to. */
export function levelTerrain({ half = 240, halfZ = 240, level = 5 } = {}): FlatTerrain & { refreshed: number[][] } {
  const cell = 5;
  const segments = (2 * half) / cell;
  const depthSegments = (2 * halfZ) / cell;
  const heights = new Float32Array((segments + 1) * (depthSegments + 1)).fill(level);
  const heightAt = (x: number, z: number): number =>
    heights[Math.round((z + halfZ) / cell) * (segments + 1) + Math.round((x + half) / cell)] ?? level;
  return {
    half,
    halfZ,
    segments,
    depthSegments,
    cell,
    heights,
    baselineHeights: heights.slice(),
    groundKinds: new Uint8Array(2 * segments * depthSegments),
    groundProperties: new Float32Array(4 * segments * depthSegments),
    roadFaces: new Set(),
    refreshed: [],
    terrainHeight: heightAt,
    heightWithDeck: heightAt,
    terrainNormal: (_x, _z, out = new Vector3()) => out.set(0, 1, 0),
    insideDrivableArea: (x, z) => Math.abs(x) < half - 10 && Math.abs(z) < halfZ - 10,
    railDistance: () => 1000,
    surfaceAt: () => ({ kind: 'dry', name: 'ТРАВА', depth: 0, viscosity: 0, grip: 1, drag: 0 }),
    isMud: () => false,
    segmentAboveGround: () => true,
    railHeight: () => level,
    riverZ: () => halfZ,
    refresh(...cells) {
      this.refreshed.push(cells);
    },
    reshape(x, z, reach, shape) {
      for (let node = 0; node < heights.length; node++) {
        const pointX = (node % (segments + 1)) * cell - half;
        const pointZ = Math.floor(node / (segments + 1)) * cell - halfZ;
        if (Math.max(Math.abs(pointX - x), Math.abs(pointZ - z)) > reach) continue;
        heights[node] = shape(pointX, pointZ, heights[node]!, level) ?? heights[node]!;
      }
      return [0, segments, 0, depthSegments];
    },
    unsettle() {},
    deformCrater() {},
  };
}
