import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { CoopContext } from '../../../engine/contracts/structure-context';
import type { ArcadeWorld } from '../../../engine/library';
import type { ContentContext } from '../content/content-context';

/** What the content hands to the stage. */
export interface StageHost extends ContentContext {
  /** It counts and pays for rockfalls. */
  readonly arcade: ArcadeWorld;
  /** The ice over the way down has broken. */
  openSourceGate(gate: GameEntity & { readonly center: GameEntity['pos'] }): void;
  /** Hears of what is registered after the stage was built. */
  onSourceEntity(entity: GameEntity): void;
}

/** What the builders get: each structure takes its own flat pose onto the sphere. */
export interface StageContext
  extends StageHost,
    Required<Pick<CoopContext, 'poseForStructure' | 'registerBird' | 'registerFlock'>> {}
