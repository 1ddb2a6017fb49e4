import type { Point3, Triple } from '../../src/math/vectors.ts';
import type { Take } from './take.ts';

export interface Still {
  /** Of the page's address. */
  query: string;
  setUp(take: Take): Promise<void>;
}

export interface Film extends Still {
  seconds: number;
}

/** What the scenes read of the underworld's state. */
interface Cave {
  expanse: { rooms: { interior: Triple; outward: Triple; yaw: number }[] };
  industry: { machines: { switch: Triple }[] };
  mechanisms: { kind: string; position: Triple }[];
  cooling: { z0: number; z1: number };
}

const WIDE = '?mode=sandbox&world=wide&seed=7';
const GLOBE = '?mode=sandbox&world=arcade-globe&seed=42';
const operation = (id: string): string => `?mode=operations&world=wide&seed=7&operation=${id}`;

async function descend(take: Take): Promise<Cave> {
  await take.call('enterUnderworld');
  await take.until('__tank.worldLayers().active === "lower"');
  await take.wait(2);
  return take.run<Cave>('__tank.worldLayers().lower');
}

async function shoot(take: Take, target: Triple): Promise<void> {
  await take.call('lowerAimAt', target);
  await take.wait(0.2);
  await take.run('void KorvantGame.fire(false)');
}

/** Puts the tank into the first room, so many metres aside of its middle and towards its back wall. */
async function enterWorking(take: Take, { expanse }: Cave, aside: number, ahead: number): Promise<void> {
  const { interior, outward, yaw } = expanse.rooms[0]!;
  const x = interior[0] + aside * outward[2] + ahead * outward[0];
  const z = interior[2] - aside * outward[0] + ahead * outward[2];
  await take.call('lowerRelocate', x, z, yaw, interior[1] + 0.5);
  await take.call('lowerAimAt', [x + 60 * outward[0], interior[1] + 6, z + 60 * outward[2]]);
  await take.wait(1);
}

async function startDigging(take: Take): Promise<Cave> {
  const cave = await descend(take);
  await enterWorking(take, cave, 4, -24);
  await shoot(take, cave.industry.machines[2]!.switch);
  await take.wait(2);
  return cave;
}

async function arrive(take: Take): Promise<void> {
  await descend(take);
  await take.call('lowerRelocate', 0, -78, 0);
  await take.wait(1);
}

/** Files of `public/media/`, which ship with the game. */
export const CAVE_STILLS: Record<string, Still> = {
  'cave-repair-20261023.png': {
    query: WIDE,
    async setUp(take) {
      const cave = await startDigging(take);
      await take.call('lowerAdvance', 14);
      await enterWorking(take, cave, 0, 46);
    },
  },
  'cave-working-20261023.png': {
    query: WIDE,
    setUp: async (take) => enterWorking(take, await startDigging(take), 8, 0),
  },
  'cavern-airborne-20261022.png': {
    query: WIDE,
    async setUp(take) {
      await descend(take);
      await take.call('lowerInspect', [70, 62, -95], [0, 5, 0]);
    },
  },
  'cavern-overview-20261022.png': { query: WIDE, setUp: arrive },
};

export const CAVE_FILMS: Record<string, Film> = {
  'descent-highlights-480p.mp4': {
    query: WIDE,
    seconds: 6,
    async setUp(take) {
      await descend(take);
      await take.run('KorvantGame.move(0.6, 0), KorvantGame.fire(true), 0');
    },
  },
  'foundry-rebuild-480p.mp4': {
    query: WIDE,
    seconds: 8,
    async setUp(take) {
      const { mechanisms, cooling } = await descend(take);
      const [x, y, z] = mechanisms.find(({ kind }) => kind === 'sluice')!.position;
      await take.call('lowerRelocate', x, z - 32, 0);
      await take.wait(0.3);
      await shoot(take, [x, y + 3, z - 3]);
      await take.until('__tank.worldLayers().lower.cooling.active');
      const { z0, z1 } = cooling;
      await take.call('lowerInspect', [-9, 11, z0 - 14], [2, 0, (z0 + z1) / 2]);
    },
  },
};

/** Files of `docs/`, for the README. */
export const WORLD_STILLS: Record<string, Still> = {
  'flat-map.webp': {
    query: WIDE,
    async setUp(take) {
      // Among the fields by the south coast, while the airship is over the village.
      await take.wait(1);
      await take.call('relocate', 168, 256, -0.3);
      await take.call('inspect', [182, 21, 236], [130, 14, 315]);
      await take.wait(1);
    },
  },
  'globe.webp': {
    query: GLOBE,
    async setUp(take) {
      await take.wait(1);
      // Over the fields towards the sun, from high enough to see the land curve.
      const inVillage = (...place: Triple) => take.run<Triple>(`__tank.globePoint("source-village-4", ${place})`);
      await take.call('globeInspect', await inVillage(30, 0, 26), await inVillage(-30, 55, 0));
      await take.wait(0.8);
    },
  },
  'globe-from-orbit.webp': {
    query: GLOBE,
    async setUp(take) {
      await take.run('dispatchEvent(new KeyboardEvent("keydown", { code: "KeyM" })), 0');
      await take.wait(1);
      const panel = 'arcade-globe-atlas-panel';
      for (let nearer = 0; nearer < 2; nearer++) await take.run(`document.getElementById("${panel}-in").click()`);
      // Without its panel the atlas puts the planet in the middle.
      await take.run(`void document.getElementById("${panel}").style.setProperty("display", "none")`);
      await take.run('KorvantGame.aim(-60, 165)');
      await take.wait(1);
    },
  },
  'cell-world.webp': { query: operation('cell-stranger'), setUp: (take) => take.wait(4) },
  'cell-planet.webp': {
    query: operation('cell-orbit'),
    async setUp(take) {
      await take.wait(3);
      await take.call('planetInspect', [-7, 229, -18], [0.5, 227.5, 20]);
    },
  },
  'underworld.webp': { query: WIDE, setUp: async (take) => void (await descend(take)) },
  'apocalypse.webp': {
    query: WIDE,
    async setUp(take) {
      await descend(take);
      await take.call('exitUnderworld');
      await take.until('__tank.apocalypse().phase');
      await take.run('while (__tank.apocalypse().time < 16.8) __tank.advanceSim(0.2)');
      const { x, y, z } = await take.run<Point3>('__tank.locations().find(({ id }) => id === "bigdish")');
      const [tankX, , tankZ] = await take.run<Triple>('KorvantGame.state().position');
      const share = 95 / Math.hypot(tankX - x, tankZ - z);
      await take.call('inspect', [x + share * (tankX - x), y + 26, z + share * (tankZ - z)], [x, y + 18, z]);
    },
  },
};
