import type { Vector3 } from 'three';
import type { Placement, Puddle, Reservation, WorldSite } from '../../contracts/flat-terrain';
import type { GameEntity } from '../../contracts/game-entity';
import type { RockslideSite } from '../../structures/set-pieces/rockslide/rockslide-site';

/** Where things stand on the flat map: filled while it is populated, read by placement, guidance and missions. */
export class WorldPlaces implements Placement {
  readonly reservations: Reservation[] = [];
  readonly sites: WorldSite[] = [];
  readonly landmarks: GameEntity[] = [];
  readonly puddles: Puddle[] = [];
  /** The middle of the physics yard. */
  yard?: Vector3;
  /** Near the player's start; not every map has one, and the tasks don't need it. */
  rockslide?: RockslideSite;
  /** The site that the event panel points to. */
  focusedSiteId?: string;

  isFreeSpot(x: number, z: number, r: number): boolean {
    return this.reservations.every((disc) => (x - disc.x) ** 2 + (z - disc.z) ** 2 >= (disc.r + r) ** 2);
  }

  reserve(disc: Reservation): void {
    this.reservations.push(disc);
  }

  site(id: string): WorldSite | undefined {
    return this.sites.find((site) => site.id === id);
  }
}
