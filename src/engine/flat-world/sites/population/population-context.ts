import type { Object3D } from 'three';
import type { PlayMode } from '../../../../catalogues/ids';
import type { WorldProfile } from '../../../../catalogues/maps';
import type { ValueNoise } from '../../../../math/noise';
import type { GameRandom } from '../../../../math/random-streams';
import type { DecorRecording } from '../../../../models/kit/box-batch';
import type { DrawingKit } from '../../../../models/kit/mesh-kit';
import type { GameEntity, Updatable } from '../../../contracts/game-entity';
import type { BodyKit } from '../../../contracts/physics-host';
import type {
  FrontierContext,
  LandmarkContext,
  RecordFactory,
  StructureContext,
  TrafficContext,
} from '../../../contracts/structure-context';
import type { FlatLand } from '../../ground/flat-land';
import type { TreeContext } from '../../scenery/tree';
import type { WorldPlaces } from '../world-places';

/** What the map is filled with, and what it is filled from. */
export interface PopulationContext {
  profile: Readonly<WorldProfile>;
  seed: number;
  mode: PlayMode;
  /** The run begins with a rocket next door. */
  firstMinute: boolean;
  /** Every draw from it is part of what a map code means. */
  random: GameRandom;
  noise: ValueNoise;
  terrain: FlatLand;
  places: WorldPlaces;
  scene: Object3D;
  physics: BodyKit;
  kit: DrawingKit;
  recording: DecorRecording & { readonly recordFactory: RecordFactory };
  registry: { readonly entities: GameEntity[]; readonly updatables: Updatable[] };
  contexts: {
    structure(): StructureContext;
    landmark(): LandmarkContext;
    frontier(): FrontierContext;
    traffic(): TrafficContext;
  };
  trees: TreeContext;
}
