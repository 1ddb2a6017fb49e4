import { expect, test } from 'vitest';
import type { PlayMode } from '../../../../src/catalogues/ids';
import { SpawnProtection } from '../../../../src/engine/combat/tank/spawn-protection';
import type { PlayerRecord } from '../../../../src/engine/contracts/player-record';
import type { TankPhysics } from '../../../../src/engine/contracts/tank-physics';
import { OperationRunner } from '../../../../src/engine/operations/operation-runner';
import { type RunContext, RunLifecycle } from '../../../../src/engine/runtime/run/run-lifecycle';
import { recordLine } from '../../../../src/engine/runtime/state/record-line';
import { Scoreboard } from '../../../../src/engine/runtime/state/scoreboard';
import { type RunRecord, readRunRecords } from '../../../../src/store/run-records';
import { fakeHost } from '../../../play/fake-host';

function newRun(mode: PlayMode = 'campaign', more: Partial<RunContext> = {}) {
  const host = fakeHost();
  let reloads = 0;
  host.reload = () => reloads++;
  const score = new Scoreboard();
  const player = { alive: true, hp: 100 } as PlayerRecord;
  const runner =
    mode === 'operations'
      ? new OperationRunner('coop', { begin() {}, snapshot: () => ({ interceptions: 0, detonations: 0 }) })
      : undefined;
  const protection = new SpawnProtection();
  const hands = { isHeard: false, holdsMouse: false };
  const run = new RunLifecycle({
    mode,
    map: 'classic',
    seed: () => 7,
    host,
    player,
    score,
    feed: { reward() {}, message() {}, showBigText() {} },
    protection,
    sound: {
      resume(volume) {
        hands.isHeard = volume > 0;
      },
      suspend() {
        hands.isHeard = false;
      },
      engineOff() {},
    },
    volume: () => 1,
    resetInput() {},
    lockPointer() {
      hands.holdsMouse = true;
    },
    unlockPointer() {
      hands.holdsMouse = false;
    },
    replayActive: () => false,
    replay: { seal: () => true },
    hasReplay: () => true,
    surfacePhysics: { setCrawl: () => false, drive() {} } as unknown as TankPhysics,
    currentWorld: () => undefined,
    enterGlobe() {},
    isOnSurface: () => true,
    beginOperation: () => runner?.begin(),
    operation: () => runner,
    blowUpTank: () => {
      player.alive = false;
    },
    wave: () => 3,
    arcade: () => undefined,
    tasksDone: () => 2,
    tracksDamaged: () => false,
    ...more,
  });
  return {
    run,
    host,
    score,
    player,
    protection,
    hands,
    runner,
    reloads: () => reloads,
    stored: () => host.storage.read<RunRecord[]>('tank_runs', []),
    events: () => host.sent.map(({ event }) => event),
    wait(seconds: number) {
      for (let step = 0; step < seconds * 60; step++) if (run.started && !run.paused) run.stepDeath(1 / 60);
    },
  };
}

test('pauses only a running run', () => {
  const { run, events, protection, hands, host } = newRun();
  run.pause();
  run.resume();
  expect(protection.remaining).toBe(6);
  protection.clear();
  const isMenuHidden = () => ['ov hide', 'hud on'].map((name) => host.page.classes.has(name));
  run.pause();
  expect(host.page.texts.get('ovmsg')).toBe('ПАУЗА');
  expect([isMenuHidden(), hands]).toEqual([[false, false], { isHeard: false, holdsMouse: false }]);
  run.resume();
  expect([isMenuHidden(), hands]).toEqual([[true, true], { isHeard: true, holdsMouse: true }]);
  expect(protection.remaining).toBe(0);
  run.finishRun(true);
  expect([hands.holdsMouse, host.page.shown.get('operation-next')]).toEqual([false, false]);
  run.pause();
  expect(events()).toEqual(['korvant:resume', 'korvant:pause', 'korvant:resume', 'korvant:end']);
});

test('a lost tank ends the run after a moment of play, and no victory comes in between', () => {
  const { run, wait, stored, reloads, hands, host } = newRun();
  run.resume();
  run.destroyPlayerTank('КАМНЕПАД');
  expect(hands.holdsMouse).toBe(false);
  wait(2);
  run.finishRun(true, 'ЗАДАЧИ');
  run.pause();
  wait(5);
  run.startButtonAction();
  expect(run).toMatchObject({ ended: false, paused: false, dying: true });
  wait(0.7);
  expect(stored()).toMatchObject([{ victory: false, reason: 'КАМНЕПАД', wave: 3, world: 'classic', seed: 7 }]);
  expect(host.page.texts.get('replay-result')).toBe('ПОВТОР ГИБЕЛИ ТАНКА ↺');
  run.finishRun(false);
  run.startButtonAction();
  expect(stored()).toHaveLength(1);
  expect(reloads()).toBe(1);
});

