import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { type OpenPage, openPage } from './open-page';
import { startHost } from './static-host';

const root = fileURLToPath(new URL('../..', import.meta.url));
const closers: (() => unknown)[] = [];

afterEach(async () => {
  for (const close of closers.splice(0)) await close();
});

async function visit(instead: Parameters<typeof startHost>[0]): Promise<OpenPage & { address: string }> {
  const host = await startHost(instead);
  const opened = await openPage();
  closers.push(host.close, opened.close);
  await opened.page.goto(host.address);
  return { ...opened, address: host.address };
}

const offlineState = (state: string): string => `document.getElementById('status').dataset.offline === '${state}'`;

test('starts without a network after one visit, also behind a host that redirects its page', async () => {
  const { page, address } = await visit((path, response) => {
    if (path === '/index.html') response.writeHead(301, { Location: './' }).end();
    return path === '/index.html';
  });
  await page.waitForFunction(offlineState('ready'));
  await page.waitForFunction('navigator.serviceWorker.controller');
  await page.context().setOffline(true);
  const answer = await page.goto(`${address}?seed=42`);
  expect(answer?.fromServiceWorker()).toBe(true);
  await page.waitForFunction('window.__ready');
  expect(await page.textContent('#card-title')).toBe('ТВОЙ КОРВАНТ');
});

/** A host on which a new build can appear. */
function twoBuilds() {
  const host = { isDown: false, isNewBuild: false };
  const instead: Parameters<typeof startHost>[0] = (path, response) => {
    if (host.isNewBuild && path === '/sw.js') {
      const worker = readFileSync(`${root}dist/sw.js`, 'utf8');
      response.writeHead(200, { 'Content-Type': 'text/javascript' });
      response.end(worker.replace(/tank-korvant-\w{12}/, 'tank-korvant-new'));
      return true;
    }
    if (!host.isDown || path !== '/release.json') return false;
    response.writeHead(503).end();
    return true;
  };
  const publish = async (page: Page): Promise<void> => {
    host.isNewBuild = true;
    await page.evaluate('navigator.serviceWorker.ready.then((registration) => registration.update()).then(() => {})');
    await page.waitForFunction(offlineState('update-ready'));
    expect(await page.textContent('#offline-update')).toBe('ОБНОВИТЬ');
  };
  return { host, instead, publish };
}

test('a failed first install comes back to life with one press, and a new build takes one more', async () => {
  const { host, instead, publish } = twoBuilds();
  host.isDown = true;
  const { page } = await visit(instead);
  await page.waitForFunction(offlineState('error'));
  host.isDown = false;
  expect(await page.textContent('#offline-update')).toBe('ПОВТОРИТЬ');
  await page.click('#offline-update');
  await page.waitForFunction(offlineState('ready'));
  expect(await page.textContent('#status')).toBe('Можно играть без интернета');
  expect(await page.isVisible('#offline-update')).toBe(false);
  await publish(page);
  await Promise.all([page.waitForEvent('load'), page.click('#offline-update')]);
});
