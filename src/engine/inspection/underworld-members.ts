import { clamp } from '../../math/scalars';
import { type Triple, toTriple } from '../../math/vectors';
import { restBody } from '../combat/tank/tank-pose';
import type { HeightfieldWorld } from '../contracts/worlds/heightfield-world';
import type { FlatGame } from '../runtime/start/flat-game';
import { fixedCamera } from './fixed-camera';
import { headedTo } from './tank-members';

/** The middle of the tank's body over the ground that it is put down on, m. */
const DROP = 2.1;
const REGION = 65; // m

/** Puts the tank down in a further world that stands on a height grid. */
export function putDownInWorld(
  game: FlatGame,
  world: HeightfieldWorld,
  x: number,
  z: number,
  yaw: number,
  height: number,
) {
  const { tank } = game.layers.current?.physics ?? {};
  game.resetInput();
  if (tank) {
    restBody(tank, x, height + DROP, z, headedTo(yaw));
    tank.updateAABB();
  }
  world.syncTank();
  world.cameraReady = false;
  return true;
}

/** The underworld, and what comes of leaving it. */
export function underworldMembers(game: FlatGame) {
  const { layers, aim, apocalypse } = game;
  return {
    lowerGround: (x: number, z: number) => layers.lower?.groundProbe(x, z),
    lowerFlightClearance: () => layers.lower?.flightClearance(),

    /** One sheet of rock at a share of its width and height. */
    lowerSurface(id: string, u = 0.5, v = 0.5) {
      const sheet = layers.lower?.expanse.surfaces.find((surface) => surface.id === id);
      const share = (along: number): number => clamp(along, 0.05, 0.95);
      return sheet?.probe(Math.round(sheet.nx * share(u)), Math.round(sheet.ny * share(v)));
    },

    lowerSupport: () => layers.lower?.support(),

    lowerContacts() {
      const { world, tank } = layers.lower?.physics ?? {};
      const contacts = world?.contacts.filter(({ bi, bj }) => tank && (bi === tank || bj === tank)) ?? [];
      return contacts.map(({ bi, bj, ni }) => {
        const other = bi === tank ? bj : bi;
        const entity = other.gameEntity;
        return {
          kind: entity?.kind,
          id: entity && 'id' in entity ? entity.id : undefined,
          position: toTriple(other.position),
          normal: toTriple(ni),
          debris: other.isDebris,
        };
      });
    },

    lowerInspect(position: Triple | null = null, target: Triple | null = null) {
      if (layers.lower) layers.lower.inspection = fixedCamera(position, target);
    },

    lowerRelocate(x: number, z: number, yaw = 0, height: number | null = null) {
      const { lower } = layers;
      if (!lower || !layers.isAt('lower')) return false;
      lower.physics.regions.ensure({ x, z }, REGION);
      return putDownInWorld(game, lower, x, z, yaw, height ?? lower.height(x, z));
    },

    lowerAimAt: (point: Triple) => layers.isAt('lower') && aim.aimTurretAt(point),

    apocalypse: () => apocalypse.state(),
  };
}
