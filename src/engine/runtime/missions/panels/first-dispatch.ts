import { type Camera, Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { EngineHost } from '../../../contracts/engine-host';
import type { PageHost } from '../../../contracts/page-host';
import { restartAnimation } from '../../../page/restart-animation';
import type { FirstMinuteChoice, FirstMinuteState } from '../first-minute-director';
import { type Side, sideOf } from './guide-marker';

const ARROWS: Readonly<Record<Side, string>> = { left: '◀', right: '▶', up: '↑', down: '↓' };
const PANEL = 'first-dispatch';
const MARKER = 'first-target';

const captions: Record<FirstMinuteChoice, string> = { support: 'Опора', generator: 'Генератор', fuel: 'Бак' };
const choices = Object.keys(captions) as FirstMinuteChoice[];

/** A crucian with headphones at its field radio. */
const picture = `
  <svg viewBox="0 0 76 56" aria-hidden="true">
    <rect class="radio" x="46" y="20" width="28" height="32" rx="2" />
    <path class="wire" d="M67 20V3M52 27h10M52 31h10M52 35h10" />
    <circle class="dial" cx="60" cy="44" r="4.5" />
    <circle class="lamp" cx="69" cy="27" r="2" />
    <path class="fin" d="M17 20 27 9 37 19Z" />
    <path class="fish" d="M48 31C44 20 32 15 21 19 15 21 11 25 8 30L1 23V45L8 38C13 46 23 50 33 47 41 44 46 38 48 31Z" />
    <path class="belly" d="M13 38C21 46 35 45 43 37 34 40 23 41 13 38Z" />
    <circle class="eye" cx="39" cy="27" r="3.6" /><circle class="pupil" cx="40" cy="27" r="1.7" />
    <path class="band" d="M27 27C25 21 25 16 29 12M28 31C30 38 36 40 42 37" />
    <circle class="ear" cx="27" cy="28" r="5.5" /><circle class="lamp" cx="27" cy="28" r="2" />
    <circle class="ear" cx="42" cy="36.5" r="2" />
  </svg>`;

const markup = `
  ${picture}
  <strong id="first-dispatch-title"></strong><time id="first-dispatch-time"></time>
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
    const panel = page.append('section', PANEL, 'orders');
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
    const edge = edgeOf(x, y, width, height);
    const wanted = {
      x: ((edge ? clamp(x, 24, width - 24) : x) / width) * 2 - 1,
      y: 1 - ((edge ? clamp(y, 110, height - 65) : y) / height) * 2,
    };
    const place = page.clearPlace(MARKER, wanted);
    const side = edge ?? sideOf(wanted, place);
    page.attribute(MARKER, 'data-offscreen', String(side !== undefined));
    page.text(`${MARKER}-symbol`, side ? ARROWS[side] : this.symbol);
    // The ring is 32 px across.
    const left = Math.round((place.x * 0.5 + 0.5) * width - 16);
    const top = Math.round((-place.y * 0.5 + 0.5) * height - 16);
    page.style(MARKER, 'transform', `translate(${left}px, ${top}px)`);
  }
}

function edgeOf(x: number, y: number, width: number, height: number): Side | undefined {
  if (x < 16) return 'left';
  if (x > width - 16) return 'right';
  if (y < 16) return 'up';
  return y > height - 45 ? 'down' : undefined;
}
