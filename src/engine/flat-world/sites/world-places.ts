import { Vector3 } from 'three';
import type { Point3, PointXZ } from '../../../math/vectors';
import type { EnemyTankEntity } from '../../contracts/battle-context';
import type { Placement, Puddle, Reservation, WorldRoad, WorldSite } from '../../contracts/flat-terrain';
import type { GameEntity } from '../../contracts/game-entity';
import type { ChainSiteBuild } from '../../structures/buildings/chain-reaction-sites';
import type { FrontierSite } from '../../structures/frontier/frontier-plan';
import type { SpaceportGroup } from '../../structures/frontier/spaceport-builder';
import type { RockslideSite } from '../../structures/set-pieces/rockslide/rockslide-site';
import type { RailCrossing } from '../../structures/sites/rail-crossings';
import type { Cableway } from './cableway';
import type { ClimateShip } from './climate-ship';
import type { SiloGroup } from './missile-silo';
import type { PocketSpaceportGroup } from './pocket-spaceport';
import { ReservedGround } from './reserved-ground';

/** Enemy tanks round a landmark, which come only when the player does. */
export interface GuardGroup {
  /** Of the site, or of a ship. */
  id: string;
  site: Point3 & { r?: number };
  spawned: boolean;
  enemies: EnemyTankEntity[];
}

/** Where things stand on the flat map: filled while it is populated, read by placement, guidance and missions. */
export class WorldPlaces implements Placement {
  /** Where the player's tank stands when the map is done. */
  readonly start = new Vector3();
  /** The first start that was found; the tasks then move the player to their yard. */
  readonly firstStart = new Vector3();
  readonly sites: WorldSite[] = [];
  readonly landmarks: GameEntity[] = [];
  readonly puddles: Puddle[] = [];
  readonly villages: PointXZ[] = [];
  readonly roads: WorldRoad[] = [];
  readonly frontierSites: FrontierSite[] = [];
  readonly guards: GuardGroup[] = [];
  readonly chainSites: ChainSiteBuild[] = [];
  readonly ships: ClimateShip[] = [];
  /** Where roads may cross the railway. */
  readonly crossings: RailCrossing[] = [];
  /** The middle of the physics yard. */
  yard?: Vector3;
  /** Near the player's start; not every map has one, and the tasks don't need it. */
  rockslide?: RockslideSite;
  /** Kept for the spaceport next door, in the player's first minute. */
  firstMinute?: Point3 & { r: number };
  spaceport?: SpaceportGroup;
  pocketPort?: PocketSpaceportGroup;
  cableway?: Cableway;
  silo?: SiloGroup;
  /** The site that the event panel points to. */
  focusedSiteId?: string;
  private readonly ground = new ReservedGround();

  get reservations(): readonly Reservation[] {
    return this.ground.discs;
  }

  isFreeSpot(x: number, z: number, r: number): boolean {
    return this.ground.isFree(x, z, r);
  }

  reserve(disc: Reservation): void {
    this.ground.add(disc);
  }

  site(id: string): WorldSite | undefined {
    return this.sites.find((site) => site.id === id);
  }
}
