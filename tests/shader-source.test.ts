import { readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const src = fileURLToPath(new URL('../src/', import.meta.url));
const files = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.ts'));
const FIXED_EDGES = /(?<!\.)smoothstep\(\s*(-?\d*\.\d+),\s*(-?\d*\.\d+),/g;

// GLSL leaves that undefined. Drawn in software it gives the mirrored ramp, so no picture taken here would show it.
test('no shader gives smoothstep its edges in falling order', () => {
  const calls = files.flatMap((file) =>
    [...readFileSync(src + file, 'utf8').matchAll(FIXED_EDGES)].map(([call, from, to]) => ({
      place: `${file}: ${call}`,
      rises: Number(from) < Number(to),
    })),
  );
  expect(calls).not.toEqual([]);
  expect(calls.filter(({ rises }) => !rises).map(({ place }) => place)).toEqual([]);
});

// Many graphics cards cut points off at 255 or 511 pixels. Drawn in software they reach 1023, so no picture would show it.
test('only what stays a few pixels wide is drawn as points', () => {
  const users = files.filter((file) => /new Points\(|gl_PointSize/.test(readFileSync(src + file, 'utf8')));
  const names = users.map((file) => basename(file)).sort();
  expect(names).toEqual(['aim-marks.ts', 'atlas-sky.ts', 'motes.ts', 'night.ts']);
});
