/*
 * Applies injections to the player's DNA and reports each one. An accepted injection lowers the
 * shared progress and becomes one record, which is stored, sent as an event and then given to the
 * view. The injection that reaches 0 breaks the nucleolus and strands into debris between those
 * last two steps, and the message to the player comes at the end.
 */
import { Vector3 } from 'three';
import { type Triple, toTriple } from '../../math/vectors';
import { type DnaScatter, scatterDna } from './dna-pieces';
import { drillerIdOf } from './enemies/specs';
import type { CellSite } from './site';

/** What one injection did. */
export type OwnDnaHit = {
  readonly type: 'own-dna-hit';
  readonly id: string;
  readonly source: string;
  readonly poreId: string | null;
  readonly position: Triple;
  readonly damage: number;
  /** What is left. */
  readonly hp: number;
  readonly time: number;
};

const COLLAPSE: DnaScatter = {
  owner: 'own-dna',
  most: 12,
  leastSize: 0.04,
  // Speeds repeat as 2, 3 and 4, so neighbouring pieces drift apart.
  speed: (piece) => 2 + (piece % 3),
  lift: 2,
  spin: () => ({ x: 0.4, y: -0.6, z: 0.3 }),
};

/** What the player defends. Nothing heals it, and at 0 the mission is lost. */
export class OwnDna {
  constructor(
    private readonly site: Pick<CellSite, 'ctx' | 'layout' | 'height' | 'progress' | 'view' | 'fragments' | 'event'>,
  ) {}

  /** `source` is the id of the driller that injects. */
  damage(amount: number, source: string): void {
    const { ctx, layout, height, progress, view, event } = this.site;
    // Once the DNA is at 0 nothing gets past here, so the collapse can't run twice. NaN is turned
    // away too.
    if (!(amount > 0) || progress.ownDna <= 0 || !ctx.player.alive) return;
    // The cap makes the tests for exactly 0 below reliable: 8 against 5 left takes 5.
    const damage = Math.min(amount, progress.ownDna);
    progress.ownDna -= damage;
    // The pore is found through its driller's id. A source that matches none is placed at the own
    // DNA, with a null poreId.
    const pore = layout.pores.find((one) => drillerIdOf(one) === source);
    const { x, z } = pore ?? layout.own;
    const hit: OwnDnaHit = {
      type: 'own-dna-hit',
      id: `own-hit-${++progress.ownDnaHits}`,
      source,
      poreId: pore?.id ?? null,
      position: [x, height(x, z) + (pore ? 0.1 : 0), z],
      damage,
      hp: progress.ownDna,
      time: progress.clock,
    };
    progress.ownDnaLastHit = hit;
    event(hit);
    // Before the view hears of it: the pieces are what still showed.
    if (progress.ownDna === 0) this.collapse();
    view.onOwnDnaHit(hit);
    if (progress.ownDna === 0) ctx.message('СВОЯ ДНК РАЗРУШЕНА. ЗАЩИТА НЕ УДАЛАСЬ.');
  }

  private collapse(): void {
    const { progress, view, fragments, event } = this.site;
    const { dna, nucleolus } = view.own;
    const centre = dna.group.getWorldPosition(new Vector3());
    const parts = scatterDna([nucleolus, ...dna.parts], centre, COLLAPSE, fragments);
    progress.ownDnaDestroyed = true;
    event({ type: 'own-dna-collapse', parts, position: toTriple(centre) });
  }
}
