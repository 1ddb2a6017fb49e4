import type { FuelTank } from '../buildings/fuel-tank';
import type { DestructibleStructure } from '../model/destructible-structure';

/** A structure whose core powers others. */
export interface PoweredStructure extends DestructibleStructure {
  core: number;
}

export interface LaunchPad extends DestructibleStructure {
  deck: number;
}

interface Rocket extends DestructibleStructure {
  stages: readonly number[];
  engines: readonly number[];
  pad: LaunchPad;
  fuel: FuelTank;
  generator: PoweredStructure;
}

/** A rocket flies with this many of its nine engines. */
export const ENGINES_NEEDED = 5;

/** How many of the parts still stand. */
export function countStanding({ parts }: DestructibleStructure, ids: readonly number[]): number {
  return ids.reduce((standing, id) => standing + (parts.has(id) ? 1 : 0), 0);
}

/** Whole stages, enough engines, power, cold fuel and a deck to stand on. */
export function isReadyToLaunch(rocket: Rocket): boolean {
  const { stages, engines, pad, fuel, generator } = rocket;
  return (
    countStanding(rocket, stages) === stages.length &&
    countStanding(rocket, engines) >= ENGINES_NEEDED &&
    generator.parts.has(generator.core) &&
    fuel.alive &&
    fuel.burnTime === 0 &&
    pad.parts.has(pad.deck)
  );
}
