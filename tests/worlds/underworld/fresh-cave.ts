import { roundSpec } from '../../../src/catalogues/round-spec';
import type { UnderworldContext } from '../../../src/engine/contracts/world-context';
import { Underworld } from '../../../src/worlds/underworld';
import type { SpawnSite } from '../../../src/worlds/underworld/cave-life';
import { breakOff, caveGame, emptyCave, standIn } from '../../play/games/cave-game';

export const STEP = 1 / 60;
export const HEAVY = roundSpec('he');

/** One running game in which worlds without creatures are made; they note what they would tell the game. */
export async function caveMaker() {
  const { game, host, world: first } = await caveGame();
  function freshWorld(changes: Partial<UnderworldContext> = {}) {
    const wounds: Record<string, number> = {};
    const messages: string[] = [];
    const hands = { throttle: 0, steer: 0, brake: false };
    const world = new Underworld({
      ...first.ctx,
      drive: () => hands,
      damage(amount, reason) {
        wounds[reason] = (wounds[reason] ?? 0) + amount;
        return undefined;
      },
      message: (text) => messages.push(text),
      ...changes,
    });
    emptyCave(world);
    world.enter();
    const { cave } = world;
    const run = (seconds: number, afterStep?: () => void) => {
      for (let step = 0; step < Math.round(seconds / STEP); step++) {
        world.step(STEP);
        afterStep?.();
      }
    };
    const put = (site: Omit<SpawnSite, 'id'>) => {
      const creature = standIn({ ...site, id: cave.life.creatures.length });
      cave.life.creatures.push(creature);
      return creature;
    };
    const setOff = (mechanism: number) =>
      breakOff(world.mechanisms[mechanism]!.structure, world.mechanisms[mechanism]!.trigger);
    const park = (x: number, z: number) => cave.driver.setDown({ x, y: cave.height(x, z), z }, 0);
    return { ...cave, world, player: world.player, wounds, messages, hands, run, put, setOff, park };
  }
  return { game, host, first, freshWorld };
}
