import { clamp } from '../../../math/scalars';
import type { DriveControls, InputState, ViewState } from '../../contracts/control-state';
import type { DeviceReading } from '../../contracts/engine-host';

export function createInputState(device: Pick<DeviceReading, 'finePointer'>, touchMode: boolean): InputState {
  return {
    keys: {},
    stick: { throttle: 0, steer: 0 },
    pointerType: device.finePointer || !touchMode ? 'mouse' : 'touch',
    pointerLocked: false,
    cursorMode: false,
    atlasDragging: false,
    laserButtonHeld: false,
  };
}

export function createViewState(): ViewState {
  return {
    cameraMode: 0,
    optics: false,
    showArc: true,
    followEnabled: false,
    following: false,
    aimDirty: true,
    aimWindowEnd: 0,
    shake: 0,
  };
}

export function releaseKeys({ keys }: InputState): void {
  for (const code of Object.keys(keys)) keys[code] = false;
}

/** What the driver is told by keys and stick together. */
export function readDrive({ keys, stick }: InputState, out: DriveControls): DriveControls {
  out.throttle = clamp((keys.KeyW ? 1 : 0) - (keys.KeyS ? 1 : 0) + stick.throttle, -1, 1);
  out.steer = clamp((keys.KeyA ? 1 : 0) - (keys.KeyD ? 1 : 0) + stick.steer, -1, 1);
  out.brake = keys.Space === true;
  return out;
}

export function shiftHeld({ keys }: InputState): boolean {
  return keys.ShiftLeft === true || keys.ShiftRight === true;
}

/** The camera goes with the rounds while V is held or as long as it was switched on. */
export function followWanted({ keys }: InputState, view: ViewState): boolean {
  return keys.KeyV === true || view.followEnabled;
}
