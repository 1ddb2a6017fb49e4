import type { PageElement } from './page-element';

/** One part of a selector: a name, a mark, or a list in brackets. */
const PART =
  /^(?:(\*|[\w-]+)|#([\w-]+)|\.([\w-]+)|\[([\w-]+)(?:="([^"]*)")?\]|:(not|is)\(((?:[^()]|\([^()]*\))*)\)|:(checked|disabled|enabled|empty))/;

function fits(element: PageElement, compound: string): boolean {
  for (let rest = compound; rest; ) {
    const part = PART.exec(rest);
    if (!part) throw new Error(`Unknown selector: ${compound}`);
    const [whole, tag, id, mark, attribute, value, how, list, state] = part;
    rest = rest.slice(whole.length);
    if (tag && tag !== '*' && element.localName !== tag) return false;
    if (id && element.id !== id) return false;
    if (mark && !element.classList.contains(mark)) return false;
    if (attribute && !element.hasAttribute(attribute)) return false;
    if (value !== undefined && element.getAttribute(attribute!) !== value) return false;
    if (how && matches(element, list!) !== (how === 'is')) return false;
    if (state === 'empty' ? element.childNodes.length > 0 : state && !element.is(state)) return false;
  }
  return true;
}

/** Splits where no bracket is open. */
function split(text: string, at: RegExp): string[] {
  const parts = [''];
  let depth = 0;
  for (const letter of text) {
    depth += Number(letter === '(') - Number(letter === ')');
    if (depth === 0 && at.test(letter)) parts.push('');
    else parts[parts.length - 1] += letter;
  }
  return parts.map((part) => part.trim()).filter((part) => part !== '');
}

/** The selectors that the page uses: lists of names and marks, of what lies in something or right under it. */
export function matches(element: PageElement, selectors: string): boolean {
  return split(selectors, /,/).some((selector) => fitsPath(element, split(selector, /\s/)));
}

function fitsPath(element: PageElement, path: readonly string[]): boolean {
  const own = path.at(-1)!;
  if (!fits(element, own)) return false;
  if (path.length === 1) return true;
  const isDirect = path.at(-2) === '>';
  const outer = path.slice(0, isDirect ? -2 : -1);
  for (let holder = element.parentElement; holder; holder = holder.parentElement) {
    if (fitsPath(holder, outer)) return true;
    if (isDirect) return false;
  }
  return false;
}
