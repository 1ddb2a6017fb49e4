import type { PlayMode } from '../../../catalogues/ids';
import type { InputState } from '../../contracts/control-state';
import type { PageHost } from '../../contracts/page-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { RunFlags } from '../../contracts/run-state';
import type { WorldLayers } from './world-layers';

interface CellPortalParts {
  page: PageHost;
  mode: PlayMode;
  layers: WorldLayers;
  player: PlayerRecord;
  input: InputState;
  run: RunFlags;
  enterCellWorld(): Promise<boolean>;
}

const BUTTON = 'cell-portal';
const REACH = 15; // m
const SLOWEST = 1.5; // m/s

/** The way from the underworld's opened depot into the cell world. */
export class CellPortal {
  private wasHeld = false;

  constructor(private readonly parts: CellPortalParts) {
    const { page, enterCellWorld } = parts;
    const button = page.append('button', BUTTON);
    button?.setAttribute('type', 'button');
    page.text(BUTTON, 'В КЛЕТОЧНЫЙ МИР · E');
    page.show(BUTTON, false);
    page.onPress(BUTTON, () => void enterCellWorld());
  }

  /** After every step of any world. */
  update(): void {
    const { page, input, run, enterCellWorld } = this.parts;
    const isOffered = this.isOffered();
    const isHeld = input.keys.KeyE === true;
    page.show(BUTTON, isOffered && !run.paused && !run.ended);
    if (isOffered && isHeld && !this.wasHeld) void enterCellWorld();
    this.wasHeld = isHeld;
  }

  private isOffered(): boolean {
    const { mode, layers, player } = this.parts;
    const working = layers.at('lower')?.working;
    if (!working?.claimed || mode === 'operations' || !player.alive || Math.abs(player.sp) >= SLOWEST) return false;
    const { x, y, z } = working.depot;
    return Math.hypot(x - player.pos.x, y - player.pos.y, z - player.pos.z) < REACH;
  }
}
