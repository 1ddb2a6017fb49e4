import { describe, expect, test } from 'vitest';
import { joystickDrive } from '../../src/index/joystick';
import { TapGuard } from '../../src/index/tap-guard';

test.each([
  { knob: [0, -68], throttle: 1, steer: 0 },
  { knob: [-34, 0], throttle: 0, steer: 0.39 },
  { knob: [0, 12], throttle: 0, steer: 0 },
  { knob: [48, 48], throttle: -0.71, steer: -0.71 },
])('the stick at $knob of 68 pixels', ({ knob: [dx = 0, dy = 0], throttle, steer }) => {
  const drive = joystickDrive(dx, dy, 68);
  expect(drive.throttle).toBeCloseTo(throttle, 2);
  expect(drive.steer).toBeCloseTo(steer, 2);
});

describe('the click after a touch that was acted on', () => {
  const press = { pointerId: 7, clientX: 100, clientY: 100 };
  const click = { isTrusted: true, detail: 1, clientX: 104, clientY: 103, pointerId: 7, pointerType: 'touch' };

  test.each([
    ['is swallowed', {}, 300, true],
    ['is swallowed by place when it names no pointer', { pointerId: -1 }, 300, true],
    ['passes elsewhere', { pointerId: -1, clientX: 140 }, 300, false],
    ['passes with another finger', { pointerId: 8 }, 300, false],
    ['passes when it comes late', {}, 701, false],
    ['passes from a mouse', { pointerType: 'mouse' }, 300, false],
    ['passes when the page made it', { isTrusted: false }, 0, false],
  ])('%s', (_, difference, delay, swallowed) => {
    let now = 1000;
    const guard = new TapGuard(() => now);
    guard.remember(press);
    now += delay;
    expect(guard.consume({ ...click, ...difference })).toBe(swallowed);
    // One press swallows one click.
    if (swallowed) expect(guard.consume(click)).toBe(false);
  });
});
