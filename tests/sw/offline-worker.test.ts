import { createHash } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { cachedAsset } from '../../src/sw/byte-range';
import { type OfflineBuild, type WorkerMessage, workerRuntime } from '../../src/sw/worker-runtime';
import { fakeCaches } from './fake-caches';

const scope = 'https://game.test/korvant/';
const sha256 = (bytes: string | Uint8Array): string => createHash('sha256').update(bytes).digest('hex');

type Files = Record<string, string>;

const buildOf = (version: string, files: Files): OfflineBuild => ({
  version,
  entries: Object.entries(files).map(([url, text]) => ({
    url,
    bytes: Buffer.byteLength(text),
    sha256: sha256(text),
  })),
});

/** A host with files, a device with caches, and a page that listens. */
function place() {
  const caches = fakeCaches();
  const served = new Map<string, () => Response>();
  const told: { state: string; completed: number; bytes: number; error?: string; repairable?: boolean }[] = [];
  const page = { url: `${scope}?seed=42`, postMessage: (status: unknown) => void told.push(status as never) };
  const serve = (files: Files): void => {
    for (const [url, text] of Object.entries(files)) served.set(new URL(url, scope).href, () => new Response(text));
  };
  const start = (version: string, files: Files, hasActiveWorker = false) =>
    workerRuntime(
      {
        scope,
        caches,
        fetch: async ({ url }) => served.get(url)?.() ?? new Response('', { status: 404 }),
        digest: async (bytes) => sha256(new Uint8Array(bytes)),
        hasActiveWorker: () => hasActiveWorker,
        windows: async () => [page],
        takeControl: async () => {},
        skipWaiting: async () => {},
      },
      buildOf(version, files),
    );
  const ask = async (worker: ReturnType<typeof start>, type = 'KORVANT_OFFLINE_STATUS') => {
    await worker.receive({ data: { type }, source: page } as WorkerMessage);
    return told.at(-1);
  };
  return { caches, served, told, serve, start, ask };
}

const first: Files = { './index.html': 'page one', './assets/world-aaaaaaaa.js': 'old world' };
const second: Files = { './index.html': 'page two', './assets/world-bbbbbbbb.js': 'new world' };

/** As a browser asks: what the worker leaves alone comes from the network. */
async function textOf(worker: ReturnType<typeof workerRuntime>, asked: Request): Promise<string> {
  return worker.handles(asked) ? (await worker.respond(asked)).text() : 'from the network';
}

const request = (path: string): Request => new Request(new URL(path, scope));

test('a first visit keeps every file, and the game starts from them whatever the address asks', async () => {
  const { served, told, serve, start, ask } = place();
  serve(first);
  const worker = start('one', first);
  await worker.install();
  await worker.activate();
  expect(told.map(({ state, completed }) => `${state} ${completed}`)).toEqual([
    'installing 1',
    'installing 2',
    'ready 2',
    'ready 2',
  ]);
  // The page shows its megabytes as they come.
  expect(told.map(({ bytes }) => bytes)).toEqual([8, 17, 17, 17]);
  served.clear();
  expect(await textOf(worker, request('index.html?seed=42'))).toBe('page one');
  const visit = Object.defineProperty(request('./?mode=operations'), 'mode', { value: 'navigate' });
  expect(await textOf(worker, visit)).toBe('page one');
  expect(await textOf(worker, request('../other/'))).toBe('from the network');
  // The platform may stop an idle worker; a new one reads its status from the caches.
  expect(await ask(start('one', first, true))).toMatchObject({ state: 'ready', completed: 2 });
});

test('a new build waits beside the old one, whose worlds stay in reach of pages that still run it', async () => {
  const { caches, serve, start, ask } = place();
  const zero = { './index.html': 'page zero' };
  for (const [version, files] of [
    ['zero', zero],
    ['one', first],
  ] as const) {
    serve(files);
    const worker = start(version, files);
    await worker.install();
    await worker.activate();
  }
  serve(second);
  const next = start('two', second, true);
  await next.install();
  expect(await ask(next)).toMatchObject({ state: 'update-ready' });
  await next.activate();
  expect(await ask(next)).toMatchObject({ state: 'ready' });
  expect((await caches.keys()).map((name) => name.split(':').at(-1))).toEqual(['one', 'two']);
  expect(await textOf(next, request('assets/world-aaaaaaaa.js'))).toBe('old world');
});

