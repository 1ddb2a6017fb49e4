import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { PageElement } from './page-element';
import { isSeen, whatIsRead } from './what-is-read';

const folder = fileURLToPath(new URL('../../../src/index/styles/', import.meta.url));
const sheets = readdirSync(folder)
  .filter((file) => file.endsWith('.css'))
  .map((file) => readFileSync(folder + file, 'utf8'))
  .join('\n');
const inSheets = (pattern: RegExp): ReadonlySet<string> =>
  new Set([...sheets.matchAll(pattern)].map(([, name = '']) => name));
const CLASSES = inSheets(/\.([a-z][\w-]*)/g);
const MARKS = inSheets(/\[(data-[\w-]+)/g);
/** A gun that loads, and the path that is drawn for a moment after each shot. */
const PASSING = /^(cooldown|precision)$/;

/** By what the style sheets tell the look of each element. */
export type Dress = ReadonlyMap<PageElement, readonly string[]>;

export function whatIsWorn(page: PageElement): Dress {
  return new Map(
    [page, ...page.inside].map((element) => {
      const classes = [...element.classes].filter((name) => CLASSES.has(name) && !PASSING.test(name));
      const marks = [...MARKS].filter((name) => element.hasAttribute(name));
      return [element, [...classes, ...marks.map((mark) => `${mark}=${element.getAttribute(mark)}`)]];
    }),
  );
}

const nameOf = (element: PageElement): string =>
  element.id || (element.localName === 'body' ? 'page' : whatIsRead(element)[0]) || element.localName;

/** What has come to look otherwise, though it was there before. */
export function newLooks(before: Dress, after: Dress): string[] {
  return [...after].flatMap(([element, looks]) => {
    const known = before.get(element);
    const news = known ? looks.filter((look) => !known.includes(look)) : [];
    return news.length > 0 && isSeen(element) ? [`${nameOf(element)}: ${news.join(', ')}`] : [];
  });
}

/** What the whole page has looked like until then. */
export function lostLooks(body: PageElement, before: Dress, after: Dress): string[] {
  const lost = before.get(body)!.filter((look) => !after.get(body)!.includes(look));
  return lost.length > 0 ? [`${nameOf(body)}: no more ${lost.join(', ')}`] : [];
}
