import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const read = (file: string): string => readFileSync(fileURLToPath(new URL(`../../${file}`, import.meta.url)), 'utf8');

test('the markup holds every element that code asks for, once', () => {
  const ids = [...read('index.html').matchAll(/\sid="([^"]+)"/g)].map((match) => match[1] ?? '');
  const named = [...read('src/engine/contracts/page-elements.ts').matchAll(/^ {2}'?([\w-]+)'?: HTML/gm)];
  expect(ids.filter((id, index) => ids.indexOf(id) !== index)).toEqual([]);
  expect(named.map((match) => match[1] ?? '').filter((id) => !ids.includes(id))).toEqual([]);
});
