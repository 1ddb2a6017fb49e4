import type { Point3 } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';
import type { TrainCarPiece, TrainPiece } from '../../contracts/set-pieces';
import { ContractBoard, type ContractOffice, type ContractTarget } from './contract-board';

/** What a contract asks of the enemies that guard a site. */
export interface GuardedPlace {
  readonly id: string;
  readonly site: Point3;
  readonly spawned: boolean;
  readonly enemies: readonly { readonly alive: boolean }[];
}

interface MapContractsParts extends ContractPlaces {
  landmarks: readonly GameEntity[];
}

interface ContractPlaces {
  entities: readonly GameEntity[];
  guards: readonly GuardedPlace[];
  /** What follows "ОХРАНА" is the name of the first one with a guard's id. */
  sites: readonly { readonly id: string; readonly name?: string }[];
  /** The one that runs now. */
  train(): TrainPiece | null;
}

/**
 * A car's place in the train. An intact train that leaves the map comes back as a new one, and the contract is then for
 * the new car at that place.
 */
class TrainCarContract implements ContractTarget {
  readonly kind = 'train';

  constructor(
    private car: TrainCarPiece,
    private readonly index: number,
    private readonly train: () => TrainPiece | null,
  ) {}

  get alive(): boolean {
    return !this.current().isGone;
  }

  get pos(): Point3 {
    return this.current().pos;
  }

  private current(): TrainCarPiece {
    this.car = this.train()?.cars[this.index] ?? this.car;
    return this.car;
  }
}

/** Every tree of the map. Its place is that of the first one still standing: nobody would find the last ones unled. */
class ForestContract implements ContractTarget {
  readonly kind = 'forest';
  readonly alive = true;

  constructor(readonly trees: readonly GameEntity[]) {}

  get pos(): Point3 {
    const { trees } = this;
    return (trees.find(({ alive, falling }) => alive && !falling) ?? trees[0]!).pos;
  }
}

/** Everything on the flat map that the demolition bureau pays for. To be called when the map is complete. */
export function listMapContracts(parts: MapContractsParts, office: ContractOffice): ContractBoard {
  const others = parts.entities.filter(({ kind }) => kind === 'house' || kind === 'traffic' || kind === 'train');
  return listContracts([...new Set([...parts.landmarks, ...others])], parts, office);
}

/** A contract for each of the things, for each guard, and for the forest. */
export function listContracts(
  things: readonly GameEntity[],
  places: ContractPlaces,
  office: ContractOffice,
): ContractBoard {
  const { entities, guards, sites, train } = places;
  const cars = train()?.cars ?? [];
  const targets = things.map((entity): ContractTarget => {
    const place = cars.indexOf(entity as TrainCarPiece);
    return place < 0 ? entity : new TrainCarContract(entity as TrainCarPiece, place, train);
  });
  const board = new ContractBoard(targets, office);

  for (const group of guards) {
    const name = sites.find(({ id }) => id === group.id)?.name ?? group.id;
    board.add({ kind: 'defenders', alive: true, pos: group.site, group }, `ОХРАНА / ${name}`);
  }
  const trees = entities.filter(({ kind }) => kind === 'tree');
  if (trees.length > 0) board.add(new ForestContract(trees), `ЛЕСОПОВАЛ / ${trees.length} ДЕРЕВЬЕВ`);
  return board;
}
