import type { FlatGame } from '../start/flat-game';

const BUTTON = 'cell-portal';
const REACH = 15; // m
const SLOWEST = 1.5; // m/s

/** The way from the underworld's opened depot into the cell world. */
export class CellPortal {
  private wasHeld = false;

  constructor(
    private readonly game: Pick<FlatGame, 'host' | 'input' | 'layers' | 'player' | 'run' | 'session' | 'travel'>,
  ) {
    const { page } = game.host;
    const button = page.append('button', BUTTON);
    button?.setAttribute('type', 'button');
    page.text(BUTTON, 'В КЛЕТОЧНЫЙ МИР · E');
    page.show(BUTTON, false);
    page.onPress(BUTTON, () => void game.travel.enterCellWorld());
  }

  /** After every step of any world. */
  update(): void {
    const { host, input, run, travel } = this.game;
    const isOffered = this.isOffered();
    const isHeld = input.keys.KeyE === true;
    host.page.show(BUTTON, isOffered && !run.paused && !run.ended);
    if (isOffered && isHeld && !this.wasHeld) void travel.enterCellWorld();
    this.wasHeld = isHeld;
  }

  private isOffered(): boolean {
    const { session, layers, player } = this.game;
    const working = layers.at('lower')?.working;
    if (!working?.claimed || session.mode === 'operations' || !player.alive || Math.abs(player.sp) >= SLOWEST)
      return false;
    const { x, y, z } = working.depot;
    return Math.hypot(x - player.pos.x, y - player.pos.y, z - player.pos.z) < REACH;
  }
}
