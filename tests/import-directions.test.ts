import { readdirSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';
import { expect, test } from 'vitest';

const src = new URL('../src/', import.meta.url);

/** Each room may import itself and the rooms before it in this list. */
const ROOMS = [
  'math',
  'catalogues',
  'store',
  'models',
  'engine/contracts',
  'engine/page',
  'engine/stepping',
  'engine/ground-frame',
  'engine/physics',
  'engine/effects',
  'engine/flat-world/ground',
  'engine/combat',
  'engine/structures',
  'engine/rendering',
  'engine/flat-world/scenery',
  'engine/flat-world/sites',
  'engine/flat-world/capture',
  'engine/operations',
  'engine/library',
  'engine/runtime',
  'engine/inspection',
  'engine/index',
];
const COMMON = ['math', 'catalogues', 'store', 'models'];
/** All that a world sees of the engine. */
const DOORS = ['engine/contracts', 'engine/library'];
/** Any folder of `worlds/` may import these. */
const SHARED = [
  'cell-creatures',
  'cell-encounters',
  'creature-assets',
  'heightfield-kit',
  'planet-trajectory',
  'underworld-terrain',
  'world-combat-feedback',
  'world-shot-camera',
].map((name) => `worlds/${name}`);
const WORLDS = ['arcade-globe-world', 'cell-planet-world', 'cell-world', 'surface-apocalypse', 'underworld'].map(
  (name) => `worlds/${name}`,
);
const FOLDERS = [...ROOMS, ...SHARED, ...WORLDS, 'index', 'sw'];

const folderOf = (path: string) => FOLDERS.find((folder) => `${path.replace(/\.ts$/, '')}/`.startsWith(`${folder}/`));

function mayImport(file: string, target: string, isDynamic = false): boolean {
  const [from, to] = [folderOf(file), folderOf(target) ?? folderOf(`${target}/index`)];
  if (!from || !to) return false;
  if (from === to) return !(file.includes('cell-planet-world/surface/') && target.includes('cell-planet-world/shell'));
  if (from.startsWith('worlds/')) return [...COMMON, ...DOORS, ...SHARED].includes(to);
  if (from === 'index')
    return [...COMMON, 'engine/contracts', 'sw'].includes(to) || (to === 'engine/index' && isDynamic);
  if (to.startsWith('worlds/')) return from === 'engine/runtime' && isDynamic;
  return ROOMS.includes(to) && ROOMS.indexOf(to) < ROOMS.indexOf(from);
}

function importsOf(file: string): { target: string; isDynamic: boolean }[] {
  const code = readFileSync(new URL(file, src), 'utf8');
  const found = code.matchAll(/(?:\bfrom\s+|^import\s+|\b(import\(\s*))'(\.[^']*)'/gm);
  return [...found].map((match) => ({ target: posix.join(posix.dirname(file), match[2]!), isDynamic: !!match[1] }));
}

test('every file lies in a known folder, and its imports point down', () => {
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => file.endsWith('.ts'));
  expect(files.filter((file) => !folderOf(file))).toEqual([]);
  const wrong = files.flatMap((file) =>
    importsOf(file)
      .filter(({ target, isDynamic }) => !mayImport(file, target, isDynamic))
      .map(({ target }) => `${file} → ${target}`),
  );
  expect(wrong).toEqual([]);
});

test.each([
  ['worlds/cell-world/index.ts', 'index/menu'],
  ['worlds/cell-world/index.ts', 'worlds/underworld'],
  ['worlds/cell-world/index.ts', 'engine/combat/tank/keel'],
  ['worlds/heightfield-kit/gun.ts', 'worlds/cell-world/layout'],
  ['engine/runtime/layers/world-loaders.ts', 'worlds/cell-world'],
  ['engine/library.ts', 'engine/runtime/state/loadout'],
  ['worlds/moon/index.ts', 'math/scalars'],
])('%s may not import %s', (file, target) => {
  expect(mayImport(file, target)).toBe(false);
});
