import { PageElement, PageText } from './page-element';

const TOKEN = /<!--[\s\S]*?-->|<!doctype[^>]*>|<(\/?)([\w-]+)((?:\s+[\w:-]+(?:="[^"]*")?)*)\s*(\/?)>|[^<]+/gi;
const ATTRIBUTE = /([\w:-]+)(?:="([^"]*)")?/g;
const WITHOUT_END = /^(meta|link|input|img|br|hr)$/;
const LETTERS: Record<string, string> = { '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"' };

const plain = (text: string): string => text.replace(/&\w+;/g, (name) => LETTERS[name] ?? name);

/** Builds what a piece of the page's own markup says. */
export function build(markup: string): (PageElement | PageText)[] {
  const root = new PageElement('root');
  let open = root;
  // Scripts are started by the tests themselves.
  for (const [whole, end, tag, attributes, isShort] of markup
    .replace(/<script>[\s\S]*?<\/script>/g, '')
    .matchAll(TOKEN)) {
    if (tag === undefined) {
      if (!whole.startsWith('<')) open.append(new PageText(plain(whole.replace(/\s+/g, ' '))));
    } else if (end) {
      if (open.localName !== tag) throw new Error(`<${open.localName}> is closed by </${tag}>`);
      open = open.parentElement!;
    } else {
      const element = new PageElement(tag);
      for (const [, name, value = ''] of attributes!.matchAll(ATTRIBUTE)) element.setAttribute(name!, plain(value));
      open.append(element);
      if (!isShort && !WITHOUT_END.test(tag)) open = element;
    }
  }
  if (open !== root) throw new Error(`<${open.localName}> is not closed`);
  const built = [...root.childNodes];
  root.replaceChildren();
  return built;
}
