import { Color, Group, Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { strictPlainData, toPlainData } from '../../../../src/engine/flat-world/capture/plain-data';

test('live values turn into what can be written down, and the rest is left out', () => {
  const ring: { name: string; self?: object } = { name: 'ring' };
  ring.self = ring;
  const shared = { step: 2 };
  const live = {
    place: new Vector3(1, 2, 3),
    turn: new Quaternion(),
    colour: new Color(1, 0.5, 0),
    heights: new Float32Array([0.5, Number.NaN]),
    list: [1, undefined, Number.NaN, new Group()],
    none: undefined,
    call() {},
    node: new Group(),
    seen: new Set([1]),
    ring,
    pair: [shared, shared],
  };
  expect(toPlainData(live)).toStrictEqual({
    place: [1, 2, 3],
    turn: [0, 0, 0, 1],
    colour: [1, 0.5, 0],
    heights: [0.5, null],
    list: [1, null, null, null],
    ring: { name: 'ring' },
    pair: [{ step: 2 }, { step: 2 }],
  });
  expect([toPlainData(undefined), toPlainData(live.node)]).toEqual([undefined, undefined]);
});

test('a strict copy is a copy, or an error', () => {
  const data = { list: [1, { deep: null }], none: undefined };
  const copy = strictPlainData(data);
  expect(copy).toStrictEqual({ list: [1, { deep: null }] });
  expect(copy.list).not.toBe(data.list);
  for (const value of [Number.NaN, [undefined], { place: new Vector3() }, () => 1]) {
    expect(() => strictPlainData(value)).toThrow('Structure blueprint requires finite plain data');
  }
});
