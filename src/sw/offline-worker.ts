export {};

declare const OFFLINE: { version: string; entries: { url: string; bytes: number; sha256: string }[] };
declare const self: ServiceWorkerGlobalScope;

self.addEventListener('install', () => void OFFLINE.version);
