import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { createCellCreature } from '../../../src/worlds/cell-creatures';
import { HitMeshes, type Impact, ImpactQueue, runSubSteps } from '../../../src/worlds/cell-encounters';

test.each([
  [1 / 60, [1 / 60]],
  [0.05, [1 / 30, 0.05 - 1 / 30]],
  [9, [...Array(7).fill(1 / 30), 0.25 - 7 / 30]],
  [-1, []],
  [Infinity, []],
  [Number.NaN, []],
])('a step of %f s', (dt, expected) => {
  const steps: number[] = [];
  runSubSteps(dt, (step) => steps.push(step));
  expect(steps).toEqual(expected.map((step) => expect.closeTo(step, 9)));
});

test('hits are applied in order up to the fatal one', () => {
  const owner = { alive: true };
  const applied: number[] = [];
  const queue = new ImpactQueue<Impact>(owner, ({ damage }) => {
    applied.push(damage);
    owner.alive = damage < 50;
  });
  expect([5, 0, Number.NaN, Infinity].map((damage) => queue.accepts(damage))).toEqual([true, false, false, false]);
  for (const damage of [5, 60, 7]) queue.push({ damage, weak: false });
  queue.flush();
  expect([applied, queue.length, queue.accepts(5)]).toEqual([[5, 60], 0, false]);
});

test("a round passes a guard's clear body to the nucleus", () => {
  const meshes = new HitMeshes(createCellCreature('guard'));
  expect(meshes.firstHit(new Vector3(0.1, 5, -0.45), new Vector3(0.1, -1, -0.45))?.weak).toBe(true);
});

test("a round passes a macrophage's clear body to the lysosome, and meets its arms where they are now", () => {
  const rig = createCellCreature('macrophage');
  const meshes = new HitMeshes(rig);
  const dropOn = (x: number, z: number, ignored?: Set<unknown>) =>
    meshes.firstHit(new Vector3(x, 5, z), new Vector3(x, -1, z), ignored);
  expect(dropOn(0.25, -0.6)?.weak).toBe(true);
  expect(dropOn(0.25, -0.6, new Set([rig.weakPoint.uuid]))).toBeUndefined();
  expect(dropOn(1.8, 2.62)).toBeUndefined();
  rig.pose({ prepare: 1, attack: 1 });
  expect(dropOn(1.8, 2.62)?.mesh.name).toBe('pseudopod-right');
});
