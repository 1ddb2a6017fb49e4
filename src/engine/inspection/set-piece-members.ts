import { type Body, Vec3 } from 'cannon-es';
import { toTriple } from '../../math/vectors';
import type { FlatGame } from '../runtime/start/flat-game';

/** The cars of one that has left or was cleared away are only a memory. */
export const runningTrain = ({ arcade: { train } }: FlatGame) => (train?.wait === null ? train : undefined);

/** Train, rocks, submarine and rocket of the flat map: how they stand, and how they go. */
export function setPieceMembers(game: FlatGame) {
  const { arcade, physics, terrain } = game;
  return {
    /** How each car keeps to the rails; nothing without a train. */
    railError: () =>
      runningTrain(game)?.cars.map(({ pos, body, physical }) => {
        const rail = terrain.railRoute?.nearest(pos.x, pos.z);
        return {
          distance: terrain.railDistance(pos.x, pos.z),
          height: pos.y - (rail?.y ?? terrain.railHeight(pos.z)),
          position: toTriple(pos),
          up: body.quaternion.vmult(Vec3.UNIT_Y).y,
          guided: physical.guided,
        };
      }),

    railContacts() {
      const cars = new Set<Body>(arcade.train?.cars.map(({ body }) => body));
      return physics.world.contacts
        .filter(({ bi, bj }) => cars.has(bi) || cars.has(bj))
        .map(({ bi, bj, ni }) => {
          const other = cars.has(bi) ? bj : bi;
          const kind = other.gameEntity?.kind ?? (other === physics.ground ? 'terrain' : 'static');
          return { kind, position: toTriple(other.position), normal: toTriple(ni) };
        });
    },

    /** No other one comes. */
    clearTrain() {
      if (!arcade.train) return;
      arcade.train.dispose();
      arcade.train.wait = Number.POSITIVE_INFINITY;
    },

    breakCoupler: (index: number) => arcade.train?.couplers[index]?.destroy(),
    destroyLocomotive: () => arcade.train?.cars[0]?.destroy(),
    releaseRockfall: () => arcade.slide?.support.destroy(),

    spawnSubmarine: () => arcade.spawnSubmarine(),
    destroyLauncher: () => arcade.sub?.launcher.destroy(),
    destroySubmarine: () => arcade.sub?.destroy(),
    interceptTorpedo: () => arcade.torpedoes[0]?.intercept(),

    startLaunch: () => game.places.spaceport?.rocket.start() ?? false,
  };
}
