import type { FlatGame } from '../start/flat-game';
import { releaseKeys } from './input-state';

/** Lets go of everything the player holds: at every pause, change of world, death and end of a run. */
export function createResetInput({ host, input, view, layers, physics, laser }: FlatGame): () => void {
  return () => {
    laser.cancel('reset-input');
    releaseKeys(input);
    input.stick.throttle = input.stick.steer = 0;
    for (const tank of [physics, layers.current?.physics]) if (tank) tank.steerInput = tank.trackYaw = 0;
    view.optics = false;
    input.cursorMode = false;
    host.send('korvant:reset-input');
  };
}
