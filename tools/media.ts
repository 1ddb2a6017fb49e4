import { execFileSync } from 'node:child_process';
import { mkdir } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import sharp from 'sharp';
import { preview } from 'vite';
import { findChromium, NO_CHROMIUM } from './browser.mjs';
import { CAVE_FILMS, CAVE_STILLS, type Film, type Still, WORLD_STILLS } from './media/scenes.ts';
import { type Size, Take } from './media/take.ts';

// Takes the shipped pictures and films, and the README's, from the built game. Name a part of some files' names to take
// only those. The results are committed, so that the build needs neither a browser nor ffmpeg.
const wanted = process.argv.slice(2);
const root = fileURLToPath(new URL('..', import.meta.url));

const STILL = { width: 1280, height: 720 };
const FILM = { width: 854, height: 480 };
const FILM_RATE = 15; // frames a second
const SHOWN_WIDTH = 800; // px

const launch = findChromium();
if (!launch) throw new Error(NO_CHROMIUM);
const server = await preview({ root, logLevel: 'silent', preview: { port: 0, host: '127.0.0.1' } });
const browser = await chromium.launch(launch);

async function record<Scene extends Still>(
  folder: string,
  scenes: Record<string, Scene>,
  size: Size,
  write: (take: Take, file: string, scene: Scene) => Promise<unknown>,
): Promise<void> {
  await mkdir(root + folder, { recursive: true });
  for (const [name, scene] of Object.entries(scenes)) {
    if (wanted.length > 0 && !wanted.some((part) => name.includes(part))) continue;
    const take = await Take.start(browser, server.resolvedUrls!.local[0] + scene.query, size);
    await scene.setUp(take);
    await write(take, `${root}${folder}/${name}`, scene);
    await take.close();
    console.log(`took ${name}`);
  }
}

/** After one round of the culling. */
const still = async (take: Take) => sharp(await take.frame(14)).resize(SHOWN_WIDTH);

async function film(take: Take, file: string, { seconds }: Film): Promise<void> {
  const frames: Buffer[] = [];
  while (frames.length < seconds * FILM_RATE) frames.push(await take.frame(60 / FILM_RATE));
  const input = ['-f', 'image2pipe', '-framerate', String(FILM_RATE), '-i', '-'];
  const output = ['-c:v', 'libx264', '-crf', '30', '-pix_fmt', 'yuv420p', '-movflags', '+faststart', file];
  execFileSync('ffmpeg', ['-y', '-loglevel', 'error', ...input, ...output], { input: Buffer.concat(frames) });
}

try {
  await record('docs', WORLD_STILLS, STILL, async (take, file) =>
    (await still(take)).webp({ quality: 80 }).toFile(file),
  );
  await record('public/media', CAVE_STILLS, STILL, async (take, file) =>
    (await still(take)).png({ palette: true }).toFile(file),
  );
  await record('public/media', CAVE_FILMS, FILM, film);
} finally {
  await browser.close();
  await server.close();
}
