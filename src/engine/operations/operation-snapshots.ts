import type { SetPieces } from '../contracts/set-pieces';
import type { LayerName } from '../contracts/sub-world';
import type { Apocalypse } from '../contracts/worlds/apocalypse';
import type { LowerLayer } from '../contracts/worlds/lower-layer';
import type { DescentSnapshot } from './descent-story';
import type { OperationSnapshot } from './operation-runner';

export interface CoopFlock {
  state(): { released: boolean; escaped: number; alive: number };
}

/** A map as the rules of the timed operations see it. */
export function operationSnapshot(
  arcade: Pick<SetPieces, 'state' | 'counters' | 'train'>,
  rocket: OperationSnapshot['rocket'],
  flock: CoopFlock | undefined,
  /** Metres that the cargo has come. */
  travel: number,
): OperationSnapshot {
  const { train, submarine } = arcade.state();
  const { interceptions, detonations } = arcade.counters;
  const speed = arcade.train?.cars[0]?.body.velocity.length() ?? 0;
  return {
    rocket,
    train: train ? { motor: train.motor, cars: train.cars, speed, travel } : undefined,
    sub: submarine ?? undefined,
    coop: flock?.state(),
    interceptions,
    detonations,
  };
}

/** The descent's places, in whichever world the player is. */
export function descentSnapshot(
  layer: LayerName,
  gate: { readonly opened: boolean } | undefined,
  lower: Partial<Pick<LowerLayer, 'mechanisms' | 'remaining' | 'cooling' | 'flight'>> | undefined,
  apocalypse: Pick<Apocalypse, 'phase' | 'boss'> | undefined,
): DescentSnapshot {
  return {
    layer,
    gate: gate && { opened: gate.opened },
    lower: lower && {
      remaining: lower.remaining?.(),
      sluice: lower.mechanisms?.find((mechanism) => mechanism.kind === 'sluice')?.active === true,
      flight: Boolean(lower.flight),
      cooling: lower.cooling?.state(),
    },
    apocalypse: apocalypse && { phase: apocalypse.phase, boss: apocalypse.boss !== null },
  };
}
