import { type Mesh, type Object3D, Vector3 } from 'three';
import { toTriple } from '../../math/vectors';
import type { Bomber } from '../combat/enemies/bomber';
import type { FlatGame } from '../runtime/start/flat-game';
import type { RoadVehicle } from '../structures/vehicles/road-vehicle';
import { runningTrain } from './set-piece-members';

/** The name of the loaded form that a mesh is drawn with. */
const formOf = ({ geometry }: Mesh): string | undefined => geometry.userData.fleetGeometry;

function formsUnder(root: Object3D | undefined): number {
  let forms = 0;
  root?.traverse((node) => {
    if ('isMesh' in node && formOf(node as Mesh)) forms++;
  });
  return forms;
}

/** What the flat map is drawn with, and what that costs. */
export function performanceMembers(game: FlatGame) {
  const { host, player, registry, places, arcade, stage, quality, physics } = game;
  const { renderer, sun } = stage;

  return {
    fleet() {
      const { t } = player;
      const pieces = t.fragmentMeshes();
      const { sub } = arcade;
      const afloat = sub && !sub.disposed ? [sub] : [];
      return {
        assets: host.forms.fleetAssetState(),
        player: {
          model: t.model,
          source: t.source ?? 'procedural',
          pieces: pieces.length,
          fragmentMass: pieces.reduce((sum, { userData }) => sum + (userData.debrisMass ?? 0), 0),
          muzzle: toTriple(t.muzzleTip.getWorldPosition(new Vector3())),
        },
        enemies: registry.enemyTanks
          .filter(({ alive }) => alive)
          .map((tank) => ({ model: tank.t.model, skin: tank.t.skin, source: tank.t.source ?? 'procedural' })),
        aircraft: registry.entities
          .filter(({ kind }) => kind === 'bomber')
          .map((bomber) => ({
            hp: bomber.hp,
            parts: (bomber as Bomber).hitMeshes.map((mesh) => formOf(mesh) ?? 'legacy'),
          })),
        vehicles: registry.entities
          .filter(({ kind }) => kind === 'traffic')
          .map((vehicle) => ({ type: vehicle.type, parts: formsUnder((vehicle as RoadVehicle).g) })),
        train: (runningTrain(game)?.cars ?? []).map(({ g }) => ({ meshes: formsUnder(g) })),
        structures: [...places.landmarks, ...afloat].map(({ kind, parts }) => ({
          kind,
          parts: [...(parts?.values() ?? [])].filter(({ m }) => formOf(m)).length,
          total: parts?.size ?? 0,
        })),
      };
    },

    performance() {
      const { render, memory } = renderer.info;
      const tracks = player.t.trackBelts;
      return {
        assets: host.forms.fleetAssetState(),
        playerModelSource: player.t.source ?? 'procedural',
        quality: quality.level,
        shadowMap: sun.shadow.mapSize.x,
        pixelRatio: renderer.getPixelRatio(),
        landscape: game.microdetails.state(),
        physicsRegions: physics.regions.state(),
        device: game.slowDevice.state(),
        terrain: game.tiles.state(),
        forest: game.trees.state(),
        scatter: game.props.state(),
        trackRendering: {
          buffers: tracks.length,
          instances: tracks.map(({ batch }) => batch.mesh.count),
          logicalLinks: tracks.reduce((sum, { links }) => sum + links.length, 0),
        },
        drawCalls: render.calls,
        triangles: render.triangles,
        meshes: memory.geometries,
      };
    },
  };
}
