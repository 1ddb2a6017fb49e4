/*
 * Builds the globe's ground, physics and environment without a game, then digs craters into it.
 * The surface comes first because the other two are made from it, and its edit callback carries
 * each crater on to them. Building and digging are timed apart.
 */
import { Scene, Texture } from 'three';
import { GlobeEnvironment } from '../../src/worlds/arcade-globe-world/environment/globe-environment';
import { GlobeSurface } from '../../src/worlds/arcade-globe-world/ground/globe-surface';
import { ArcadeGlobePhysics } from '../../src/worlds/arcade-globe-world/physics/arcade-globe-physics';
import { realCapture } from '../../tests/worlds/arcade-globe-world/captures';
import { type Goals, ms } from '../goal';

/**
 * Odd, so the sorted times have a true middle: 21 >> 1 is 10, with ten on either side.
 */
const CRATERS = 21;

function timed(work: () => void): number {
  const began = performance.now();
  work();
  return performance.now() - began;
}

export const goals: Goals = () => [
  {
    name: 'the ground of the globe',
    async measure() {
      // Read before the clock starts, so the capture's loading is not counted as building.
      const snapshot = realCapture();
      const began = performance.now();
      const surface = new GlobeSurface({ snapshot });
      const physics = new ArcadeGlobePhysics({ surface, normal: surface.spawnSite.normal });
      const environment = new GlobeEnvironment({
        scene: new Scene(),
        surface,
        ctx: {
          environment: null,
          environmentIntensity: 1,
          surfaceTexture: new Texture(),
          mobileDevice: false,
          quality: () => 1,
        },
      });
      const building = performance.now() - began;
      // Must be set before the first crater, or physics, mesh and environment would keep the old
      // ground. What runs here during a crater counts in that crater's time.
      surface.onEdit = (edit) => {
        physics.terrainChanged(edit.normal, edit.radius);
        surface.updateGeometry(environment.groundMesh.geometry, edit);
        environment.terrainChanged(edit);
      };
      // Round the tank, so that each falls on its patch and on those before it.
      const craters = Array.from({ length: CRATERS }, (_, turn) =>
        timed(() => surface.crater(surface.spawnSite.direction(20 * Math.sin(turn), 20 * Math.cos(turn)), 26, 1)),
      ).sort((a, b) => a - b);
      return [
        ms('building ground, mask, land pictures and physics', building, 600),
        ms('a crater of 26 m, median', craters[CRATERS >> 1]!, 5),
      ];
    },
  },
];
