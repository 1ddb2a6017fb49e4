import type { EngineHost } from '../../contracts/engine-host';
import type { Feed, RunScore } from '../../contracts/run-state';

const LINE_MS = 3800;
const SHOWN_LINES = 3;

interface Line {
  text: string;
  element: HTMLElement | undefined;
  callOff(): void;
}

/** Tells the player what happened: points, lines of the feed and the big text in the middle. */
export class BattleFeed implements Feed {
  private readonly shown: Line[] = [];
  private written = 0;
  /** Seconds of play that the big text still has. */
  private bigTextTime = 0;

  constructor(
    private readonly host: Pick<EngineHost, 'page' | 'after'>,
    private readonly board: RunScore,
  ) {}

  /** Oldest first. */
  get lines(): string[] {
    return this.shown.map((line) => line.text);
  }

  reward(points: number, text?: string): void {
    this.board.score += points;
    if (text) this.message(`${text}  +${points}`);
  }

  message(text: string): void {
    const { page } = this.host;
    const id = `feed-line-${this.written++}` as const;
    const element = page.append('div', id, 'feed');
    page.text(id, text);
    const line: Line = { text, element, callOff: this.host.after(LINE_MS, () => this.remove(line)) };
    this.shown.push(line);
    while (this.shown.length > SHOWN_LINES) this.remove(this.shown[0]!);
  }

  showBigText(text: string, seconds = 2.4): void {
    this.host.page.text('big', text);
    this.host.page.style('big', 'opacity', '1');
    this.bigTextTime = seconds;
  }

  /** One step of play. */
  update(dt: number): void {
    if (this.bigTextTime <= 0) return;
    this.bigTextTime -= dt;
    if (this.bigTextTime <= 0) this.host.page.style('big', 'opacity', '0');
  }

  private remove(line: Line): void {
    line.callOff();
    line.element?.remove();
    const index = this.shown.indexOf(line);
    if (index >= 0) this.shown.splice(index, 1);
  }
}
