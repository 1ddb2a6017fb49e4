import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, inject, onTestFinished, test } from 'vitest';
import { openSteppedPage, until } from './stepped-page';

const root = fileURLToPath(new URL('../..', import.meta.url));

test('one script per room, and the page waits for none but three', () => {
  const scripts = readdirSync(`${root}dist/assets`).filter((file) => file.endsWith('.js'));
  const names = scripts.map((file) => file.replace(/-.{8}\.js$/, '')).sort();
  // The bundler keeps a few lines of its own apart.
  expect(names).toEqual(['index', 'engine', 'three', 'rolldown-runtime', ...readdirSync(`${root}src/worlds`)].sort());
  const page = readFileSync(`${root}dist/assets/${scripts.find((file) => file.startsWith('index-'))}`, 'utf8');
  const imported = [...page.matchAll(/(?:from|import)"\.\/([a-z-]+)-.{8}\.js"/g)].map((match) => match[1]);
  expect(imported.filter((name) => name !== 'three')).toEqual([]);
});

test('starts without a complaint', async () => {
  const { page, complaints, close } = await openSteppedPage();
  onTestFinished(close);
  await page.goto(inject('gameAddress'));
  await until(page, 'globalThis.__ready');
  await page.evaluate(() => playFrames(2));
  expect(complaints).toEqual([]);
});
