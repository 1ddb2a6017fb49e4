import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { preview } from 'vite';
import type { TestProject } from 'vitest/node';
import { chromiumArguments, findChromium } from '../../tools/browser.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    browserAddress: string;
    gameAddress: string;
  }
}

/** One browser and one server for all browser tests. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error('No Chromium on PATH: install Debian\'s package "chromium" or set CHROMIUM');
  const browser = await chromium.launchServer({ executablePath, args: chromiumArguments });
  const root = fileURLToPath(new URL('../..', import.meta.url));
  const server = await preview({ root, logLevel: 'silent', preview: { port: 0, host: '127.0.0.1' } });
  project.provide('browserAddress', browser.wsEndpoint());
  project.provide('gameAddress', server.resolvedUrls?.local[0] ?? '');
  return async () => {
    await browser.close();
    await server.close();
  };
}
