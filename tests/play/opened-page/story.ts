import type { OpenedPage } from './opened-page';
import { isSeen, seenParts, whatIsRead } from './what-is-read';
import { lostLooks, newLooks, whatIsWorn } from './what-is-worn';

/** Of a longer text only the first lines are noted. */
const NOTED = 9;
/** The gun is loaded again whatever the player does meanwhile. */
const [LOADING, LOADED] = [/^(ОРУДИЕ|ФУГАС) ◐$|^\[(ОГОНЬ|ФУГАС) …/, /^(ОРУДИЕ|ФУГАС) ●$|ГОТОВ\]$/];

/** Words that fade by themselves. */
const FADING = /^(big|warn|toast|arcade-reward|feed-line-\d+)$/;

const indent = (line: string): string => `    ${line}`;

/** Tells of a player's visit: what he does, and what he finds changed by it. */
export class Story {
  private readonly lines: string[] = [];
  private readonly read = new Set<string>();

  constructor(private readonly page: OpenedPage) {
    for (const line of this.shown()) this.read.add(line);
  }

  /**
   * What has come on the page: of much, only what he has never read before. Where nothing has come, what has gone. Then
   * which parts of the page have come and gone, what looks otherwise, whether he hears or feels anything, where he is
   * sent, and what the device keeps.
   */
  async tell(what: string, act: () => unknown, seconds = 0.35): Promise<void> {
    const { page, read } = this;
    const [before, kept, ways] = [this.shown(), new Map(page.store), page.ways.length];
    const { sounds, buzzes } = page;
    const { body } = page.document;
    const [worn, parts] = [whatIsWorn(body), seenParts(body)];
    act();
    // What is heard later may come from anywhere.
    await page.play(0.05);
    const sound = heard(sounds, page.sounds);
    await page.play(seconds);
    const [after, dress] = [this.shown(), whatIsWorn(body)];
    const come = after.filter((line) => !before.includes(line) && !LOADED.test(line));
    const news = come.length > NOTED ? come.filter((line) => !read.has(line)).slice(0, NOTED) : come;
    const others = come.length - news.length;
    const gone = before.filter((line) => !after.includes(line) && !LOADING.test(line)).slice(0, 2);
    for (const line of come) read.add(line);
    const changes = [
      ...(come.length > 0 ? news : gone.map((line) => `no ${line}`)),
      ...(others > 0 ? [`… ${others}`] : []),
      ...comeAndGone(parts, seenParts(body)),
      ...newLooks(worn, dress),
      ...lostLooks(body, worn, dress),
      ...sound,
      ...(page.buzzes > buzzes ? ['bzz'] : []),
      ...page.ways.slice(ways).map((way) => `→ ${way}`),
      ...[...page.store].filter(([key, value]) => kept.get(key) !== value).map(keptAs),
    ];
    this.lines.push('', what, ...changes.map(indent));
  }

  /** Presses every button of a part of the page that can be pressed, one after another. */
  async pressAll(part: string, { except = '.none', after = () => {} }: { except?: string; after?: () => void }) {
    for (const button of this.page.element(part).querySelectorAll('button')) {
      if (!isSeen(button) || button.disabled || button.matches(except)) continue;
      await this.tell(whatIsRead(button).join(), () => this.page.press(button));
      after();
    }
  }

  toString(): string {
    return this.lines.slice(1).join('\n');
  }

  private shown(): string[] {
    return whatIsRead(this.page.document.body);
  }
}

/** The outermost of them: what lies in a part comes and goes with it. */
function comeAndGone(before: ReadonlyMap<string, string>, after: ReadonlyMap<string, string>): string[] {
  const newIn = (now: ReadonlyMap<string, string>, known: ReadonlyMap<string, string>): string[] =>
    [...now].flatMap(([id, within]) =>
      known.has(id) || FADING.test(id) || (within && !known.has(within)) ? [] : [id],
    );
  const [come, gone] = [newIn(after, before), newIn(before, after)];
  return [
    ...(come.length > 0 ? [`shown: ${come.join(', ')}`] : []),
    ...(gone.length > 0 ? [`hidden: ${gone.join(', ')}`] : []),
  ];
}

function heard(before: number, now: number): string[] {
  if (now > before) return ['♪'];
  return before > 0 && now === 0 ? ['silence'] : [];
}

/** Lists and records are read elsewhere. */
const keptAs = ([key, value]: [string, string]): string => (/^[[{]/.test(value) ? `${key}: …` : `${key}: ${value}`);
