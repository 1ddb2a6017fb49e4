import { Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { GroundFrame } from '../../../src/engine/contracts/ground-frame';
import { FlatGround } from '../../../src/engine/ground-frame/flat-ground';
import { SphericalGround } from '../../../src/engine/ground-frame/spherical-ground';
import { lcgRandom } from '../../../src/math/random-streams';
import { widePlanet } from './wide-planet';

const LAKE = 2; // m deep
const flat = new FlatGround({ height: () => 0, waterLevel: () => LAKE });

test.each([
  ['upright', new Quaternion()],
  ['on its side', new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), Math.PI / 2)],
  ['upside down', new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), Math.PI)],
  ['askew', new Quaternion(0.3, 0.5, -0.2, 0.8).normalize()],
])('a wide planet that lies %s gives the same answers as a plain', (_, turn) => {
  const back = turn.clone().invert();
  const round = new SphericalGround(widePlanet(new Vector3(0, 1, 0).applyQuaternion(turn), LAKE));
  const random = lcgRandom(3);
  const place = () => new Vector3(80 * random() - 40, 12 * random() - 4, 80 * random() - 40);
  for (let ask = 0; ask < 20; ask++) {
    const [here, there, heading] = [place(), place(), place().setY(0).normalize()];
    const answers = (ground: GroundFrame, into: Quaternion, outOf: Quaternion) => {
      const [a, b] = [here, there].map((point) => point.clone().applyQuaternion(into)) as [Vector3, Vector3];
      const vectors = [
        ground.up(a, new Vector3()),
        ground.gravity(a, new Vector3()),
        ground.groundPoint(a, 3, new Vector3()),
        ground.normal(a, new Vector3()),
        ground.water(a)!.normal.clone(),
      ];
      const numbers = [ground.altitude(a), ground.distance(a, b)];
      const { depth, signedDistance } = ground.water(a)!;
      const way = heading.clone().applyQuaternion(into);
      ground.advance(b, way, 30);
      vectors.push(b, way);
      return [...numbers, depth, signedDistance, ...vectors.flatMap((one) => one.applyQuaternion(outOf).toArray())];
    };
    const expected = answers(flat, new Quaternion(), new Quaternion());
    expect(answers(round, turn, back)).toEqual(expected.map((value) => expect.closeTo(value)));
  }
});
