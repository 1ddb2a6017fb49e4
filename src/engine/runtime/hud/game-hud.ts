import type { PointXZ } from '../../../math/vectors';
import type { EngineHost } from '../../contracts/engine-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { RunScore } from '../../contracts/run-state';
import { climateAt, type MapIdentity } from '../../flat-world/ground/climates';
import type { FlatGame } from '../start/flat-game';
import { updateHudBars } from './hud-bars';
import type { Minimap } from './minimap';

/** What each world tells of itself. */
interface HudReport {
  /** Beside the label "ВОЛНА". */
  wave: string;
  foes: number;
  /** The aiming range; absent where the world's own aim writes it. */
  range?: string;
}

/** Steps between two drawings of the minimap: while the tank's own mark moves, and while only others do. */
const MINIMAP_STRIDE = { tank: 3, others: 10 };

/** A frame may run several steps: they only report, and the page is written once. */
export class GameHud {
  private reported?: HudReport;
  private stepsSinceMinimap = MINIMAP_STRIDE.others;

  constructor(
    private readonly host: Pick<EngineHost, 'page' | 'now'>,
    private readonly player: PlayerRecord,
    private readonly score: RunScore,
    private readonly minimap: Minimap,
  ) {}

  report(report: HudReport): void {
    this.reported = report;
    this.stepsSinceMinimap++;
  }

  /** Once a frame. */
  draw(): void {
    if (!this.reported) return;
    const { wave, foes, range } = this.reported;
    const { page, now } = this.host;
    this.reported = undefined;
    updateHudBars(page, this.player, this.score, now());
    page.text('wave', wave);
    page.text('foes', String(foes));
    if (range !== undefined) page.text('rng', range);
    const { tank, others } = MINIMAP_STRIDE;
    if (this.stepsSinceMinimap < tank || (this.stepsSinceMinimap < others && !this.minimap.hasTankMoved())) return;
    this.stepsSinceMinimap = 0;
    this.minimap.draw();
  }
}

/** The predicted impact on the flat map, m. */
export function rangeText(prediction: { distance: number; spread: number } | undefined): string {
  return prediction ? `${Math.round(prediction.distance)} м ±${prediction.spread.toFixed(1)}` : '—';
}

/** What the flat map shows as its wave. */
export function waveText({ session, yardTasks, contracts, waves }: FlatGame): string {
  switch (session.mode) {
    case 'tasks':
      return `${Math.min(3, (yardTasks?.active ?? 0) + 1)}/3`;
    case 'contracts':
      return `${contracts.done}/${contracts.total}`;
    case 'campaign':
      return waves.betweenWaves ? '—' : String(waves.wave);
    default:
      return 'КОРВАНТ';
  }
}

/** The line under the minimap. */
export function climateLabel(map: MapIdentity, { x, z }: PointXZ): string {
  return map.id === 'classic' ? 'КАРМАННЫЙ КОРВАНТ' : climateAt(map, x, z).name;
}
