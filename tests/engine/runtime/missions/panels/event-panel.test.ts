import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { PlayerRecord } from '../../../../../src/engine/contracts/player-record';
import type { EventCard } from '../../../../../src/engine/contracts/set-pieces';
import { WorldPlaces } from '../../../../../src/engine/flat-world/sites/world-places';
import { EventPanel } from '../../../../../src/engine/runtime/missions/panels/event-panel';
import { FakePage } from '../../../../play/fake-page';

test('danger comes before a contract, a contract before a place, and the arrow points there', () => {
  const page = new FakePage();
  const places = new WorldPlaces();
  places.sites.push({ id: 'dish', name: 'ТАРЕЛКА', hint: 'Слушает.', x: -30, y: 0, z: 40, r: 5 });
  const player = { pos: new Vector3(), yaw: 0.5, ty: -0.5 } as PlayerRecord;
  let event: EventCard | null = null;
  let contract: { title: string; done: boolean; entity: { pos: Vector3 } } | undefined;
  const arcade = { hud: () => event };
  const panel = new EventPanel({ page, player, places, arcade, contract: () => contract, isDealtWith: () => false });
  const title = (): string | undefined => {
    panel.update();
    return page.shown.get('arcade-panel') ? page.texts.get('event-title') : undefined;
  };
  expect(title()).toBeUndefined();
  event = { title: 'ПОЕЗД', hint: 'Идёт.', tone: 'normal' };
  expect(title()).toBe('ПОЕЗД');
  places.focusedSiteId = 'dish';
  expect(title()).toBe('ТАРЕЛКА');
  expect(page.texts.get('event-hint')).toBe('Слушает. · 50 м');
  // It lies to the player's right, who looks along +z.
  expect(page.styles.get('event-direction transform')).toBe('rotate(0.644rad)');
  contract = { title: 'ОХРАНА', done: true, entity: { pos: new Vector3(0, 0, 9) } };
  expect(title()).toBe('ОХРАНА');
  event = { title: 'АТОМОХОД ВСПЛЫВАЕТ', hint: 'До запуска 9 с', tone: 'boss', hp: 0.5, launcher: -1 };
  expect(title()).toBe('АТОМОХОД ВСПЛЫВАЕТ');
  expect([page.styles.get('boss-hp width'), page.styles.get('launcher-hp width')]).toEqual(['50%', '0%']);
});
