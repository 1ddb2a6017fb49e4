import type { WebGLProgram } from 'three';
import type { SceneRenderer } from '../contracts/engine-host';

/** The types leave out that the driver can be asked. Where it can't, this says yes at once. */
type Program = WebGLProgram & { isReady(): boolean };

/**
 * For taking links over at a stretch, ms. The page must answer in between, but each of its frames is work for the driver
 * as well, which then links later.
 */
const SHARE = 50;

const linked = new WeakSet<Program>();

/** Takes over what the driver has linked: a program's first use would wait for it. True when all are in. */
export function takeLinks(renderer: SceneRenderer): boolean {
  return takeFor(renderer, SHARE);
}

/** Waits for the last one, and holds the page up. */
export function takeAllLinks(renderer: SceneRenderer): void {
  takeFor(renderer, Number.POSITIVE_INFINITY);
}

/** Waits for the last one, between frames. */
export async function awaitLinks(renderer: SceneRenderer): Promise<void> {
  while (!takeLinks(renderer)) await new Promise((goOn) => setTimeout(goOn));
}

function takeFor({ info }: SceneRenderer, time: number): boolean {
  const end = performance.now() + time;
  let isComplete = true;
  for (const program of (info.programs ?? []) as Program[]) {
    if (linked.has(program)) continue;
    if (performance.now() > end) return false;
    if (time < Number.POSITIVE_INFINITY && !program.isReady()) {
      isComplete = false;
      continue;
    }
    program.getUniforms();
    linked.add(program);
  }
  return isComplete;
}
