import { afterEach, expect, inject, test } from 'vitest';
import { findHudFaults } from './hud-faults';
import { hudStates } from './hud-states';
import { doAgain } from './noted-page';
import { type OpenPage, openPage } from './open-page';

let opened: OpenPage | undefined;

afterEach(() => opened?.close());

/** Stops the page's own refreshes and fills the HUD as in the middle of a battle. */
function holdBattle(): void {
  for (let timer = window.setInterval(() => {}, 1000); timer > 0; timer--) clearInterval(timer);
  const texts = {
    score: '12480',
    foes: '5',
    ang: '14.6°',
    rng: '166 м ±1.1',
    fps: '60 FPS · 1640 ВЫЗОВОВ · ВЫСОКАЯ · 148 ОБЛОМКОВ',
    'climate-label': 'СЕВЕРНЫЙ БЕРЕГ',
  };
  for (const [id, text] of Object.entries(texts)) {
    const element = document.getElementById(id);
    if (element) element.textContent = text;
  }
  document.getElementById('contract-toggle')?.removeAttribute('hidden');
  // Where the gun of a tank that has just begun to drive points.
  const cross = document.getElementById('cross');
  if (cross) cross.style.transform = 'translateY(8dvh)';
  const tip = document.getElementById('aim-tip');
  if (tip) tip.style.opacity = '0';
}

test.each([
  {
    device: 'desktop',
    options: { viewport: { width: 1280, height: 720 } },
    sizes: ['360x640', '640x360', '844x390', '1024x768', '1280x720', '1920x1080'],
  },
  {
    device: 'phone',
    options: { viewport: { width: 844, height: 390 }, hasTouch: true, isMobile: true },
    sizes: ['360x640', '390x844', '640x360', '844x390', '1024x768'],
  },
])('on a $device nothing of the HUD covers anything else', async ({ options, sizes }) => {
  opened = await openPage(options);
  const { page } = opened;
  await page.goto(`${inject('gameAddress')}?world=wide&mode=campaign`);
  await page.waitForSelector('#startBtn:enabled');
  await page.click('#startBtn');
  await page.waitForSelector('#hud.on');
  await page.evaluate(holdBattle);
  const battle = await page.evaluate(() => [document.body.className, document.body.innerHTML]);
  const faults: string[] = [];
  for (const size of sizes) {
    const [width = 0, height = 0] = size.split('x').map(Number);
    await page.setViewportSize({ width, height });
    for (const [name, calls] of hudStates) {
      await page.evaluate(
        ([className = '', innerHTML = '']) => Object.assign(document.body, { className, innerHTML }),
        battle,
      );
      await page.evaluate(doAgain, calls);
      for (const fault of await page.evaluate(findHudFaults)) faults.push(`${size}, ${name}: ${fault}`);
    }
  }
  expect(faults).toEqual([]);
});
