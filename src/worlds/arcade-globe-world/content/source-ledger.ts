import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import type { UnsupportedSource } from '../source-actors/adopt-source-actor';

/** What has become of each captured structure and actor. */
export class SourceLedger {
  readonly sourceEntities = new Map<string, GameEntity>();
  readonly unsupported: UnsupportedSource[] = [];

  constructor(private readonly snapshot: OriginalWorldSnapshot) {}

  consume(sourceId: string, entity: GameEntity): void {
    if ((this.sourceEntities.get(sourceId) ?? entity) !== entity) {
      throw new Error(`Original source entity consumed twice: ${sourceId}`);
    }
    this.sourceEntities.set(sourceId, Object.assign(entity, { sourceId }));
  }

  /** Those of the records for which nothing stands yet. */
  missing<Captured extends { sourceId: string }>(records: readonly Captured[]): Captured[] {
    return records.filter(({ sourceId }) => !this.sourceEntities.has(sourceId));
  }

  inventory() {
    const { snapshot, unsupported } = this;
    const missing = this.missing([...snapshot.structures, ...snapshot.actors]);
    return {
      source: snapshot.summary(),
      consumed: this.sourceEntities.size,
      missing: missing.map(({ sourceId, kind }) => ({ sourceId, kind })),
      unsupported: structuredClone(unsupported),
      complete: missing.length === 0 && unsupported.length === 0,
    };
  }
}