test('a build that appears while the one before is still taking over is kept, too', async () => {
  const { serve, start, ask } = place();
  serve(first);
  const worker = start('one', first);
  await worker.install();
  serve(second);
  const next = start('two', second, true);
  await Promise.all([next.install(), worker.activate()]);
  expect(await ask(next)).toMatchObject({ state: 'update-ready' });
});

test.each([
  ['a missing file', undefined, 'Offline resource unavailable: ./index.html'],
  ['a changed file', 'something else', 'Offline resource does not match build: ./index.html'],
])('%s stops the install, and a repair brings the copy back to life', async (_, wrong, error) => {
  const { served, serve, start, ask } = place();
  serve(first);
  if (wrong === undefined) served.delete(`${scope}index.html`);
  else serve({ './index.html': wrong });
  const worker = start('one', first);
  await expect(worker.install()).rejects.toThrow(error);
  expect(await ask(worker)).toMatchObject({ state: 'error', error, repairable: false });
  await expect(worker.activate()).rejects.toThrow('Cannot activate incomplete offline cache');

  const restarted = start('one', first, true);
  expect(await ask(restarted)).toMatchObject({ state: 'error', repairable: true });
  serve(first);
  expect(await ask(restarted, 'KORVANT_REPAIR_OFFLINE')).toMatchObject({ state: 'ready', completed: 2 });
});

/** What a browser answers when it finds that the bytes on the disk have changed. */
const unreadable = () => new ReadableStream({ start: (stream) => stream.error(new Error('damaged')) });

test.each([
  ['was cut in half', () => 'old w'],
  ['can not be read', unreadable],
])('a copy that %s is replaced at the next visit, and then needs no network', async (_, damaged) => {
  const { caches, served, serve, start, ask } = place();
  serve(first);
  const worker = start('one', first);
  await worker.install();
  await worker.activate();
  const script = request('assets/world-aaaaaaaa.js');
  const damage = async () => (await caches.open((await caches.keys())[0]!)).put(script, new Response(damaged()));
  await damage();
  expect(await textOf(worker, script)).toBe('old world');
  served.clear();
  expect(await textOf(worker, script)).toBe('old world');
  await damage();
  await worker.respond(script);
  expect(await ask(worker)).toMatchObject({ state: 'error', repairable: true });
});

describe('byte ranges', () => {
  const file = Uint8Array.from({ length: 1000 }, (_, index) => index % 251);
  const answer = (range: string, body = file): Promise<Response> =>
    cachedAsset(new Request(scope, { headers: { Range: range } }), new Response(body));

  test.each([
    ['bytes=-500', 500, 999],
    ['bytes=0-', 0, 999],
    ['BYTES=900-5000', 900, 999],
    ['bytes=7-7', 7, 7],
  ])('%s answers bytes %i to %i', async (range, start, end) => {
    const response = await answer(range);
    expect([response.status, response.headers.get('Content-Range')]).toEqual([206, `bytes ${start}-${end}/1000`]);
    expect(new Uint8Array(await response.arrayBuffer())).toEqual(file.slice(start, end + 1));
  });

  test.each(['bytes=-0', 'bytes=5-2', 'bytes=1000-', 'bytes=abc', 'bytes=-', 'bytes=0-1,5-6'])(
    '%s can not be met',
    async (range) => {
      const response = await answer(range);
      expect([response.status, response.headers.get('Content-Range')]).toEqual([416, 'bytes */1000']);
    },
  );

  test('an empty file has no ranges', async () => {
    expect((await answer('bytes=0-', new Uint8Array())).status).toBe(416);
  });
});
