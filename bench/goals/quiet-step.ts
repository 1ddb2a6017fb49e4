import type { HeapProfiler } from 'node:inspector';
import { Session } from 'node:inspector/promises';
import { basename } from 'node:path';
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { isQuietWorld, QUIET_WORLDS, type QuietWorld } from './quiet-worlds';

type Caller = HeapProfiler.SamplingHeapProfileNode;

/** Until the compiler has been over the step, every fraction in it is an object. */
const WARM_STEPS = 3600;
const STEPS = 1200;
/** The tank turns back so far before and behind its start, m. */
const LEG = 6;
/** A call that leaves less in a step is not listed, bytes. */
const WORTH_LISTING = 200;

const bytesOf = ({ selfSize, children }: Caller): number =>
  children.reduce((sum, child) => sum + bytesOf(child), selfSize);

/** Everything that the work puts on the heap, whether or not it is still there at the end. */
async function allocatedBy(work: () => void): Promise<Caller> {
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
  return profile.head;
}

/** The tank drives to and fro at its start without firing; train, traffic and creatures go about their business. */
async function quietSteps(world: QuietWorld): Promise<Caller> {
  const { input, layers, surfaceStep, player } = (await QUIET_WORLDS[world]()).game;
  const layer = layers.active;
  let ahead = 0;
  input.keys.KeyW = true;
  const play = (steps: number): void => {
    for (let step = 0; step < steps; step++) {
      ahead += player.sp * FIXED_STEP;
      input.keys.KeyW = ahead < (input.keys.KeyW ? LEG : -LEG);
      input.keys.KeyS = !input.keys.KeyW;
      layers.step(FIXED_STEP, surfaceStep.step);
    }
  };
  play(WARM_STEPS);
  const calls = await allocatedBy(() => play(STEPS));
  if (layers.active !== layer) throw new Error(`The tank drove out of the ${world}`);
  return calls;
}

const nameOf = ({ callFrame }: Caller): string => `${callFrame.functionName} ${basename(callFrame.url)}`;

/** The tree of calls with their bytes in a step. What the compiler has inlined counts for its caller. */
function printCalls(callers: readonly Caller[], indent = ''): void {
  const calls = [...new Set(callers.map(nameOf))].map((name) => {
    const alike = callers.filter((caller) => nameOf(caller) === name);
    return { name, alike, bytes: alike.reduce((sum, caller) => sum + bytesOf(caller), 0) / STEPS };
  });
  for (const { name, alike, bytes } of calls.sort((a, b) => b.bytes - a.bytes)) {
    if (bytes < WORTH_LISTING) return;
    console.log(`${indent}${bytes.toFixed(0)} ${name}`);
    printCalls(
      alike.flatMap(({ children }) => children),
      `${indent} `,
    );
  }
}

// Run it by hand to see where a world's garbage comes from. The first figure is the whole step's.
const world = process.argv[2] ?? '';
if (!isQuietWorld(world)) throw new Error(`Name one of: ${Object.keys(QUIET_WORLDS).join(', ')}`);
printCalls([await quietSteps(world)]);
