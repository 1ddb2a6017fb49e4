import { colourFractions } from '../../../math/colours';
import type { GameRandom } from '../../../math/random-streams';
import type { Point3, Triple } from '../../../math/vectors';
import type { ParticleOptions, WorldEffects } from '../../contracts/effects';
import type { SurfaceConditions } from '../../contracts/ground-queries';
import { MUD_KINDS, type MudMaterial } from '../../flat-world/ground/ground-materials';

interface Spray {
  colour: Readonly<Triple>;
  opacity: number;
  /** Factors on how fast it flies up and how large it is. */
  lift: number;
  size: number;
  look: ParticleOptions;
}

/** Shallower than this the tracks throw up what lies under the water, m. */
const WET = 0.1;
/** Wet mud in the air is darker than the pool. */
const SHADE = 0.62;
const BUBBLES = 4;

const dust: Spray = {
  colour: [0.58, 0.53, 0.44],
  opacity: 0.28,
  lift: 1,
  size: 1,
  look: { gr: -0.4, grow: 2, add: false },
};
const water: Spray = {
  colour: [0.86, 0.93, 0.95],
  opacity: 0.42,
  lift: 2.6,
  size: 0.8,
  look: { gr: 7, grow: 1.6, add: false },
};
const clods = ({ color }: MudMaterial): Spray => {
  const [red, green, blue] = colourFractions(color);
  const look = { gr: 12, grow: 0.5, add: false };
  return { colour: [red * SHADE, green * SHADE, blue * SHADE], opacity: 0.9, lift: 3.2, size: 0.65, look };
};

const sprays: Readonly<Record<string, Spray>> = {
  river: water,
  clay: clods(MUD_KINDS.clay),
  silt: clods(MUD_KINDS.silt),
  oil: clods(MUD_KINDS.oil),
};

/** What a fast tank leaves behind it in the air: dust, spray or clods. `level` is the height of the water or mud, m. */
export function throwUpGround(
  effects: Pick<WorldEffects, 'spawnParticle'>,
  random: GameRandom,
  { x, y, z }: Point3,
  yaw: number,
  surface: SurfaceConditions,
  level: number,
): void {
  const { colour, opacity, lift, size, look } = (surface.depth > WET && sprays[surface.kind]) || dust;
  const fromX = x - 2.5 * Math.sin(yaw) + random.range(-2.4, 2.4);
  const fromZ = z - 2.5 * Math.cos(yaw) + random.range(-1, 1);
  const fromY = Math.max(y + 0.3, level);
  const [vx, vy, vz] = [random.range(-1, 1), random.range(0.6, 2) * lift, random.range(-1, 1)];
  const width = random.range(0.8, 2) * size;
  const life = random.range(0.5, 1.2);
  effects.spawnParticle(fromX, fromY, fromZ, vx, vy, vz, ...colour, opacity, width, life, look);
}

/** The exhaust of a sunken tank boils up on the water: deep water shows nothing else of it. */
export function bubbleUp(
  effects: Pick<WorldEffects, 'spawnParticle'>,
  random: GameRandom,
  { x, z }: Point3,
  level: number,
): void {
  for (let bubble = 0; bubble < BUBBLES; bubble++) {
    const [dx, dz] = [random.range(-1.6, 1.6), random.range(-1.6, 1.6)];
    const [rise, size, life] = [random.range(1.5, 3.5), random.range(0.7, 1.4), random.range(0.6, 1)];
    effects.spawnParticle(x + dx, level + 0.2, z + dz, dx, rise, dz, ...water.colour, 0.7, size, life, water.look);
  }
}
