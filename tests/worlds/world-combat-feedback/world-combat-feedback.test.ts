/*
 * Checks what a world shows when its tank is hit: ammunition going off, sparks and smoke at the
 * point struck, and the lasting smoke of damaged modules. The tests build a small world through
 * `world()`, add the callbacks they care about, and assert on what those callbacks received or on
 * the clouds left in the world. They share one `hit`, a penetration with a broken module and a
 * secondary explosion, and override single fields of it.
 */
import { Color, Scene, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { combatState } from '../../../src/engine/combat/damage/tank-combat';
import type { PlayerRecord } from '../../../src/engine/contracts/player-record';
import type { TankHitResult } from '../../../src/engine/contracts/tank-hit';
import { type HitWorld, showHitFeedback, updateModuleSmoke } from '../../../src/worlds/world-combat-feedback';
import { plainTank } from '../../engine/plain-tank';

const hit: TankHitResult = {
  duplicate: false,
  hitId: 'shot:1',
  damage: 9,
  status: 'penetration',
  modules: [{ name: 'ammo', before: 100, after: 20 }],
  secondaryExplosion: { radius: 6, damage: 24 },
  source: 'direct',
  point: [1, 2, 3],
};

function world(members: Partial<HitWorld> = {}): HitWorld {
  const player = { pos: new Vector3(), t: plainTank() } as unknown as PlayerRecord;
  // Called for its effect on the player: the smoke test reads `player.combat`, which nothing else
  // here sets up.
  combatState(player);
  return { player, scene: new Scene(), physics: {}, combatFx: {}, ...members };
}

test('a repeated hit shows nothing; ammunition that goes off hurts the player once, in every kind of world', () => {
  const blasts: unknown[] = [];
  const flat = world({ explode: (_at, _radius, _damage, _hit, ammo) => blasts.push(ammo) });
  showHitFeedback(flat, { ...hit, duplicate: true });
  expect(blasts).toEqual([]);
  showHitFeedback(flat, hit);
  // Both worlds push to one array, so the order of the two calls decides which expected object
  // below belongs to `explode` and which to `blast`.
  showHitFeedback(world({ blast: (_at, options) => blasts.push(options) }), hit);
  expect(blasts).toMatchObject([{ ignorePlayerDamage: true }, { id: 'module-cookoff-shot:1', playerDamage: 0 }]);
});

test.each<[string, Partial<TankHitResult>, boolean, boolean]>([
  ['that goes through', { modules: [] }, false, false],
  ['that also breaks something inside', {}, false, true],
  ['that glances off', { status: 'ricochet', modules: [] }, true, false],
  ['of which nobody knows the place', { point: undefined, modules: [] }, false, false],
])('a hit %s sparks where it struck, away from the ground', (_, result, isPale, isSmoking) => {
  const puffs: { at: number[]; rise: number; colour: Color; isGlowing: boolean }[] = [];
  const combatFx: HitWorld['combatFx'] = {
    puff(at, { x }, _size, _life, colour, { additive = false } = {}) {
      puffs.push({ at: at.toArray(), rise: x, colour: new Color(colour), isGlowing: additive });
    },
  };
  // Up is +x here, so `rise` measures the way off the ground; a puff sent along a fixed y would
  // have none.
  const place = world({ combatFx, physics: { upAt: () => new Vector3(1, 0, 0) } });
  showHitFeedback(place, { ...hit, secondaryExplosion: undefined, ...result });
  for (const { at, rise } of puffs) {
    // `in` looks for the key, not the value, so the row with `point: undefined` counts and expects
    // the player's position, the origin.
    expect(at).toEqual('point' in result ? [0, 0, 0] : hit.point);
    expect(rise).toBeGreaterThan(0.5);
  }
  expect(puffs.map(({ isGlowing }) => isGlowing)).toEqual(isSmoking ? [true, false] : [true]);
  expect(puffs[0]!.colour.g > 0.5, 'pale').toBe(isPale);
});

test('damaged modules smoke in a world without puffs of its own, along its own up', () => {
  const place = world({ physics: { upAt: () => new Vector3(1, 0, 0) } });
  const { combat } = place.player;
  combat.modules.engine = 40;
  for (let step = 0; step < 30; step++) updateModuleSmoke(place, 1 / 60);
  const { clouds } = place.moduleFX!;
  expect(clouds).toHaveLength(2);
  // The first cloud is the older one and has climbed further, so the difference points along up.
  const drift = clouds[0]!.position.clone().sub(clouds[1]!.position);
  expect(drift.normalize().x).toBeGreaterThan(0.9);
  expect(clouds[0]!.position.z, 'over the engine').toBeLessThan(-2);
  const { r, b } = clouds[0]!.colour;
  expect(r - b, 'grey').toBeLessThan(0.1);
});
