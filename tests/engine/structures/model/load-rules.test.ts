import { expect, test } from 'vitest';
import { roofEdgeKind, roofSlopeLoad } from '../../../../src/engine/structures/model/load-rules';
import type { StructurePart } from '../../../../src/engine/structures/model/structure-part';

const rule = { side: 1, xe: 6, halfWidth: 6, wallTop: 6.4, tan: 0.32, t: 0.5, margin: 0.35, need: 0.6 } as const;
const span = (id: number, a0: number, a1: number) => ({ id, a0, a1 });
const wholeRidge = [span(9, -6, 6)];

test.each([
  ['nothing holds it', [], [], { kind: 'free' }],
  ['only the eave holds it', [span(1, -6, 6)], [], { kind: 'eave' }],
  ['only the ridge holds it', [], wholeRidge, { kind: 'ridge', a: [0, -6], b: [0, 6], ends: [[9], [9]] }],
  ['a stub of the ridge holds it', [], [span(9, 1, 6)], { kind: 'free' }],
  ['both hold it across the middle', [span(1, -6, -5), span(2, 5, 6)], wholeRidge, undefined],
  [
    'its +z half has lost the eave and the ridge',
    [span(1, -6, -5)],
    [span(9, -6, 2)],
    { kind: 'diagonal+', a: [0, 2], b: [6, -5], ends: [[9], [1]] },
  ],
  [
    'its −z half has lost the eave and the ridge',
    [span(1, 5, 6)],
    [span(9, -2, 6)],
    { kind: 'diagonal-', a: [0, -2], b: [6, 5], ends: [[9], [1]] },
  ],
])('a slope when %s', (_case, eave, ridge, edge) => {
  expect(roofEdgeKind(eave, ridge, rule)).toEqual(edge);
});

test('too little under the eave crushes the lintels there, and alone drops nothing', () => {
  const column = { ...span(1, -6, -5), cap: 0.5 };
  const lintel = { ...span(2, 5, 6), cap: 0.05, crush: true, under: [3, 4] };
  const slope = { roof: { ...rule, eave: [column, lintel], ridge: wholeRidge } } as unknown as StructurePart;
  const standing = (...ids: number[]) => ({ parts: new Map(ids.map((id) => [id, {}])) });
  expect(roofSlopeLoad(standing(1, 2, 9), slope)).toEqual({ crush: [2, 3, 4], edge: expect.anything() });
  expect(roofSlopeLoad(standing(1, 9), { roof: { ...slope.roof, t: 0 } } as StructurePart)).toBeUndefined();
});
