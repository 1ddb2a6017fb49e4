import type { Object3D } from 'three';
import type { PlayerRecord } from '../../../../engine/contracts/player-record';
import type { CellPlanetContext } from '../../../../engine/contracts/world-context';
import type { CombatEffects } from '../../../../engine/library';
import type { Point3 } from '../../../../math/vectors';
import type { PlanetPhysics } from '../../../planet-trajectory';
import type { CellPlanetProps } from '../../surface/colliders/cell-planet-props';
import type { CellPlanetEffects } from '../../surface/fragments/cell-planet-effects';
import type { TimedWorld } from '../../surface/planet-clock';
import type { WorldEvent } from '../../surface/world-event';
import type { BlastOptions } from '../combat/blasts';
import type { HomeRegion } from '../frontier/home-region';

export interface RaiderWorld extends TimedWorld {
  readonly compact: boolean;
  readonly ctx: Pick<CellPlanetContext, 'makeEnemyTank' | 'damage' | 'kill' | 'reward' | 'hitReport'>;
  readonly player: PlayerRecord;
  readonly scene: Object3D;
  readonly physics: PlanetPhysics;
  readonly biogeography: { readonly regions: readonly HomeRegion[] };
  readonly props: Pick<CellPlanetProps, 'contact' | 'canMove'>;
  readonly effects: Pick<CellPlanetEffects, 'impact' | 'fracture'>;
  readonly mist: { readonly fx: Pick<CombatEffects, 'muzzle'> };
  readonly atlas: { readonly active: boolean };
  event(event: WorldEvent): void;
  blast(point: Readonly<Point3>, options: BlastOptions): unknown;
}
