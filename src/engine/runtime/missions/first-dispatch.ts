import { type Camera, Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { EngineHost } from '../../contracts/engine-host';
import type { PageHost } from '../../contracts/page-host';
import { restartAnimation } from '../hud/restart-animation';
import type { FirstMinuteChoice, FirstMinuteState } from './first-minute-director';

const PANEL = 'first-dispatch';
const MARKER = 'first-target';

const captions: Record<FirstMinuteChoice, string> = { support: 'Опора', generator: 'Генератор', fuel: 'Бак' };
const choices = Object.keys(captions) as FirstMinuteChoice[];

/** A crucian with headphones at its field radio. */
const picture = `
  <svg viewBox="0 0 72 56" aria-hidden="true">
    <rect class="radio" x="40" y="22" width="30" height="30" rx="2" />
    <path class="wire" d="M62 22V4M46 28h12M46 32h12M46 36h12" />
    <circle class="dial" cx="55" cy="45" r="4" />
    <circle class="lamp" cx="65" cy="28" r="2" />
    <path class="fish" d="M46 30C42 20 30 16 20 20 14 22 10 26 7 30L1 24V44L7 38C12 46 22 49 31 46 39 43 44 37 46 30Z" />
    <path class="belly" d="M12 37C20 44 34 43 42 34 34 38 22 40 12 37Z" />
    <path class="fin" d="M18 20 26 11 34 18ZM25 33l-7 6 1-9Z" />
    <circle class="eye" cx="36" cy="27" r="3.4" /><circle class="pupil" cx="37" cy="27" r="1.6" />
    <path class="band" d="M28 19C28 12 42 12 42 21" /><rect class="ear" x="26" y="18" width="6" height="11" rx="3" />
  </svg>`;

const markup = `
  ${picture}
  <header><strong id="first-dispatch-title"></strong><time id="first-dispatch-time"></time></header>
  <p id="first-dispatch-line"></p>
  <details id="first-dispatch-ways">
    <summary>Другие способы</summary>
    <div role="group">
      ${choices.map((choice) => `<button type="button" id="first-way-${choice}" data-target="${choice}">${captions[choice]}</button>`).join('')}
    </div>
  </details>`;

const projected = new Vector3();

/** The radio of the first minute: a few lines on what to do, and a ring on what to hit. */
export class FirstDispatch {
  private readonly page: PageHost;
  private signature = '';
  private shownPhase = '';
  private symbol = '!';

  constructor(
    private readonly host: Pick<EngineHost, 'page' | 'viewport'>,
    choose: (target: FirstMinuteChoice) => void,
  ) {
    const { page } = host;
    this.page = page;
    const panel = page.append('section', PANEL, 'hud');
    if (panel) {
      panel.className = 'panel';
      panel.innerHTML = markup;
    }
    const marker = page.append('div', MARKER, 'hud');
    if (marker) marker.innerHTML = `<i id="${MARKER}-symbol">!</i><b id="${MARKER}-caption">Опора</b>`;
    for (const choice of choices) {
      page.onPress(`first-way-${choice}`, () => {
        choose(choice);
        page.attribute('first-dispatch-ways', 'open', undefined);
      });
    }
    page.bodyClass('first-minute', true);
  }

  /** Writes only when something that can be read has changed. */
  update(state: FirstMinuteState): void {
    const seconds = Math.ceil(state.remaining);
    const signature = [state.phase, state.target, state.title, state.line, state.symbol, seconds].join('|');
    if (signature === this.signature) return;
    const { page } = this;
    const isAiming = state.phase === 'aim';
    this.signature = signature;
    this.symbol = state.symbol;
    page.text('first-dispatch-title', state.title);
    page.text('first-dispatch-line', state.line);
    page.text('first-dispatch-time', isAiming ? `${seconds} с` : '');
    page.text(`${MARKER}-symbol`, state.symbol);
    page.text(`${MARKER}-caption`, state.phase === 'falling' ? '9 тонн' : captions[state.target]);
    page.show('first-dispatch-ways', isAiming);
    for (const choice of choices) {
      page.attribute(`first-way-${choice}`, 'aria-pressed', String(choice === state.target));
    }
    if (state.phase === this.shownPhase) return;
    this.shownPhase = state.phase;
    page.attribute(PANEL, 'data-phase', state.phase);
    restartAnimation(page, PANEL, 'dispatch-pop');
  }

  /** Once a frame: the ring over the point, or at the screen's edge on its side. */
  project(point: Readonly<Point3> | undefined, camera: Camera): void {
    const { page } = this;
    const seen = point && projected.set(point.x, point.y, point.z).project(camera);
    const isAhead = seen !== undefined && Math.abs(seen.z) <= 1;
    page.show(MARKER, isAhead);
    if (!isAhead) return;
    const { width, height } = this.host.viewport();
    const x = (seen.x * 0.5 + 0.5) * width;
    const y = (-seen.y * 0.5 + 0.5) * height;
    const arrow = edgeArrow(x, y, width, height);
    const left = arrow ? clamp(x, 24, width - 24) : x;
    const top = arrow ? clamp(y, 110, height - 65) : y;
    page.attribute(MARKER, 'data-offscreen', String(arrow !== undefined));
    page.text(`${MARKER}-symbol`, arrow ?? this.symbol);
    // The ring is 32 px across.
    page.style(MARKER, 'transform', `translate(${Math.round(left - 16)}px, ${Math.round(top - 16)}px)`);
  }
}

function edgeArrow(x: number, y: number, width: number, height: number): string | undefined {
  if (x < 16) return '◀';
  if (x > width - 16) return '▶';
  if (y < 16) return '↑';
  return y > height - 45 ? '↓' : undefined;
}
