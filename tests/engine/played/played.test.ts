import { expect, test } from 'vitest';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { startRun } from '../../play/bots/flat-map/run';

interface Scenario {
  query: string;
  /** Seconds of play within which the run has to end; the bot needs a fraction of them. */
  within: number;
  /** How the end screen begins. */
  ends: RegExp;
  /** Nobody touches a key. */
  idle?: true;
  prepare?(game: FlatGame): void;
}

const operation = (id: string, map: string) => `mode=operations&operation=${id}&world=${map}`;

/** Whether the bot outlives a long fight, or slides into the world below, is luck; whether the fight can be ended is not. */
function spare({ godMode, gate }: FlatGame): void {
  godMode.set(true);
  for (const ice of gate?.parts.values() ?? []) ice.hp = Number.POSITIVE_INFINITY;
}

const scenarios: Scenario[] = [
  { query: 'mode=tasks&world=classic&seed=1', within: 60, ends: /^КОРВАНТ РАЗОБРАН\nЗАДАЧКИ: 3\/3/ },
  { query: `${operation('launch', 'classic')}&intro=1&seed=2`, within: 60, ends: /^ДАЧА СПАСЕНА/ },
  // This code has no room for a tank within 400 m of the rocket.
  { query: `${operation('launch', 'wide')}&seed=11`, within: 95, ends: /^ДАЧА СПАСЕНА/ },
  { query: `${operation('freight', 'wide')}&seed=12`, within: 60, ends: /^ДАЧА СПАСЕНА/, prepare: spare },
  // Here the train runs the other way round.
  { query: `${operation('freight', 'wide')}&seed=7`, within: 60, ends: /^ДАЧА СПАСЕНА/, prepare: spare },
  { query: `${operation('fishing', 'classic')}&seed=3`, within: 60, ends: /^ДАЧА СПАСЕНА/ },
  { query: `${operation('coop', 'classic')}&seed=11`, within: 120, ends: /^ДАЧА СПАСЕНА/ },
  {
    query: `${operation('launch', 'classic')}&intro=1&seed=2`,
    idle: true,
    within: 63,
    ends: /СОРВАНА\nРАКЕТА УЛЕТЕЛА/,
  },
  {
    query: `${operation('freight', 'classic')}&seed=2`,
    idle: true,
    within: 65,
    ends: /СОРВАНА\nСЮРПРИЗ/,
    prepare: spare,
  },
  { query: `${operation('fishing', 'classic')}&seed=3`, idle: true, within: 65, ends: /СОРВАНА\nУЛОВ/, prepare: spare },
  {
    query: 'mode=campaign&world=classic&seed=10',
    within: 900,
    ends: /^ОПЕРАЦИЯ ЗАВЕРШЕНА\n/,
    prepare(game) {
      spare(game);
      // The last two waves: the submarine, the bombers and every tier of tank.
      game.waves.wave = 6;
    },
  },
  { query: 'mode=contracts&world=classic&seed=2', within: 1500, ends: /ЧЕТЫРЕ РАЙОНА РАЗОБРАНЫ/, prepare: spare },
];

test.each(scenarios)('$query ends with $ends', async ({ query, within, ends, idle, prepare }) => {
  const { game, host, play, wait } = await startRun(query);
  prepare?.(game);
  await (idle ? wait(within) : play(within));
  expect(host.page.texts.get('ovmsg')).toMatch(ends);
  expect(host.sent.filter(({ event }) => event === 'korvant:end')).toHaveLength(1);
  if (query.includes('contracts')) expect(game.contracts.done, 'each of them').toBe(game.contracts.total);
  const isTutorialWon = query.includes('intro=1') && !idle;
  expect(host.storage.getItem('tank_first_minute')).toBe(isTutorialWon ? 'done' : undefined);
  expect(game.journal.state().entries).toEqual([]);
});
