import type { SetPieces } from '../../contracts/set-pieces';
import type { LayerName } from '../../contracts/sub-world';
import type { Apocalypse } from '../../contracts/worlds/apocalypse';
import type { DescentSnapshot } from './descent-story';
import { hasCore, type LaunchPort } from './launch-port';
import type { OperationSnapshot } from './operation-runner';
import type { StoryLowerWorld } from './story-target';

export interface CoopFlock {
  state(): { released: boolean; escaped: number; alive: number };
}

/** The flat map as the rules of the timed operations see it. */
export function operationSnapshot(
  arcade: SetPieces,
  port: LaunchPort | undefined,
  flock: CoopFlock | undefined,
  /** Metres that the cargo has come. */
  travel: number,
): OperationSnapshot {
  const { train, submarine } = arcade.state();
  const { interceptions, detonations } = arcade.counters;
  const { rocket } = port ?? {};
  const speed = arcade.train?.cars[0]?.body.velocity.length() ?? 0;
  return {
    rocket: rocket && { phase: rocket.phase, countdown: rocket.countdown, core: hasCore(rocket) },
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
  lower: StoryLowerWorld | undefined,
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
