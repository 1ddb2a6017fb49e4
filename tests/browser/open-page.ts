import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { inject } from 'vitest';

const fakeEngine = readFileSync(fileURLToPath(new URL('fake-engine.js', import.meta.url)), 'utf8');

export interface OpenPage {
  page: Page;
  /** Everything that the page complained about. */
  complaints: string[];
  close(): Promise<void>;
}

/** The bundler may hand the engine's module out as a whole, under a name of its own. */
function otherExports(script: string): string {
  const list = /export\s*\{([^}]*)\};?\s*$/.exec(script)?.[1] ?? '';
  const names = list.split(',').map((name) => name.split(' as ').at(-1)?.trim());
  const others = names.filter((name) => name && name !== 'startEngine').map((name) => `whole as ${name}`);
  return `const whole = { startEngine };\nexport { ${others.join(', ')} };\n`;
}

/** A page of the shared browser whose engine is a fake that remembers what it was asked. */
export async function openPage(options: BrowserContextOptions = {}): Promise<OpenPage> {
  const browser = await chromium.connect(inject('browserAddress'));
  const context = await browser.newContext({ viewport: { width: 844, height: 390 }, ...options });
  const page = await context.newPage();
  const complaints: string[] = [];
  page.on('pageerror', (error) => complaints.push(error.message));
  page.on('console', (message) => {
    // Drawing in software is slow, and the driver says so.
    if (message.text().includes('GL Driver Message')) return;
    if (message.type() === 'error' || message.type() === 'warning') complaints.push(message.text());
  });
  await page.route(/\/assets\/engine-[^/]+\.js$/, async (route) => {
    const real = await (await route.fetch()).text();
    await route.fulfill({ contentType: 'text/javascript', body: fakeEngine + otherExports(real) });
  });
  return { page, complaints, close: () => browser.close() };
}

/** What the page asked of the fake game so far. */
export const callsOf = (page: Page): Promise<unknown[][]> => page.evaluate('fakeGame.calls');
