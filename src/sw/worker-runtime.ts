import { cachedAsset } from './byte-range';

export interface OfflineAssetEntry {
  /** Relative to the page's folder. */
  url: string;
  bytes: number;
  /** 64 lower-case hexadecimal digits. */
  sha256: string;
}

/** What one build consists of; its version changes with any of its files. */
export interface OfflineBuild {
  version: string;
  entries: readonly OfflineAssetEntry[];
}

interface Listener {
  readonly url?: string;
  postMessage(message: unknown): void;
}

/** What the worker needs of its platform. */
interface WorkerPlatform {
  /** Address of the page's folder. */
  readonly scope: string;
  readonly caches: CacheStorage;
  fetch(request: Request): Promise<Response>;
  digest(bytes: ArrayBuffer): Promise<string>;
  /** Whether a worker of an older build is in charge. */
  hasActiveWorker(): boolean;
  /** Every window of the origin, whoever controls it. */
  windows(): Promise<readonly Listener[]>;
  takeControl(): Promise<void>;
  skipWaiting(): Promise<void>;
}

interface ReadyMarker {
  version: string;
  total: number;
  totalBytes: number;
  activated: boolean;
  waiting: boolean;
}

interface Status {
  type: 'KORVANT_OFFLINE_STATUS';
  state: 'installing' | 'ready' | 'update-ready' | 'error';
  version: string;
  completed: number;
  total: number;
  bytes: number;
  totalBytes: number;
  error?: string;
  repairable?: boolean;
}

export interface WorkerMessage {
  data: { type?: string } | null;
  source: Listener | null;
  ports?: readonly Listener[];
}

const READY_FILE = '__korvant_offline_ready_v2__';

