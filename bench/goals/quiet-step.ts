import type { HeapProfiler } from 'node:inspector';
import { Session } from 'node:inspector/promises';
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { playableGame } from '../playable-game';

/** Until the compiler has been over the step, every fraction in it is an object. */
const WARM_STEPS = 3600;
const STEPS = 1200;
/** The tank turns back so far before and behind its start, m. */
const LEG = 6;

const bytesOf = ({ selfSize, children }: HeapProfiler.SamplingHeapProfileNode): number =>
  children.reduce((sum, child) => sum + bytesOf(child), selfSize);

/** Everything that the work puts on the heap, whether or not it is still there at the end. */
async function allocatedBy(work: () => void): Promise<number> {
  const session = new Session();
  session.connect();
  const sampling = {
    samplingInterval: 512,
    includeObjectsCollectedByMajorGC: true,
    includeObjectsCollectedByMinorGC: true,
  };
  await session.post('HeapProfiler.startSampling', sampling);
  work();
  const { profile } = await session.post('HeapProfiler.stopSampling');
  session.disconnect();
  return bytesOf(profile.head);
}

/** The tank drives to and fro at its start without firing; train, traffic and guards go about their business. */
async function quietStep(world: string): Promise<number> {
  const { input, layers, surfaceStep, player } = (await playableGame(`mode=sandbox&world=${world}&seed=4`)).game;
  const { x, z } = player.pos;
  const { yaw } = player;
  input.keys.KeyW = true;
  const play = (steps: number): void => {
    for (let step = 0; step < steps; step++) {
      const ahead = (player.pos.x - x) * Math.sin(yaw) + (player.pos.z - z) * Math.cos(yaw);
      input.keys.KeyW = ahead < (input.keys.KeyW ? LEG : -LEG);
      input.keys.KeyS = !input.keys.KeyW;
      layers.step(FIXED_STEP, surfaceStep.step);
    }
  };
  play(WARM_STEPS);
  return (await allocatedBy(() => play(STEPS))) / STEPS;
}

// Prints the bytes of one step on the map that is named.
console.log(String(await quietStep(process.argv[2] ?? 'classic')));
