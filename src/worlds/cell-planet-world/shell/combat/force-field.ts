import { Vector3 } from 'three';
import type { EnvironmentAcceleration } from '../../../planet-trajectory';

interface ForceSource {
  /** Nothing where it does not reach. */
  acceleration: EnvironmentAcceleration;
}

/** The sum of what pulls besides gravity. It is asked thousands of times a frame, and answers with one vector. */
export function forceField(sources: readonly ForceSource[]): EnvironmentAcceleration {
  const sum = new Vector3();
  return (position, velocity, time, subject) => {
    sum.set(0, 0, 0);
    for (let index = 0; index < sources.length; index++) {
      const pull = sources[index]!.acceleration(position, velocity, time, subject);
      if (pull) sum.add(pull);
    }
    return sum;
  };
}
