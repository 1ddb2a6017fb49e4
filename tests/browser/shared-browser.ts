import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { preview } from 'vite';
import type { TestProject } from 'vitest/node';
import { findChromium, NO_CHROMIUM } from '../../tools/browser.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    browserAddress: string;
    gameAddress: string;
  }
}

/** One browser and one server for all browser tests. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const launch = findChromium();
  if (!launch) throw new Error(NO_CHROMIUM);
  const browser = await chromium.launchServer(launch);
  const root = fileURLToPath(new URL('../..', import.meta.url));
  const server = await preview({ root, logLevel: 'silent', preview: { port: 0, host: '127.0.0.1' } });
  project.provide('browserAddress', browser.wsEndpoint());
  project.provide('gameAddress', server.resolvedUrls?.local[0] ?? '');
  return async () => {
    await browser.close();
    await server.close();
  };
}
