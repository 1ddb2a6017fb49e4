import type { Camera } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { PageHost } from '../../../contracts/page-host';
import type { DescentStoryState } from '../../../operations/descent-story';
import type { MissionTarget } from '../mission-objective';
import { GuideMarker } from './guide-marker';

const CARD = 'route-card';

const markup = `
  <span>ОПЕРАЦИЯ / МОРЕ БЫЛО КРЫШКОЙ</span><output id="route-card-step"></output>
  <b id="route-card-title"></b>
  <p id="route-card-hint"></p>
  <i class="meter"><b id="route-card-bar"></b></i>`;

/** Leads through the descent: what the story asks for now, and where it is. */
export class RouteCard {
  /** The last stage that was shown. */
  stage?: string;
  private shown = '';
  readonly marker: GuideMarker;

  constructor(private readonly page: PageHost) {
    const card = page.append('section', CARD, 'orders');
    if (card) {
      card.className = 'panel order guide';
      card.innerHTML = markup;
    }
    this.marker = new GuideMarker(page, 'route-marker', 'hud');
    page.bodyClass('descent-operation', true);
  }

  update(story: DescentStoryState, target: MissionTarget | undefined): void {
    this.marker.pointTo(target);
    const shown = `${story.stage}|${story.hint}`;
    if (shown === this.shown) return;
    const { page } = this;
    this.shown = shown;
    this.stage = story.stage;
    page.attribute(CARD, 'data-stage', story.stage);
    page.text('route-card-step', `${Math.min(story.steps, story.index + 1)} / ${story.steps}`);
    page.text('route-card-title', story.title);
    page.text('route-card-hint', story.hint);
    page.style('route-card-bar', 'width', `${Math.min(100, (story.index / story.steps) * 100)}%`);
    page.show(CARD, !story.complete);
  }

  /** Once a frame. */
  render(camera: Camera, player: Readonly<Point3>): void {
    this.marker.render(camera, player);
  }
}
