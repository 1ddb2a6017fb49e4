import { Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import type { TrainCarPiece, TrainPiece } from '../../../../src/engine/contracts/set-pieces';
import {
  ContractBoard,
  type ContractTarget,
  contractDone,
} from '../../../../src/engine/flat-world/sites/contract-board';
import { listMapContracts } from '../../../../src/engine/flat-world/sites/map-contracts';
import { ContractPanel } from '../../../../src/engine/runtime/missions/panels/contract-panel';
import { FakePage } from '../../../play/fake-page';

const pos = { x: 10, y: 0, z: 20 };

function target(kind: string, tags: string[] = [], more: Partial<ContractTarget> = {}) {
  const parts = new Map(tags.map((tag, id) => [id, { tag }]));
  return { kind, alive: true, pos, ...more, parts };
}

const office = () => ({ reward: vi.fn(), announce: vi.fn() });

test('a house is done when a quarter of its walls and roof is left, however much decor it lost', () => {
  const house = target('house', ['foundation', 'window', 'floor', 'wall', 'wall', 'wall', 'wall']);
  const pay = office();
  const board = new ContractBoard([house], pay);
  for (const [id, done] of [
    [0, 0],
    [1, 0],
    [2, 0],
    [3, 0],
    [4, 0],
    [5, 1],
  ] as const) {
    house.parts.delete(id);
    board.update();
    expect(board.done).toBe(done);
  }
  board.update();
  expect(pay.reward.mock.calls).toEqual([[180, 'КОНТРАКТ: ДОМ']]);
  expect(pay.announce.mock.calls).toEqual([['КОНТРАКТ ВЫПОЛНЕН']]);
});

test.each<[string, ContractTarget, boolean]>([
  ['gone for good', target('house', ['wall'], { alive: false }), true],
  ['guards that have not come yet', target('defenders', [], { group: { spawned: false, enemies: [] } }), false],
  [
    'one guard left',
    target('defenders', [], { group: { spawned: true, enemies: [{ alive: false }, { alive: true }] } }),
    false,
  ],
  ['guards beaten', target('defenders', [], { group: { spawned: true, enemies: [{ alive: false }] } }), true],
  ['the last tree on its way down', target('forest', [], { trees: [{ alive: true, falling: true }] }), true],
  ['a wood with one tree left', target('forest', [], { trees: [{ alive: false }, { alive: true }] }), false],
  ['half a hatch', target('silo-hatch', ['hatch'], { lids: [0, 1] }), false],
  ['a cabin whose cable broke', target('gondola', ['cabin'], { core: 0, cableway: { broken: true } }), true],
  ['a small rocket on its way', target('pocketrocket', ['stage'], { phase: 'launch', flightAge: 27 }), false],
  ['a small rocket out of reach', target('pocketrocket', ['stage'], { phase: 'launch', flightAge: 29 }), true],
])('%s', (_, entity, done) => {
  expect(contractDone(entity)).toBe(done);
});

test('the next contract is the next open one', () => {
  const targets = ['house', 'hangar', 'fuel'].map((kind) => ({ ...target(kind, ['wall']), alive: true }));
  const board = new ContractBoard(targets, office());
  for (const index of [1, 2]) (targets[index] as { alive: boolean }).alive = false;
  board.update();
  expect(board.next()?.id).toBe(0);
  board.selected = 1;
  expect(board.next()?.id).toBe(0);
  (targets[0] as { alive: boolean }).alive = false;
  board.update();
  expect(board.next()?.id).toBe(0);
});

test('a train that drives off the map pays nothing; the contract is then for the next one', () => {
  const makeTrain = () => {
    const cars = [0, 1].map(() => ({ kind: 'train', alive: true, isGone: false, pos: new Vector3() }));
    return { cars: cars as (TrainCarPiece & { alive: boolean; isGone: boolean })[], rig: { speed: 11 } };
  };
  const first = makeTrain();
  let train: TrainPiece | null = first;
  const pay = office();
  const entities: GameEntity[] = [...first.cars];
  const board = listMapContracts({ landmarks: [], entities, guards: [], sites: [], train: () => train }, pay);
  for (const car of first.cars) car.alive = false;
  train = null;
  board.update();
  expect(board.done).toBe(0);

  const second = makeTrain();
  train = second;
  for (const car of second.cars.slice(1)) car.isGone = true;
  board.update();
  expect(board.items.map(({ done }) => done)).toEqual([false, true]);
  expect(pay.reward).toHaveBeenCalledTimes(1);
});

test('the way to the forest leads to a tree that still stands', () => {
  const trees = [1, 2, 3].map((x) => ({ kind: 'tree', alive: true, falling: false, pos: new Vector3(x, 0, 0) }));
  const entities = trees as unknown as GameEntity[];
  const board = listMapContracts({ landmarks: [], entities, guards: [], sites: [], train: () => null }, office());
  const ways = trees.map((tree) => {
    const { x } = board.items[0]?.entity.pos ?? {};
    tree.falling = true;
    return x;
  });
  expect(ways).toEqual([1, 2, 3]);
  board.update();
  expect(board.done).toBe(1);
});

test('the panel leads from contract to contract', () => {
  const hangar = { ...target('hangar', ['wall']), alive: true };
  const landmarks = [hangar, target('airdefense', ['gun'])] as unknown as GameEntity[];
  const sites = [{ id: 'silo', name: 'ШАХТА', hint: '', x: 40, y: 0, z: 20, r: 11 }];
  const guards = ['silo', 'port'].map((id) => ({ id, site: pos, spawned: true, enemies: [{ alive: false }] }));
  const board = listMapContracts({ landmarks, entities: [], guards, sites, train: () => null }, office());
  expect(board.items.map(({ title }) => title)).toEqual(['АНГАР', 'ПВО', 'ОХРАНА / ШАХТА', 'ОХРАНА / port']);

  const page = new FakePage();
  const places: { sites: typeof sites; focusedSiteId?: string } = { sites };
  const arcade = { focus: 'train' as string | null };
  const panel = new ContractPanel({ page, mode: 'contracts', board, places, arcade });
  expect(places.focusedSiteId).toBe('silo');
  expect(arcade.focus).toBeNull();

  hangar.alive = false;
  board.update();
  panel.update();
  expect(page.texts.get('contract-0')).toBe('✓ 1. АНГАР');
  expect(page.texts.get('contract-count')).toBe('3 / 4 контрактов');
  expect(page.texts.get('contract-toggle')).toBe('СНОС 3/4');
  page.press('contract-next');
  expect(board.selected).toBe(1);
});
