import type { BufferGeometry, Mesh } from 'three';
import { clamp } from '../../math/scalars';
import type { Triple } from '../../math/vectors';
import type { FlatGame } from '../runtime/start/flat-game';
import { drawnGround, physicalHeight } from './ground-rays';

/** m: less is the rounding of stored heights. */
const MOVED = 0.001;
const APART = 0.0001;
/** Where the river is looked at, m. */
const RIVER_STATIONS = [-180, -90, 0, 90, 180];

/** Ground and water of the flat map, and how what is drawn agrees with what is driven on. */
export function groundMembers(game: FlatGame) {
  const { terrain, physics, places } = game;
  const { half, halfZ, cell, segments, depthSegments, heights, baselineHeights } = terrain;

  /** One point of the height grid, as everybody who keeps a copy of it has it. */
  function node(column: number, row: number) {
    const index = row * (segments + 1) + column;
    // The last column and row have no cell of their own.
    const face = 2 * (Math.min(row, depthSegments - 1) * segments + Math.min(column, segments - 1));
    return {
      x: column * cell - half,
      z: row * cell - halfZ,
      height: heights[index]!,
      original: baselineHeights[index]!,
      collision: physics.groundShape.data[column]?.[depthSegments - row] as number,
      mesh: terrain.faces.corner(face, 0)[1],
    };
  }

  return {
    /** What the ground is like in the triangle under a place; `rendered` also asks what is drawn there. */
    groundAt(x: number, z: number, rendered = false) {
      const face = terrain.groundFaceAt(x, z);
      const { faces } = terrain;
      const first = 3 * face.face;
      const middle = (axis: 0 | 1 | 2): number =>
        [0, 1, 2].reduce((sum, which) => sum + faces.corner(face.face, which)[axis], 0) / 3;
      const centroid: Triple = [middle(0), middle(1), middle(2)];
      const slope = 1 - Math.abs(faces.normals[first + 1]!);
      const probe = {
        ...face,
        height: terrain.terrainHeight(x, z),
        railDistance: terrain.railDistance(x, z),
        surface: terrain.surfaceAt(x, z),
        color: [...faces.colours.subarray(first, first + 3)],
        grain: faces.grains[face.face]!,
        centroid,
        slope,
        rendered: null,
      };
      if (!rendered) return probe;
      const hit = drawnGround(game, x, z);
      const cellIndex = Math.floor(face.face / 2);
      const [column, row] = [cellIndex % segments, Math.floor(cellIndex / segments)];
      return {
        ...probe,
        rendered: hit?.face ? { height: hit.point.y, ...look((hit.object as Mesh).geometry, hit.face.a) } : null,
        reference: terrain.sampler.sample(centroid[0], centroid[2], centroid[1], slope, {
          road: terrain.roadFaces.has(face.face),
          disturbed: terrain.faces.faceDisturbance(column, row, face.face % 2, centroid[1]),
        }),
      };
    },

    groundHeight: (x: number, z: number) => terrain.heightWithDeck(x, z),

    terrain: (x: number, z: number) =>
      node(clamp(Math.round((x + half) / cell), 0, segments), clamp(Math.round((z + halfZ) / cell), 0, depthSegments)),

    /** How much of the ground craters and diggings have moved, and whether everybody knows it. */
    terrainDelta() {
      const delta = { count: 0, sum: 0, mismatch: 0 };
      for (let row = 0; row < depthSegments; row++) {
        for (let column = 0; column < segments; column++) {
          const { height, original, collision, mesh } = node(column, row);
          const moved = Math.abs(height - original);
          if (moved <= MOVED) continue;
          delta.count++;
          delta.sum += moved;
          if (Math.abs(height - collision) > APART || Math.abs(height - mesh) > APART) delta.mismatch++;
        }
      }
      return delta;
    },

    shoreline: () => ({
      model: terrain.water.state(),
      river: RIVER_STATIONS.map((x) => {
        const z = terrain.riverZ(x);
        return { x, z, bed: terrain.terrainHeight(x, z) };
      }),
      samples: terrain.water.bays().map(({ id, x, z }) => ({ id, center: [x, z], depth: terrain.terrainHeight(x, z) })),
    }),

    shoreAt: (x: number, z: number, probe = false) => ({
      ...terrain.water.feature(x, z),
      height: terrain.terrainHeight(x, z),
      physicalHeight: probe ? physicalHeight(game, x, z) : null,
      visibleHeight: probe ? (drawnGround(game, x, z)?.point.y ?? null) : null,
    }),

    puddles: () => places.puddles.map((puddle) => ({ ...puddle })),
    locations: () => places.sites.map((site) => ({ ...site })),

    /** Rounds leave nothing this close to the rails. */
    crater(x: number, z: number, radius = 14, depth = 1.5) {
      terrain.deformCrater(x, z, radius, depth);
    },
  };
}

/** How a vertex of the ground is drawn. */
function look(geometry: BufferGeometry, vertex: number): { color: Triple; grain: number } {
  const color = geometry.getAttribute('color');
  return {
    color: [color.getX(vertex), color.getY(vertex), color.getZ(vertex)],
    grain: geometry.getAttribute('groundRoughness').getX(vertex),
  };
}
