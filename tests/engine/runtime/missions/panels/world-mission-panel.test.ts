import { expect, test } from 'vitest';
import type { CellMissionState } from '../../../../../src/engine/contracts/worlds/cell-layer';
import { WorldMissionPanel } from '../../../../../src/engine/runtime/missions/panels/world-mission-panel';
import { WorldMissions } from '../../../../../src/engine/runtime/missions/world-missions';
import { fakeHost } from '../../../../play/fake-host';

const won = { enemyDna: 0, virusesRemaining: 0, membraneRemaining: 0, completed: true };

function cellMission(seed: number | undefined = 5) {
  const host = fakeHost();
  const mission: CellMissionState = {
    seed,
    profile: 'wide',
    ownDna: 100,
    ownDnaMax: 100,
    enemyDna: 160,
    enemyDnaMax: 160,
    virusesRemaining: 3,
    membraneRemaining: 2,
    captured: false,
    target: { id: 'v', kind: 'driller', position: [30, 8, 0] },
  };
  const paid: number[] = [];
  const open = () => {
    const panel = new WorldMissionPanel(host.page, host.events);
    const missions = new WorldMissions({
      storage: host.storage,
      player: { pos: { x: 0, y: 0, z: 0 }, alive: true, hp: 50 },
      feed: { reward: (points) => paid.push(points), message() {} },
    });
    return {
      missions,
      observe(...step: Parameters<WorldMissions['observe']>) {
        const result = missions.observe(...step);
        panel.show(missions.shown);
        return result;
      },
    };
  };
  const newWorld = () => ({ missionState: () => ({ ...mission }) });
  return { host, mission, paid, open, newWorld };
}

test('a saved DNA is paid once for a map, in every later world and page, too', () => {
  const { mission, paid, open, newWorld, host } = cellMission();
  const panel = open();
  const cell = newWorld();
  const progress = [{ virusesRemaining: 0 }, won].map((news) => {
    Object.assign(mission, news);
    const result = panel.observe(1, { active: 'cell', cell });
    const { styles, attributes } = host.page;
    return [styles.get('world-mission-meter width'), attributes.get('world-mission data-status'), result?.reason];
  });
  expect(progress).toEqual([
    ['25.0%', 'active', undefined],
    ['100.0%', 'complete', 'СВОЯ СВЕТИТСЯ'],
  ]);
  expect(panel.observe(1, { active: 'cell', cell })).toBeUndefined();
  expect(panel.missions.state()).toMatchObject({ reward: 600, alreadyClaimed: false, status: 'complete' });
  const later = open();
  expect(later.observe(1, { active: 'cell', cell: newWorld() })?.success).toBe(true);
  expect(later.missions.state()).toMatchObject({ reward: 0, alreadyClaimed: true });
  expect(paid).toEqual([600]);
});

test('without a seed nothing is paid, and an ended attempt stays ended', () => {
  const { mission, paid, open, newWorld, host } = cellMission(Number.NaN);
  const panel = open();
  const cell = newWorld();
  panel.observe(1, { active: 'cell', cell });
  mission.ownDna = 0;
  expect(panel.observe(1, { active: 'cell', cell })?.success).toBe(false);
  Object.assign(mission, won, { ownDna: 100 });
  for (let second = 0; second < 6; second++) expect(panel.observe(1, { active: 'cell', cell })).toBeUndefined();
  expect(panel.missions.state()).toMatchObject({ status: 'failed', visible: false });
  expect(host.page.shown.get('world-mission')).toBe(false);
  expect(paid).toEqual([]);
});

test('shows the way, the losses and the danger, in further worlds only', () => {
  const { mission, open, newWorld, host } = cellMission();
  const { page } = host;
  const panel = open();
  const cell = newWorld();
  panel.observe(1, { active: 'cell', cell });
  expect(page.texts.get('world-mission-target')).toBe('ВИРУС У ПОРЫ · В · 31 м · ↑8 м');
  expect(page.texts.get('world-mission-step')).toBe('1/4');
  expect(page.shown.get('world-mission-vitals')).toBe(true);
  const bars = ['own', 'enemy'].map((side) => page.styles.get(`world-mission-${side}-dna-bar width`));
  expect(bars).toEqual(['100.0%', '100.0%']);
  mission.ownDna = 30;
  panel.observe(1, { active: 'cell', cell, paused: true });
  expect(page.texts.get('world-mission-own-dna-value')).toBe('100%');
  panel.observe(1, { active: 'cell', cell });
  expect(page.texts.get('world-mission-own-dna-loss')).toBe('−70');
  expect(page.attributes.get('world-mission data-dna-danger')).toBe('true');
  panel.observe(1, { active: 'cell', cell });
  panel.observe(1, { active: 'cell', cell });
  expect(page.texts.get('world-mission-own-dna-loss')).toBe('');
  expect(panel.missions.target?.id).toBe('v');
  panel.observe(1, { active: 'surface' });
  expect(page.classes.has('world-mission-active')).toBe(false);
  expect(panel.missions.target).toBeUndefined();
  panel.observe(1, { active: 'cell', cell });
  host.send('korvant:end', { victory: false, score: 0 });
  expect(page.shown.get('world-mission')).toBe(false);
});
