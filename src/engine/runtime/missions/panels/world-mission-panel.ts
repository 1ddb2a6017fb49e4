import { onWindowEvent } from '../../../../catalogues/window-events';
import type { PageHost } from '../../../contracts/page-host';
import type { MissionAttempt } from '../world-missions';
import { appendMissionPanel, drawMissionPanel } from './world-mission-view';

/** Shows the mission of whichever further world the player is in, until the run ends. */
export class WorldMissionPanel {
  hasEnded = false;

  constructor(
    private readonly page: PageHost,
    events: EventTarget,
  ) {
    appendMissionPanel(page);
    page.bodyClass('world-mission-ended', false);
    onWindowEvent(events, 'korvant:end', () => {
      this.hasEnded = true;
      page.bodyClass('world-mission-ended', true);
      this.show(undefined);
    });
  }

  show(attempt: MissionAttempt | undefined): void {
    drawMissionPanel(this.page, this.hasEnded ? undefined : attempt);
  }
}
