import type { PageHost } from '../../../engine/contracts/page-host';
import type { CaveGround } from '../cave-ground';
import type { Extraction } from '../extraction/extraction';
import type { Foundry } from '../foundry/foundry';
import type { CaveWorking } from '../working/cave-working';
import { statusDetail, statusTitle } from './status-texts';

interface ToldCave extends CaveGround {
  foundry: Foundry;
  extraction: Extraction;
  working: CaveWorking;
}

const STATUS = 'underworld-status';
const ACTION = 'underworld-action';
const TITLE = 'underworld-title';
const DETAIL = 'underworld-detail';
const BODY_CLASS = 'lower-world';

/** The status panel, the button that hooks the tank, and the report to the game's own HUD. */
export class CaveHud {
  private readonly page: PageHost<typeof TITLE | typeof DETAIL>;
  private title = '';
  private detail = '';

  constructor(private readonly cave: ToldCave) {
    const { ctx, extraction } = cave;
    this.page = ctx.supplies.page;
    this.page.text(ACTION, 'ЗАЦЕПИТЬ ТАНК · НА ПОВЕРХНОСТЬ ↑');
    this.page.onPress(ACTION, () => {
      if (!ctx.paused() && extraction.extract()) this.update();
    });
  }

  /** The engine writes its own text over the panel at each descent, so both lines are made anew. */
  open(): void {
    const { page } = this;
    page.text(STATUS, '');
    page.append('strong', TITLE, STATUS);
    page.append('small', DETAIL, STATUS);
    this.title = this.detail = '';
    page.show(STATUS, true);
    page.bodyClass(BODY_CLASS, true);
    this.update();
  }

  close(): void {
    const { page } = this;
    page.show(STATUS, false);
    page.show(ACTION, false);
    page.bodyClass(BODY_CLASS, false);
  }

  update(): void {
    const { ctx, foundry, cooling, extraction, life, working } = this.cave;
    const status = {
      isFlying: extraction.flight !== null,
      remaining: foundry.remaining(),
      isCooled: cooling.ready,
      isAtDock: extraction.isAtDock(),
      height: ctx.player.pos.y,
    };
    const hint = status.isFlying ? undefined : working.hint();
    this.write(hint?.[0] ?? statusTitle(status), hint?.[1] ?? statusDetail(status));
    // A small screen has room for one hint: the way out comes before the mission's.
    this.page.className(STATUS, 'way-out', status.remaining === 0);
    this.page.show(ACTION, extraction.canExtract());
    ctx.hud({ remaining: status.remaining, enemies: life.livingCreatures() });
  }

  private write(title: string, detail: string): void {
    if (title === this.title && detail === this.detail) return;
    this.title = title;
    this.detail = detail;
    this.page.text(TITLE, title);
    this.page.text(DETAIL, detail);
  }
}
