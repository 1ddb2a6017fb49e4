import { Vector3 } from 'three';
import type { ArcadeContext, ArcadeImpact } from '../../../../src/engine/contracts/structure-context';
import { ArcadeWorld, type ArcadeWorldOptions } from '../../../../src/engine/structures/set-pieces/set-piece-director';
import { structureYard } from '../structure-yard';

const STEP = 1 / 60;

/** Level ground with a straight railway, on which a director plays its pieces; it writes down what they ask for. */
export function mischiefYard(options: ArcadeWorldOptions & { ground?: number; half?: number } = {}) {
  const { ground = 5, half = 130 } = options;
  const yard = structureYard({ ground });
  const rewards: [name: string, points: number, chain: number | undefined][] = [];
  const impacts: ArcadeImpact[] = [];
  const player = new Vector3(0, ground, 0);
  const context: ArcadeContext = {
    ...yard.context,
    half,
    railX: -92,
    railH: () => ground,
    ground: () => ground,
    riverZ: () => 0,
    player: () => player,
    register(entity) {
      yard.context.register(entity);
      if (entity.body) entity.body.gameEntity = entity;
    },
    ring() {},
    sound() {},
    reward: (points, name, chain) => void rewards.push([name, points, chain]),
    impact: (blow) => impacts.push(blow) < 0,
  };
  const arcade = new ArcadeWorld(context, options);
  return {
    ...yard,
    arcade,
    player,
    rewards,
    impacts,
    step(seconds: number) {
      for (let count = Math.round(seconds / STEP); count > 0; count--) {
        arcade.preStep(STEP);
        yard.physics.step(STEP);
        arcade.update(STEP);
      }
    },
  };
}
