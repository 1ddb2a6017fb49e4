import { expect, test } from 'vitest';
import { SpawnProtection } from '../../../../src/engine/combat/tank/spawn-protection';
import { createHostility } from '../../../../src/engine/runtime/run/hostility';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import { readSession } from '../../../../src/engine/runtime/start/session';
import { fakeHost } from '../../../play/fake-host';

test.each([
  ['campaign', true],
  ['contracts', true],
  ['sandbox', false],
  ['tasks', false],
  ['operations&operation=launch', true],
  ['operations&operation=launch&intro=1', false],
  ['operations&operation=freight', true],
  ['operations&operation=fishing', true],
  ['operations&operation=coop', true],
  ['operations&operation=descent', false],
  ['operations&operation=cave-light', false],
  ['operations&operation=cell-stranger', false],
  ['operations&operation=cell-orbit', false],
])('whoever plays %s is attacked on the map: %s, but not in his first seconds', (mode, isAttacked) => {
  const host = fakeHost(`https://game.test/?world=classic&mode=${mode}`);
  const protection = new SpawnProtection();
  const isHostile = createHostility({ host, session: readSession(host), protection } as unknown as FlatGame);
  expect(isHostile()).toBe(isAttacked);
  protection.arm(6);
  expect(isHostile()).toBe(false);
});
