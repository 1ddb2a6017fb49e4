import { Vector3 } from 'three';
import { type Triple, toTriple } from '../../math/vectors';
import type { FlatGame } from '../runtime/start/flat-game';
import { fixedCamera } from './fixed-camera';
import { putDownInWorld } from './underworld-members';

/** The flat cell world and the cell planet. */
export function cellWorldMembers(game: FlatGame) {
  const { layers, aim } = game;
  /** The planet, while the player is on it. */
  const visited = () => layers.at('planet');

  return {
    cellSupport: () => layers.cell?.support(),

    cellInspect(position: Triple | null = null, target: Triple | null = null) {
      if (layers.cell) layers.cell.inspection = fixedCamera(position, target);
    },

    cellAimAt: (point: Triple) => layers.isAt('cell') && aim.aimTurretAt(point),

    cellRelocate(x: number, z: number, yaw = 0) {
      const { cell } = layers;
      return cell && layers.isAt('cell') ? putDownInWorld(game, cell, x, z, yaw, cell.height(x, z)) : false;
    },

    planetSupport: () => layers.planet?.support(),
    planetEnemySupport: () => layers.planet?.enemies.state({ support: true }),
    planetDeckSupport: (carrierId?: string) => layers.planet?.deckSupport(carrierId),
    planetDevourerSupport: () => layers.planet?.devourerSupport(),
    planetDestructionState: (options = {}) => layers.planet?.destructionState(options),

    planetTrafficPredict(id: string, dt = 0) {
      const pose = layers.planet?.traffic?.predict(id, dt);
      if (!pose) return null;
      return {
        ...pose,
        position: toTriple(pose.position),
        normal: toTriple(pose.normal),
        forward: toTriple(pose.forward),
        velocity: toTriple(pose.velocity),
        quaternion: pose.quaternion.toArray(),
      };
    },

    planetRaiderSupport() {
      const { raiders } = layers.planet ?? {};
      if (!raiders) return null;
      const state = raiders.state({ support: true });
      const entities = state.entities.map((record) => {
        const { t } = raiders.entities.find(({ id }) => id === record.id) ?? {};
        if (!t) return record;
        const facePoint = t.muzzleTip.getWorldPosition(new Vector3()).toArray();
        return { ...record, model: t.model, facePoint, turretYaw: t.turret.rotation.y };
      });
      return { ...state, entities };
    },

    planetPresetOrbit: () => visited()?.presetOrbit() ?? false,
    planetAction: (action: string) => visited()?.interact(action) ?? false,
    planetAimAt: (point: Triple) => visited()?.aimAt(point) ?? false,
    planetRelocate: (direction: Triple, forward: Triple | null = null) =>
      visited()?.relocate(direction, forward) ?? false,

    planetInspect(position: Triple | null = null, target: Triple | null = null) {
      if (layers.planet) layers.planet.inspection = fixedCamera(position, target);
    },

    planetAtlas: (action = 'enter', value: unknown = null) => visited()?.atlasAction(action, value) ?? false,
  };
}
