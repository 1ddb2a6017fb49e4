import { clamp } from '../math/scalars';
import { type PatternEntry, SkinTable } from './skins';
import { type TankClass, TankClassTable } from './tank-classes';

/** What a skin does to the player's tank, as factors. */
type TankTraits = Required<Pick<PatternEntry, 'hp' | 'speed' | 'reload' | 'turn' | 'spread' | 'mud' | 'fire'>>;

/** The player's tank: its class with the skin's factors applied. */
export interface TankSpec extends TankClass, Pick<TankTraits, 'mud' | 'fire'> {
  traits: TankTraits;
}

function traitsOf(skin: string): TankTraits {
  const entry = SkinTable[Object.hasOwn(SkinTable, skin) ? (skin as keyof typeof SkinTable) : 'army'];
  if (entry.cosmetic) return { hp: 1, speed: 1, reload: 1, turn: 1, spread: 1, mud: 1, fire: 1 };
  return {
    hp: clamp(entry.hp, 0.8, 1.25),
    speed: clamp(entry.speed, 0.72, 1.25),
    reload: clamp(entry.reload, 0.8, 1.2),
    turn: clamp(entry.turn, 0.75, 1.2),
    spread: clamp(entry.spread, 0.6, 1.5),
    mud: entry.mud,
    fire: entry.fire ?? 1,
  };
}

/** Unknown ids read as the universal tank and its plain paint. */
export function tankSpec(model = 'worker', skin = 'army'): TankSpec {
  const tank = TankClassTable[Object.hasOwn(TankClassTable, model) ? (model as keyof typeof TankClassTable) : 'worker'];
  const traits = traitsOf(skin);
  return {
    ...tank,
    hp: Math.round(tank.hp * traits.hp),
    speed: tank.speed * traits.speed,
    reload: tank.reload * traits.reload,
    turn: tank.turn * traits.turn,
    spread: tank.spread * traits.spread,
    mud: traits.mud,
    fire: traits.fire,
    traits,
  };
}
