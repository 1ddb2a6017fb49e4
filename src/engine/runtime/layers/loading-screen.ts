import type { OperationId } from '../../../catalogues/ids';
import { WorldTable } from '../../../catalogues/maps';
import { OperationTable } from '../../../catalogues/operations';
import type { PageHost } from '../../contracts/page-host';
import type { FurtherLayer } from '../../contracts/sub-world';

/** The operations that are played in each world, its own one first. */
const OPERATIONS: Readonly<Record<Exclude<FurtherLayer, 'globe'>, readonly OperationId[]>> = {
  lower: ['descent', 'cave-light'],
  cell: ['cell-stranger'],
  planet: ['cell-orbit'],
};

/** Names the world that is coming while it loads, and hides what belongs to the old one. */
export class LoadingScreen {
  constructor(
    private readonly page: PageHost,
    /** The one that the run is played for. */
    private readonly operation?: OperationId,
  ) {}

  show(layer: FurtherLayer): void {
    const { page } = this;
    const { title, hint } = this.wordsOf(layer);
    page.text('world-loading-title', title);
    page.text('world-loading-hint', hint);
    this.cover(true);
  }

  hide(): void {
    this.cover(false);
  }

  private cover(on: boolean): void {
    this.page.show('world-loading', on);
    this.page.bodyClass('world-loading', on);
  }

  private wordsOf(layer: FurtherLayer): { title: string; hint: string } {
    if (layer === 'globe') return { title: WorldTable['arcade-globe'].name.toUpperCase(), hint: '' };
    const [own, ...others] = OPERATIONS[layer];
    const id = others.find((other) => other === this.operation) ?? own;
    return OperationTable.find((entry) => entry.id === id)!;
  }
}
