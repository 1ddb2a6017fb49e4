import { BackSide, Mesh, MeshBasicMaterial } from 'three';
import { SceneDrawer } from '../../rendering/scene-drawer';
import { STRUCTURE_GEOMETRIES, structureMaterial } from '../../structures/model/structure-geometry';
import { looseIce } from '../../structures/set-pieces/gate/ice-form';
import { MapShaders } from '../frame/drawing/map-shaders';
import { visitTravellers } from '../frame/drawing/surface-movers';
import type { FlatGame } from './flat-game';

/** What draws the map. It comes before the map, to send shaders while that grows. */
export function composeDrawer(game: FlatGame): void {
  const { stage, player, physics, tankPaint, registry, aimMarks, combat } = game;
  const drawer = new SceneDrawer({
    scene: stage.scene,
    sun: stage.sun,
    player,
    physics,
    tankPaint,
    onLeft: () => game.tiles.coarsen(),
  });
  drawer.movers.addEach((visit) => {
    // Arc and ring of the next shot go along with the gun.
    visit(aimMarks.aimArc, physics.tank?.velocity);
    visit(aimMarks.aimRing, physics.tank?.velocity);
    visitTravellers(registry, visit);
  });
  drawer.addPosable({ pose: (lag) => combat.projectiles.poseModels(lag) });
  game.drawer = drawer;
}

/** Of whatever has joined the map since the last call. */
export function sendShaders({ drawer, stage }: FlatGame): void {
  drawer.sendShaders(stage.renderer, stage.camera);
}

export function createMapShaders(game: FlatGame): MapShaders {
  const { host, stage, drawer, run, layers, roundModels, loadout } = game;
  const shaders = new MapShaders({
    ...stage,
    drawer,
    run,
    samples() {
      // A rocket has every kind of a round's materials; enemies fire plain rounds.
      const rounds = [loadout.roundSkin, 'factory'].map((skin) => roundModels.buildRoundModel('rocket', skin));
      // Walls, leaves and ice stand in batches; the first piece that flies alone needs another shader.
      const pieces = [structureMaterial(0xffffff, false, 'bricks'), structureMaterial(0xffffff, true)].map(
        (material) => new Mesh(STRUCTURE_GEOMETRIES.box, material),
      );
      // Joins the scene only while the camera is under water.
      const murk = new Mesh(STRUCTURE_GEOMETRIES.box, new MeshBasicMaterial({ side: BackSide }));
      return [...rounds, ...pieces, murk, game.burntWrecks.sample, ...(game.gate ? [looseIce()] : [])];
    },
  });
  host.events.addEventListener('korvant:resume', () => (layers.isAt('surface') ? shaders.finish() : shaders.light()));
  return shaders;
}
