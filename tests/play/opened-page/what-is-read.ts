import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { type PageElement, PageText } from './page-element';

const styles = fileURLToPath(new URL('../../../src/index/styles/', import.meta.url));
/** What the style sheets hide in spite of all other rules. */
const hidden = readdirSync(styles)
  .map((file) => (file.endsWith('.css') ? readFileSync(styles + file, 'utf8').replace(/\/\*[\s\S]*?\*\//g, '') : ''))
  .flatMap((sheet) => [...sheet.matchAll(/([^{}]+)\{\s*display: none !important;\s*\}/g)])
  .map(([, selectors]) => selectors);
const UNSEEN = [
  ...hidden,
  'dialog:not([open])',
  'details:not([open]) > :not(summary)',
  '#ov.hide',
  '#hud:not(.on)',
  '#toast:not(.show)',
  '#arcade-reward:not(.show)',
  '.touch .help-desktop',
  'body:not(.touch) .help-touch',
  '.first-minute #mode-description',
  'body:not(.first-minute) #first-minute-brief',
  'body:not(.shell-cinema) #shell-camera-hint',
  // A low screen has no room for the poster.
  '.hero',
  // It tells of the machine.
  '#fps',
  'svg',
].join();
/** They have no opacity until they are told. */
const FAINT = '#big, #warn';
/** In the battle: distances, angles and times change with every frame. */
const MEASURED = /\d+([.,]\d+)?(?=\s?[мс°](?![\p{L}/]))|±[\d.]+|(?<=(СОБИРАЕМ|ЛАЗЕР|ТЯНЕМ) )\d+/gu;
/** What stands in one line with its neighbours. */
const IN_LINE = /^(a|b|i|input|kbd|option|output|select|small|span|strong|textarea|time)$/;

/** How far a bar is filled: not at all, a part of it, or the whole. */
function barOf({ style }: PageElement): string {
  const share = /^([\d.]+)%/.exec(`${style.width}`) ?? /^scaleX\(([\d.]+)\)/.exec(`${style.transform}`);
  if (!share) return '';
  const filled = Number(share[1]) / (style.width ? 100 : 1);
  return filled < 0.01 ? '○' : filled < 0.97 ? '◐' : '●';
}

function isUnseen(element: PageElement): boolean {
  const { opacity } = element.style;
  return element.matches(UNSEEN) || opacity === '0' || (element.matches(FAINT) && opacity !== '1');
}

export function isSeen(element: PageElement): boolean {
  for (let node: PageElement | undefined = element; node; node = node.parentElement) if (isUnseen(node)) return false;
  return true;
}

/** Its parts with a name that are seen, each with whatever it lies in. */
export function seenParts(element: PageElement, within = '', parts = new Map<string, string>()): Map<string, string> {
  if (isUnseen(element)) return parts;
  if (element.id) parts.set(element.id, within);
  for (const child of element.children) seenParts(child, element.id || within, parts);
  return parts;
}

function wordsOf(node: PageElement | PageText): string {
  if (node instanceof PageText) return node.data;
  if (isUnseen(node)) return '';
  if (node.matches('input[type="checkbox"]')) return node.checked ? '[x]' : '[ ]';
  if (node.matches('input, textarea')) return `<${node.value}>`;
  if (node.matches('select')) return `<${node.selectedOptions[0]?.textContent ?? ''}>`;
  const words = node.childNodes.map(wordsOf).join('');
  if (node.matches('.panel') && words.trim() === '') return `\n(nothing in ${node.id})\n`;
  if (node.matches('#hud, #touch-controls')) return words.replace(MEASURED, '…');
  if (node.matches('button')) {
    const mark = node.getAttribute('aria-pressed') === 'true' ? '*' : node.disabled ? '-' : '';
    const name = words.replace(/\s+/g, ' ').trim() || node.getAttribute('aria-label');
    return `\n[${mark}${name}]\n`;
  }
  if (node.childNodes.length === 0) return barOf(node);
  return IN_LINE.test(node.localName) ? ` ${words} ` : `\n${words}\n`;
}

/** All that can be read, line by line: buttons in brackets, with a star when pressed and a dash when they can't be. */
export function whatIsRead(element: PageElement): string[] {
  const lines = wordsOf(element).split('\n');
  return lines.map((line) => line.replace(/\s+/g, ' ').trim()).filter((line) => line !== '');
}

/** Several readings side by side: first what all of them share, then what is each one's own. */
export function compareReadings(readings: ReadonlyMap<string, readonly string[]>): string {
  const [first = [], ...others] = readings.values();
  const shared = first.filter((line) => others.every((reading) => reading.includes(line)));
  const own = [...readings].flatMap(([title, reading]) => [
    `\n${title}`,
    ...reading.filter((line) => !shared.includes(line)).map((line) => `    ${line}`),
  ]);
  return [...shared, ...own].join('\n');
}
