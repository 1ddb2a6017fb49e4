import { expect, test } from 'vitest';
import { isMobileDevice } from '../../../../src/engine/runtime/frame/mobile-device';
import { PhaseProfiler } from '../../../../src/engine/runtime/frame/phase-profiler';

test('averages over every sample, percentiles over the latest 1024', () => {
  const profiler = new PhaseProfiler();
  for (let i = 0; i < 1500; i++) profiler.add('step', i < 476 ? 1000 : 2);
  profiler.add('once', 7);
  const { step, once } = profiler.state().phases;
  expect(step).toMatchObject({ calls: 1500, p50Ms: 2, p99Ms: 2, maxMs: 1000 });
  expect(step?.avgMs).toBeCloseTo((476 * 1000 + 1024 * 2) / 1500);
  expect(once).toMatchObject({ p50Ms: 7, p95Ms: 7, p99Ms: 7 });
});

test('times what it wraps, errors included, and leaves no trace', () => {
  let now = 0;
  const profiler = new PhaseProfiler(undefined, () => now);
  class World {
    size = 3;
    render(ms: number): number {
      now += ms;
      if (ms > 5) throw new Error('slow');
      return this.size;
    }
  }
  const world = new World();
  profiler.wrap(world, 'render', 'render-total');
  profiler.wrap(world, 'size', 'never');
  expect(world.render(4)).toBe(3);
  expect(() => world.render(6)).toThrow('slow');
  profiler.stop();
  world.render(1);
  const { phases } = profiler.state();
  expect(phases['render-total']).toMatchObject({ calls: 2, maxMs: 6 });
  expect(phases['frame-interval']).toMatchObject({ calls: 1, maxMs: 4 });
  expect(Object.keys(world)).toEqual(['size']);
});

test.each([
  [{ userAgent: 'Linux; Android 14' }, false, true],
  [{ platform: 'MacIntel', maxTouchPoints: 5 }, true, true],
  [{ platform: 'MacIntel', maxTouchPoints: 5 }, false, false],
  [{ platform: 'MacIntel', maxTouchPoints: 1 }, true, false],
  [{ userAgentData: { mobile: false }, userAgent: 'iPhone' }, false, true],
])('%j with a coarse pointer %s is mobile: %s', (platform, coarse, expected) => {
  expect(isMobileDevice(platform, coarse)).toBe(expected);
});
