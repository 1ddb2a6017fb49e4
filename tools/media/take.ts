import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';

export interface Size {
  width: number;
  height: number;
}

/** One run of the built game in which time passes only when asked. */
export class Take {
  private constructor(private readonly page: Page) {}

  static async start(browser: Browser, address: string, viewport: Size): Promise<Take> {
    const page = await browser.newPage({ viewport, serviceWorkers: 'block' });
    page.setDefaultTimeout(300_000);
    await page.addInitScript({ path: fileURLToPath(new URL('stepped-frames.js', import.meta.url)) });
    await page.goto(address);
    await page.waitForFunction('globalThis.__ready && !startBtn.disabled', null, { polling: 100 });
    const take = new Take(page);
    await take.run('KorvantGame.quality(2), KorvantGame.godMode(true), KorvantGame.trajectory(), startBtn.click()');
    await take.until('__tank.worldLayers().active !== "loading"');
    return take;
  }

  run<Answer = void>(script: string): Promise<Answer> {
    return this.page.evaluate<Answer>(script);
  }

  /** A member of `__tank`. */
  call(member: string, ...parameters: unknown[]): Promise<void> {
    return this.run(`void __tank.${member}(...${JSON.stringify(parameters)})`);
  }

  async until(condition: string): Promise<void> {
    await this.page.waitForFunction(`playFrames(1), ${condition}`, null, { polling: 100 });
  }

  wait(seconds: number): Promise<void> {
    return this.run(`playFrames(${Math.round(60 * seconds)})`);
  }

  /** The canvas as a PNG, so many sixtieths of a second later. */
  async frame(later = 1): Promise<Buffer> {
    const address = await this.run<string>(`playFrames(${later}, true)`);
    return Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
  }

  close(): Promise<void> {
    return this.page.close();
  }
}
