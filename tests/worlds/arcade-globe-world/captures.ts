import type { OriginalWorldSnapshot } from '../../../src/engine/contracts/original-world';
import type { OriginalWorldSource } from '../../../src/engine/flat-world/capture/original-world-capture';
import { startGame } from '../../../src/engine/runtime/start/start-engine';
import { captureSmallMap } from '../../engine/flat-world/capture/small-map';
import { fakeHost } from '../../play/fake-host';

const captures = new Map<number, OriginalWorldSnapshot>();

/** The real wide map of a code. It takes a second or two, once for each test file. */
export function realCapture(seed = 42): OriginalWorldSnapshot {
  if (!captures.has(seed)) {
    const game = startGame(fakeHost(`https://game.test/?mode=sandbox&world=arcade-globe&seed=${seed}`));
    captures.set(seed, game.originalWorld!);
  }
  return captures.get(seed)!;
}

/** A bare green map, 10 m over the sea unless told otherwise: 400 × 400 m with 5 m to a cell, and the start in its middle. */
export function plainCapture(
  heightAt: (x: number, z: number) => number = () => 10,
  source: Partial<OriginalWorldSource> = {},
): OriginalWorldSnapshot {
  const segments = 80;
  const side = segments + 1;
  const { cell = 5 } = source;
  const placeOf = (step: number) => cell * (step - segments / 2);
  return captureSmallMap({
    segments,
    depthSegments: segments,
    heights: Float32Array.from({ length: side * side }, (_, node) =>
      heightAt(placeOf(node % side), placeOf(Math.floor(node / side))),
    ),
    faceColors: Float32Array.from({ length: 6 * segments * segments }, (_, index) => [0.5, 0.6, 0.4][index % 3]!),
    spawn: { position: [0, heightAt(0, 0), 0], yaw: 0 },
    ...source,
  });
}