/** Keeps a verified copy of every file of the build, and answers the game's requests from it. */
export function workerRuntime(platform: WorkerPlatform, build: OfflineBuild) {
  const { caches } = platform;
  const SCOPE = new URL(platform.scope);
  /** Separates the copies of several installations on one origin. */
  const PREFIX = `tank-korvant-scope:${encodeURIComponent(SCOPE.pathname)}:`;
  const NAME = PREFIX + build.version;
  const READY = new URL(READY_FILE, SCOPE).href;
  const INDEX = new URL('index.html', SCOPE).href;
  const files = build.entries.map((entry) => ({ ...entry, address: new URL(entry.url, SCOPE).href }));
  const total = files.length;
  const totalBytes = files.reduce((sum, { bytes }) => sum + bytes, 0);

  let installing = false;
  let status: Status = {
    type: 'KORVANT_OFFLINE_STATUS',
    state: 'installing',
    version: build.version,
    completed: 0,
    total,
    bytes: 0,
    totalBytes,
  };

  const show = (change: Partial<Status>): void => {
    const { error, repairable, ...rest } = status;
    status = { ...rest, ...change };
  };
  const complete = { completed: total, bytes: totalBytes };

  function inside(address: string): boolean {
    const { origin, pathname } = new URL(address, SCOPE);
    return origin === SCOPE.origin && pathname.startsWith(SCOPE.pathname);
  }

  async function broadcast(): Promise<void> {
    for (const page of await platform.windows()) {
      if (!page.url || !inside(page.url)) continue;
      try {
        page.postMessage({ ...status });
      } catch {
        // The page is going away.
      }
    }
  }

  async function verified(): Promise<ReadyMarker | undefined> {
    const cache = await caches.open(NAME);
    const stored = await cache.match(READY);
    const marker = (await stored?.json().catch(() => undefined)) as ReadyMarker | undefined;
    if (marker?.version !== build.version || marker.total !== total || marker.totalBytes !== totalBytes) {
      return undefined;
    }
    const found = await Promise.all(files.map(({ address }) => cache.match(address, { ignoreVary: true })));
    return found.every(Boolean) ? marker : undefined;
  }

  async function writeMarker(marks: { activated: boolean; waiting: boolean }): Promise<void> {
    const marker: ReadyMarker = { version: build.version, total, totalBytes, ...marks };
    const cache = await caches.open(NAME);
    const headers = { 'Content-Type': 'application/json' };
    await cache.put(READY, new Response(JSON.stringify(marker), { headers }));
  }

  async function current(): Promise<Status> {
    const marker = await verified();
    if (marker) {
      show({ state: marker.activated || !marker.waiting ? 'ready' : 'update-ready', ...complete });
    } else if (!installing && status.repairable !== false) {
      const error = 'Offline files are missing; download again';
      show({ state: 'error', error, repairable: true, completed: 0, bytes: 0 });
    }
    return { ...status };
  }

  async function download({ url, address, bytes, sha256 }: (typeof files)[number]): Promise<Response> {
    const request = new Request(address, { cache: 'reload', credentials: 'same-origin' });
    const response = await platform.fetch(request);
    const isOurs = response.type !== 'opaque' && (!response.url || inside(response.url));
    if (!response.ok || response.status !== 200 || !isOurs) throw new Error(`Offline resource unavailable: ${url}`);
    const body = await response.arrayBuffer();
    if (body.byteLength !== bytes || (await platform.digest(body)) !== sha256) {
      throw new Error(`Offline resource does not match build: ${url}`);
    }
    // A redirected response may not answer a navigation, so the body is kept under a response of its own.
    return new Response(body, { status: 200, headers: response.headers });
  }

  async function install(repair = false): Promise<void> {
    if (installing) return;
    installing = true;
    try {
      if (await verified()) {
        await current();
        await broadcast();
        return;
      }
      show({ state: 'installing', completed: 0, bytes: 0 });
      const cache = await caches.open(NAME);
      await cache.delete(READY);
      for (const [index, file] of files.entries()) {
        await cache.put(file.address, await download(file));
        show({ completed: index + 1, bytes: status.bytes + file.bytes });
        await broadcast();
      }
      const isUpdate = !repair && platform.hasActiveWorker();
      await writeMarker({ activated: repair, waiting: isUpdate });
      if (!(await verified())) throw new Error('Offline cache verification failed');
      show({ state: isUpdate ? 'update-ready' : 'ready' });
      await broadcast();
    } catch (error) {
      show({ state: 'error', repairable: repair, error: error instanceof Error ? error.message : String(error) });
      await broadcast();
      throw error;
    } finally {
      installing = false;
    }
  }

  /** Caches of all builds of this installation, the newest first. */
  async function buildCaches(): Promise<string[]> {
    const names = await caches.keys();
    return names.filter((name) => name.startsWith(PREFIX)).reverse();
  }

  async function activate(): Promise<void> {
    if (!(await verified())) throw new Error('Cannot activate incomplete offline cache');
    await writeMarker({ activated: true, waiting: false });
    // A newer build may be filling its cache by now.
    const names = await buildCaches();
    const older = names.slice(names.indexOf(NAME) + 1);
    // One earlier build stays: a page that still runs it may ask for a world that it has not loaded yet.
    let kept = false;
    for (const name of older) {
      if (!kept && (await (await caches.open(name)).match(READY))) kept = true;
      else await caches.delete(name);
    }
    show({ state: 'ready', ...complete });
    await platform.takeControl();
    await broadcast();
  }

  /** This build's own file. A copy that is gone or damaged is replaced from the network, if there is one. */
  async function ownCopy(file: (typeof files)[number]): Promise<Response | undefined> {
    const cache = await caches.open(NAME);
    const stored = () => cache.match(file.address, { ignoreVary: true });
    // Browsers find changed bytes only while they read them. A blob would know its size without that.
    const body = await (await stored())?.arrayBuffer().catch(() => undefined);
    // Taken out again: with a response that was read the browser would lose the script that it keeps compiled.
    if (body?.byteLength === file.bytes) return stored();
    await cache.delete(file.address);
    try {
      await cache.put(file.address, await download(file));
    } catch {
      // The status now tells of the missing file and offers a repair.
    }
    return stored();
  }

  async function respond(request: Request): Promise<Response> {
    const anyQuery = { ignoreSearch: true, ignoreVary: true };
    const { origin, pathname } = new URL(request.url);
    const asked = origin + pathname;
    const isVisit = request.mode === 'navigate' && (asked === SCOPE.href || asked === INDEX);
    const file = files.find(({ address }) => address === (isVisit ? INDEX : asked));
    const own = file && (await ownCopy(file));
    if (own) return cachedAsset(request, own);
    if (isVisit) return platform.fetch(request);
    for (const name of await buildCaches()) {
      const cache = await caches.open(name);
      const found = (await cache.match(READY)) && (await cache.match(request, anyQuery));
      if (found) return cachedAsset(request, found);
    }
    return platform.fetch(request);
  }

  async function receive({ data, source, ports }: WorkerMessage): Promise<void> {
    if (source?.url && !inside(source.url)) return;
    switch (data?.type) {
      case 'KORVANT_OFFLINE_STATUS':
        (ports?.[0] ?? source)?.postMessage(await current());
        break;
      case 'KORVANT_ACTIVATE_UPDATE':
        if (await verified()) await platform.skipWaiting();
        break;
      case 'KORVANT_REPAIR_OFFLINE':
        // The status has told the pages of a failure.
        await install(true).catch(() => {});
        break;
    }
  }

  return {
    install,
    activate,
    receive,
    respond,
    handles: (request: Request): boolean => request.method === 'GET' && inside(request.url),
  };
}
