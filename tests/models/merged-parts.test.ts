import { Box3, BoxGeometry, type BufferAttribute, Color, SphereGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { mergePartGeometries, paintedPart } from '../../src/models/kit/merged-parts';

test('the parts of a chicken, a truck or a wreck stand in one mesh where they were put, in their colours', () => {
  const merged = mergePartGeometries([
    paintedPart(new BoxGeometry(), 0xff8040, [2, 4, 6], [10, 0, 0], [0, Math.PI / 2, 0]),
    paintedPart(new SphereGeometry(0.5), 0x4080ff, [1, 1, 1], [0, 5, 0]),
  ]);
  const { position, normal, color } = merged.attributes;
  const [red, blue] = [new Box3(), new Box3()];
  const place = new Vector3();
  const outwards = new Vector3();
  const colours = new Set<string>();
  let dark = 0;
  for (let corner = 0; corner < position!.count; corner++) {
    colours.add(new Color().fromBufferAttribute(color as BufferAttribute, corner).getHexString());
    const part = color!.getX(corner) === 1 ? red : blue;
    part.expandByPoint(place.fromBufferAttribute(position!, corner));
    outwards.copy(place).sub(part === red ? { x: 10, y: 0, z: 0 } : { x: 0, y: 5, z: 0 });
    if (outwards.dot(place.fromBufferAttribute(normal!, corner)) <= 0) dark++;
  }
  // Lit from outside.
  expect(dark).toBe(0);
  expect([...colours]).toEqual(['ff8040', '4080ff']);
  const sizes = [red, blue].map((box) => box.getSize(new Vector3()).toArray().map(Math.round));
  expect(sizes).toEqual([
    [6, 4, 2],
    [1, 1, 1],
  ]);
});
