/*
 * Hands the browser's caches, network and client calls to the worker runtime as plain functions,
 * then routes four service worker events to it.
 */
import { type OfflineBuild, workerRuntime } from './worker-runtime';

declare const self: ServiceWorkerGlobalScope;
/** Written by the build: its version and the list of its files. */
declare const OFFLINE_BUILD: OfflineBuild;

async function digest(bytes: ArrayBuffer): Promise<string> {
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  // Byte 10 must give "0a", not "a": unpadded, the text would fall short of the 64 digits it is
  // compared with.
  return Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

const worker = workerRuntime(
  {
    scope: self.registration.scope,
    caches: self.caches,
    fetch: (request) => fetch(request),
    digest,
    hasActiveWorker: () => self.registration.active !== null,
    windows: () => self.clients.matchAll({ type: 'window', includeUncontrolled: true }),
    takeControl: () => self.clients.claim(),
    skipWaiting: () => self.skipWaiting(),
  },
  OFFLINE_BUILD,
);

self.addEventListener('install', (event) => event.waitUntil(worker.install()));
self.addEventListener('activate', (event) => event.waitUntil(worker.activate()));
self.addEventListener('message', (event) => event.waitUntil(worker.receive(event)));
self.addEventListener('fetch', (event) => {
  // Decided without awaiting, because respondWith must be called while the event is being
  // dispatched; a request not handled here takes the browser's normal path.
  if (worker.handles(event.request)) event.respondWith(worker.respond(event.request));
});