test('keeps the best score of every end and the best time of won operations', () => {
  const { run, host, score, runner } = newRun('operations');
  host.storage.setItem('tank_korvant_best', 900);
  host.storage.setItem('tank_operation_best_coop_classic', 40.25);
  run.resume();
  runner?.update(33.333);
  score.score = 512.4;
  run.finishRun(true, 'ВОСЬМЕРО СВАЛИЛИ. ПЕТУХ ГЛАВНЫЙ.');
  expect(host.storage.getItem('tank_korvant_best')).toBe('900');
  expect(host.storage.getItem('tank_operation_best_coop_classic')).toBe('33.333');
  expect(host.page.texts.get('ovmsg')?.split('\n')).toEqual([
    'ДАЧА СПАСЕНА',
    'ВОСЬМЕРО СВАЛИЛИ. ПЕТУХ ГЛАВНЫЙ.',
    '512 ОЧКОВ · 33.3 с',
    'ОДНИМ ПИСЬМОМ',
  ]);
  for (const button of ['operation-next', 'replay-result'] as const) expect(host.page.shown.get(button)).toBe(true);
  expect(host.sent.at(-1)).toEqual({ event: 'korvant:end', detail: { victory: true, score: 512 } });
});

test.each([
  { stored: '20', best: '20' },
  { stored: 'soon', best: '30' },
  { stored: '-4', best: '30' },
])('a win in 30 s after the best time "$stored" leaves $best, and no damaged run', ({ stored: time, best }) => {
  const { run, host, runner, score, stored } = newRun('operations');
  score.stats.shots = 5;
  host.storage.setItem('tank_operation_best_coop_classic', time);
  host.storage.write('tank_runs', [null, 7, { date: 'never' }]);
  expect(recordLine(host.storage, 'classic', 'coop')).toBe(time === best ? 'ЛУЧШЕЕ ВРЕМЯ: 20.0 с' : 'РЕКОРД: 0');
  run.resume();
  runner?.update(30);
  run.finishRun(true);
  expect(host.storage.getItem('tank_operation_best_coop_classic')).toBe(best);
  expect(host.page.texts.get('ovmsg')).toMatch(/ВНЕШТАТНЫЙ ДЕМОНТАЖНИК$/);
  expect(stored()).toHaveLength(1);
  expect(readRunRecords(host.storage)).toEqual(stored());
});

test('a lost tank loses the operation at once', () => {
  const { run, runner } = newRun('operations');
  run.resume();
  run.destroyPlayerTank('МИНА');
  expect(runner?.state()).toMatchObject({ phase: 'failed', reason: 'ТАНК НЕ ВЫДЕРЖАЛ: МИНА' });
});

test('a run that is left for another page counts as it stands, once', () => {
  const { run, score, stored } = newRun();
  run.resume();
  score.score = 70;
  run.leave();
  run.finishRun(true);
  expect(stored()).toMatchObject([{ victory: false, score: 70 }]);
});

test('the results keep the last twenty runs, the newest on top, whether lost or won', () => {
  const { run, host, stored } = newRun();
  run.resume();
  run.finishRun(true);
  host.storage.write('tank_runs', Array(20).fill(stored()[0]));
  const next = newRun('campaign', { host });
  next.run.resume();
  next.run.finishRun(false);
  expect(readRunRecords(host.storage).map(({ victory }) => victory)).toEqual([false, ...Array(19).fill(true)]);
});

test('the globe has a record of its own', () => {
  const { run, host, score } = newRun('sandbox', { map: 'arcade-globe' });
  host.storage.setItem('tank_korvant_best', 900);
  run.resume();
  score.score = 50;
  run.finishRun(true);
  const records = (['arcade-globe', 'classic'] as const).map((map) => recordLine(host.storage, map));
  expect(records).toEqual(['РЕКОРД: 50', 'РЕКОРД: 900']);
});

test('a burst of pellets is no more than a perfect shot', () => {
  const { run, host, score, stored } = newRun();
  const stats = { shots: 1, hits: 7, kills: 2 };
  run.resume();
  Object.assign(score.stats, stats);
  run.finishRun(false);
  expect(stored()).toMatchObject([stats]);
  expect(host.page.texts.get('ovmsg')).toMatch(/ТОЧНОСТЬ: 100%/);
});

test('a replay silences the engine and gives the run back as it was', () => {
  let silenced = 0;
  const { run } = newRun('campaign', { sound: { resume() {}, suspend() {}, engineOff: () => silenced++ } });
  run.resume();
  run.holdForReplay(true);
  expect(run.paused).toBe(true);
  expect(silenced).toBe(1);
  run.holdForReplay(false);
  expect(run.paused).toBe(false);
  run.pause();
  run.holdForReplay(true);
  run.holdForReplay(false);
  expect(run.paused).toBe(true);
});
