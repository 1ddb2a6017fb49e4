import type { DriveControls } from '../../contracts/control-state';

/** For a tank that nobody drives any more: left alone, its wheels would keep their last forces. */
export const STANDSTILL: Readonly<DriveControls> = { throttle: 0, steer: 0, brake: true };
