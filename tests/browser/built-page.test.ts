import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { expect, inject, test } from 'vitest';

const root = fileURLToPath(new URL('../..', import.meta.url));

test('one script per room, and the page waits for none but three', () => {
  const scripts = readdirSync(`${root}dist/assets`).filter((file) => file.endsWith('.js'));
  const names = scripts.map((file) => file.replace(/-.{8}\.js$/, '')).sort();
  expect([...new Set(names)]).toEqual(names);
  expect(['index', 'engine', 'three', ...readdirSync(`${root}src/worlds`)]).toEqual(expect.arrayContaining(names));
  const page = readFileSync(`${root}dist/assets/${scripts.find((file) => file.startsWith('index-'))}`, 'utf8');
  const imported = [...page.matchAll(/(?:from|import)"\.\/([a-z-]+)-.{8}\.js"/g)].map((match) => match[1]);
  expect(imported.filter((name) => name !== 'three')).toEqual([]);
});

test('starts without a complaint', async () => {
  const browser = await chromium.connect(inject('browserAddress'));
  const page = await browser.newPage({ viewport: { width: 320, height: 180 } });
  const complaints: string[] = [];
  page.on('pageerror', (error) => complaints.push(error.message));
  await page.goto(inject('gameAddress'));
  await page.waitForFunction('globalThis.__ready');
  expect(complaints).toEqual([]);
  await browser.close();
});
