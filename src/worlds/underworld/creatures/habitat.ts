import type { World } from 'cannon-es';
import type { Object3D, Vector3 } from 'three';
import type { UnderworldContext } from '../../../engine/contracts/world-context';
import type { Point3 } from '../../../math/vectors';
import type { Fragments } from '../../heightfield-kit';
import type { CaveMovement } from '../movement/cave-movement';
import type { SupportAt } from '../rock/cave-expanse';

/** All that a creature knows of the cave. */
export interface Habitat {
  readonly ctx: Pick<UnderworldContext, 'damage' | 'kill' | 'reward'>;
  readonly player: { readonly pos: Readonly<Vector3> };
  readonly time: { readonly clock: number };
  /** Where the player's last shot is heard, and until what time of the clock. */
  readonly noise: { readonly position: Readonly<Point3>; readonly until: number };
  readonly grid: { readonly half: number; readonly halfZ: number };
  readonly scene: Object3D;
  readonly physics: { readonly world: World };
  readonly support: SupportAt;
  readonly movement: CaveMovement;
  readonly fragments: Pick<Fragments, 'fractureActor'>;
  /** Granted once in a step: breaking a rig up is dear, and the steam blast kills a whole pack at once. */
  claimFracture(): boolean;
  enemyShot(from: Point3, target: Point3): void;
  burst(point: Point3, size: number): void;
  /** Dust where something heavy comes down; its radius is in m. */
  thud(point: Vector3, radius: number): void;
}
