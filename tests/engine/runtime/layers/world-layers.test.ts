import { Group } from 'three';
import { expect, test } from 'vitest';
import { WorldLayers } from '../../../../src/engine/runtime/layers/world-layers';

/** A world that writes down what is asked of it. */
function stubWorld(name: string, log: string[], refusals = 0) {
  let refused = 0;
  return {
    enter: (options?: { resume?: boolean }) => {
      log.push(`${name} ${options?.resume ? 'resumes' : 'enters'}`);
      if (refused++ < refusals) throw new Error(`${name} is shut`);
    },
    leave: (options?: { suspend?: boolean }) => log.push(`${name} ${options?.suspend ? 'waits' : 'ends'}`),
    step: () => log.push(`${name} steps`),
    replay: { active: false },
    render: () => log.push(`${name} draws`),
  } as never;
}

function setUp() {
  const log: string[] = [];
  const surface = new Group();
  const layers = new WorldLayers(surface);
  const load = (name: string, refusals?: number) => async () => stubWorld(name, log, refusals);
  return { log, surface, layers, load };
}

test('worlds nest: each one left leads back to where it was entered from', async () => {
  const { log, surface, layers, load } = setUp();
  expect(await layers.enter(load('lower'))).toBe(true);
  expect(await layers.enterGlobe(load('globe'))).toBe(false);
  await layers.enterCell(load('cell'));
  await layers.enterPlanet(load('planet'));
  const path = [];
  while (layers.leave({ suspend: true })) path.push(layers.active);
  expect(path).toEqual(['cell', 'lower', 'surface']);
  expect(surface.visible).toBe(true);
  expect(log.filter((line) => line.endsWith('resumes'))).toEqual(['cell resumes', 'lower resumes']);
});

test('a loaded world is entered within the call and never loaded again', async () => {
  const { layers, load } = setUp();
  await layers.enter(load('lower'));
  layers.leave();
  const entry = layers.enter(() => Promise.reject(new Error('loaded twice')));
  expect(layers.active).toBe('lower');
  expect(await entry).toBe(true);
});

test('a failed entry puts the player back where he was', async () => {
  const { log, surface, layers, load } = setUp();
  const failure = layers.enterCell(() => Promise.reject(new Error('no such world')));
  expect(layers.state()).toMatchObject({ active: 'loading', surfaceVisible: false });
  await expect(failure).rejects.toThrow('no such world');
  expect(layers.state()).toMatchObject({ active: 'surface', surfaceVisible: true, error: 'no such world' });

  await layers.enter(load('lower'));
  log.length = 0;
  await expect(layers.enterCell(load('cell', 1))).rejects.toThrow('cell is shut');
  expect(log).toEqual(['lower waits', 'cell enters', 'lower resumes']);
  expect([layers.active, surface.visible, layers.state().cellLoaded]).toEqual(['lower', false, true]);
  expect(await layers.enterCell(load('another cell'))).toBe(true);
  expect(log).not.toContain('another cell enters');
});

test('only the active world steps, and none while it loads or replays', async () => {
  const { log, layers, load } = setUp();
  let afterSteps = 0;
  layers.afterStep = () => afterSteps++;
  const step = () => layers.step(1 / 60, () => log.push('surface steps'));
  step();
  const entry = layers.enterGlobe(load('globe'));
  step();
  await entry;
  step();
  layers.isReplaying = () => true;
  step();
  expect(log.filter((line) => line.endsWith('steps'))).toEqual(['surface steps', 'globe steps']);
  expect(afterSteps).toBe(2);
});
