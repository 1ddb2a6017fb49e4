import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { inject, onTestFinished } from 'vitest';
import type { GameState, KorvantGame as PublicGame } from '../../src/engine/contracts/korvant-game';
import type { Inspection } from '../../src/engine/inspection/inspection-object';

declare global {
  var __tank: Inspection;
  var KorvantGame: PublicGame;
  /** What the fake engine was asked, and what it answers. */
  var fakeGame: { calls: unknown[][]; state: GameState; send(name: string, detail?: unknown): void };
}

const read = (path: string): string => readFileSync(fileURLToPath(new URL(path, import.meta.url)), 'utf8');

/** The engine's script serves the worlds too, so the bundler hands its entry to the page under a name of its choice. */
function fakeEngine(): string {
  const assets = '../../dist/assets/';
  const page = readdirSync(new URL(assets, import.meta.url)).find((file) => /^index-.+\.js$/.test(file));
  const name = /\/engine-[^)]+\)\.then\([\w$]+=>[\w$]+\.([\w$]+)\)/.exec(read(assets + page))?.[1] ?? 'unused';
  return `${read('fake-engine.js')}\nconst entry = { startEngine };\nexport { entry as ${name} };`;
}

export interface OpenPage {
  page: Page;
  /** Everything that the page complained about. */
  complaints: string[];
  close(): Promise<void>;
}

/** A page of the shared browser with the real engine. */
export async function openGamePage(options: BrowserContextOptions = {}): Promise<OpenPage> {
  const browser = await chromium.connect(inject('browserAddress'));
  const context = await browser.newContext({ viewport: { width: 844, height: 390 }, ...options });
  const page = await context.newPage();
  // A busy machine takes more than a minute to build a map: only a hang may fail.
  page.setDefaultTimeout(150_000);
  const complaints: string[] = [];
  page.on('pageerror', (error) => complaints.push(error.message));
  page.on('console', (message) => {
    // Drawing in software is slow, and the driver says so.
    if (message.text().includes('GL Driver Message')) return;
    if (message.type() === 'error' || message.type() === 'warning') complaints.push(message.text());
  });
  return { page, complaints, close: () => browser.close() };
}

/** The same with a fake engine that remembers what it was asked: it starts at once. */
export async function openPage(options?: BrowserContextOptions): Promise<OpenPage> {
  const opened = await openGamePage(options);
  await opened.page.route(/\/assets\/engine-[^/]+\.js$/, (route) =>
    route.fulfill({ contentType: 'text/javascript', body: fakeEngine() }),
  );
  return opened;
}

/** The page with its game ready to start, for one test. */
export async function startPage(query = '', options?: BrowserContextOptions): Promise<OpenPage> {
  const opened = await openPage(options);
  onTestFinished(opened.close);
  await opened.page.goto(inject('gameAddress') + query);
  await opened.page.waitForSelector('#startBtn:enabled');
  return opened;
}

/** What the page asked of the fake game so far. */
export const callsOf = (page: Page): Promise<unknown[][]> => page.evaluate('fakeGame.calls');
