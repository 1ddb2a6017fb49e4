import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const src = fileURLToPath(new URL('../src/', import.meta.url));
const FIXED_EDGES = /(?<!\.)smoothstep\(\s*(-?\d*\.\d+),\s*(-?\d*\.\d+),/g;

// GLSL leaves that undefined. Drawn in software it gives the mirrored ramp, so no picture taken here would show it.
test('no shader gives smoothstep its edges in falling order', () => {
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.ts'));
  const calls = files.flatMap((file) =>
    [...readFileSync(src + file, 'utf8').matchAll(FIXED_EDGES)].map(([call, from, to]) => ({
      place: `${file}: ${call}`,
      rises: Number(from) < Number(to),
    })),
  );
  expect(calls).not.toEqual([]);
  expect(calls.filter(({ rises }) => !rises).map(({ place }) => place)).toEqual([]);
});
