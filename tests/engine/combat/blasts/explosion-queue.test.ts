import { expect, test } from 'vitest';
import { ExplosionQueue, type ExplosionRecord } from '../../../../src/engine/combat/blasts/explosion-queue';

const blast = (R: number, changes: Partial<ExplosionRecord> = {}): ExplosionRecord => ({
  pos: { x: 0, y: 0, z: 0 },
  R,
  dmg: 10,
  pw: 1,
  ammo: {},
  ...changes,
});

test('what explodes inside an explosion follows it, and a failing one stops nobody', () => {
  const order: string[] = [];
  const errors: unknown[] = [];
  const queue: ExplosionQueue = new ExplosionQueue(
    ({ R }) => {
      order.push(`${R} begins`);
      if (R === 1) expect([queue.enqueue(blast(2)), queue.enqueue(blast(3))]).toEqual([true, true]);
      if (R === 2) throw new Error('dud');
      order.push(`${R} ends`);
    },
    {
      onError(error) {
        errors.push(error);
        throw new Error('no journal');
      },
    },
  );
  expect(queue.enqueue(blast(1))).toBe(true);
  expect(order).toEqual(['1 begins', '1 ends', '2 begins', '3 begins', '3 ends']);
  expect(errors).toHaveLength(1);
  expect(queue.state()).toMatchObject({ busy: false, queued: 0, processed: 3, failures: 1, dropped: 0 });
});

test('a long battle has as many explosions as it takes', () => {
  const queue = new ExplosionQueue(() => {});
  expect(Array.from({ length: 500 }, () => queue.enqueue(blast(1)))).not.toContain(false);
  expect(queue.processed).toBe(500);
});

test('invalid records, a full queue and a runaway chain are dropped and counted', () => {
  const queue: ExplosionQueue = new ExplosionQueue(() => {
    for (let index = 0; index < 3; index++) queue.enqueue(blast(1));
  });
  const refused = [
    blast(0),
    blast(5, { dmg: Number.NaN }),
    blast(5, { pw: -1 }),
    blast(5, { pos: { x: 0, y: 1 / 0, z: 0 } }),
  ];
  expect(refused.map((record) => queue.enqueue(record))).toEqual([false, false, false, false]);
  expect(queue.dropped).toBe(4);
  queue.enqueue(blast(1));
  expect(queue.state()).toMatchObject({ busy: false, queued: 0, processed: 128 });
});
