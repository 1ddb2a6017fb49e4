import { createHash } from 'node:crypto';
import { workerRuntime } from '../../../src/sw/worker-runtime';
import { fakeCaches } from '../../sw/fake-caches';
import { EventPath } from './event-path';

const HOME = 'https://game.test/';

type Worker = EventPath & { scriptURL: string; postMessage(data: unknown): void };

/** The browser's side of the game's offline workers: it starts them, lets them wait, and tells the page. */
export class OfflineWorkers extends EventPath {
  readonly registration = Object.assign(new EventPath(), {
    ...{ installing: null as Worker | null, waiting: null as Worker | null, active: null as Worker | null },
    update: async () => {},
  });
  readonly ready = Promise.resolve(this.registration);
  /** The network is gone. */
  isDown = false;
  /** Resolves when the browser lets a waiting worker take over. */
  handOver = Promise.resolve();
  private readonly caches = fakeCaches();

  async register(): Promise<object> {
    if (!this.registration.active) void this.publish('one').catch(() => {});
    return this.registration;
  }

  /** A build appears on the host, and the browser finds it. */
  async publish(version: string): Promise<void> {
    const { registration } = this;
    const page = `page ${version}`;
    const client = {
      url: HOME,
      postMessage: (data: unknown) =>
        void this.dispatchEvent(Object.assign(new Event('message'), { data, source: worker })),
    };
    const runtime = workerRuntime(
      {
        ...{ scope: HOME, caches: this.caches },
        fetch: async () => new Response(page, { status: this.isDown ? 503 : 200 }),
        digest: async (bytes) => sha256(new Uint8Array(bytes)),
        hasActiveWorker: () => registration.active !== null,
        windows: async () => [client],
        takeControl: async () => void this.dispatchEvent(new Event('controllerchange')),
        skipWaiting: () => this.handOver.then(activate),
      },
      { version, entries: [{ url: './index.html', bytes: page.length, sha256: sha256(page) }] },
    );
    const worker: Worker = Object.assign(new EventPath(), {
      scriptURL: `${HOME}sw.js`,
      postMessage: (data: unknown) => void runtime.receive({ data, source: client } as never),
    });
    const activate = async (): Promise<void> => {
      Object.assign(registration, { waiting: null, active: worker });
      await runtime.activate();
    };
    registration.installing = worker;
    registration.dispatchEvent(new Event('updatefound'));
    try {
      await runtime.install();
      if (registration.active) registration.waiting = worker;
    } finally {
      registration.installing = null;
    }
    if (!registration.waiting) await activate();
    worker.dispatchEvent(new Event('statechange'));
  }
}

const sha256 = (bytes: string | Uint8Array): string => createHash('sha256').update(bytes).digest('hex');
