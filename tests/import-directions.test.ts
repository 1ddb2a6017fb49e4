import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const src = fileURLToPath(new URL('../src/', import.meta.url));

/** Each room may import itself and the rooms above it in this list. */
const order = [
  'math',
  'catalogues',
  'store',
  'models',
  'engine/contracts',
  'engine/flat-world/ground',
  'engine/combat',
  'engine/structures',
  'engine/flat-world/scenery',
  'engine/flat-world/sites',
  'engine/flat-world/capture',
  'engine/runtime',
  'engine/inspection',
];
const knownExceptions: string[] = [];

const roomOf = (file: string): number => order.findIndex((room) => file.startsWith(`${room}/`));

function importsOf(file: string): string[] {
  const code = readFileSync(join(src, file), 'utf8');
  const found = code.matchAll(/^(?:import|export)\s[^;]*?from\s+'(\.[^']+)'|^import\s+'(\.[^']+)'/gm);
  return [...found].map((match) => relative(src, resolve(src, dirname(file), match[1] ?? match[2] ?? '')));
}

test('imports point from the upper rooms to the lower ones', () => {
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.ts'));
  const wrong = files.flatMap((file) =>
    importsOf(file)
      .filter((target) => roomOf(file) >= 0 && (roomOf(`${target}/`) > roomOf(file) || target.startsWith('index/')))
      .map((target) => `${file} → ${target}`),
  );
  expect(wrong).toEqual(knownExceptions);
});
